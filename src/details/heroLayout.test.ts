import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import {
  fitRoundActions,
  fitTvActions,
  type HeroAction,
  type HeroKind,
  heroHeight,
  heroLayout,
} from './heroLayout';

const primary = (ratio: number) => ({ ImageTags: { Primary: 'a' }, PrimaryImageAspectRatio: ratio });

test.each<[BaseItemDto, HeroKind]>([
  [{ Type: 'Episode', BackdropImageTags: ['a'] }, 'wide'],
  [{ Type: 'Season', ParentBackdropItemId: 'a', ParentBackdropImageTags: ['a'] }, 'backdrop'],
  [{ Type: 'Person', BackdropImageTags: ['a'] }, 'circle'],
  [{ Type: 'MusicAlbum', BackdropImageTags: ['a'] }, 'square'],
  [{ Type: 'Movie', ...primary(1.2) }, 'backdrop'],
  [{ Type: 'Movie', ...primary(1.25) }, 'wide'],
  [{ Type: 'Video' }, 'wide'],
  [{ Type: 'Movie' }, 'backdrop'],
])('%o gets the hero "%s"', (item, kind) => expect(heroLayout(item)).toBe(kind));

test('the picture leaves room for the text on phones and tablets', () => {
  expect(heroHeight('wide', 390, 844, false)).toBe(219);
  expect(heroHeight('backdrop', 390, 844, false)).toBe(473);
  expect(heroHeight('wide', 1024, 768, true)).toBe(520);
  expect(heroHeight('backdrop', 1024, 768, true)).toBe(384);
});

test.each([
  [0, 20, 'Start over, Download, Playlist, Played, Favourite, More'],
  [500, 20, 'Start over, Download, Playlist, Played, Favourite, More'],
  [400, 8, 'Start over, Download, Playlist, Played, Favourite, More'],
  [320, 8, 'Start over, Download, Playlist, More'],
  [250, 8, 'Start over, Download, More'],
  [150, 8, 'Start over, Download, More'],
])('in %i px the round buttons stand %i apart: %s', (width, gap, labels) => {
  const spare = ['Playlist', 'Played', 'Favourite'];
  const actions = ['Start over', 'Download', ...spare, 'More'].map<HeroAction>((label) => ({
    label,
    icon: 'heart',
    onPress() {},
    spare: spare.includes(label),
  }));
  const fitted = fitRoundActions(actions, width, 58, [20, 8]);
  expect(fitted.gap).toBe(gap);
  expect(fitted.items.map(({ label }) => label).join(', ')).toBe(labels);
});

test('a TV row gives up spare buttons before others', () => {
  const shownIn = (available: number, widths: (number | null)[] = [200, 180, 150, 150]) =>
    fitTvActions(widths, [false, false, true, false], available, 8).shown;
  expect(shownIn(712)).toEqual([0, 1, 2, 3]);
  expect(shownIn(600)).toEqual([0, 1, 3]);
  expect(shownIn(500)).toEqual([0, 1]);
  expect(shownIn(100)).toEqual([]);
  expect(shownIn(100, [200, null, 150, 150])).toEqual([0, 1, 2, 3]);
});
