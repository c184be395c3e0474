import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { setPlayerState } from '@/playback/store';
import { Tile, type TileProps } from './mediaTile';

const seen = (data: Partial<UserItemDataDto>): UserItemDataDto => ({ Key: '', ItemId: '', ...data });
const MINUTE = 600_000_000;

const film: BaseItemDto = { Id: 'f', Type: 'Movie', Name: 'Tides', ProductionYear: 2019 };
const series: BaseItemDto = { Id: 's', Type: 'Series', Name: 'Harbour', ProductionYear: 2010 };
const song: BaseItemDto = { Id: 'a', Type: 'Audio', Name: 'Rain', AlbumArtist: 'Ada' };

const shown = (item: BaseItemDto, props: Partial<TileProps> = {}) => {
  render(<Tile item={item} width={120} onPress={() => {}} {...props} />);
  const count = screen.queryByText('7') ? ' | 7' : '';
  return screen.getByRole('button').getAttribute('aria-label') + count;
};

test.each<[string, BaseItemDto, Partial<TileProps>, string]>([
  ['a film', film, {}, 'Tides, 2019'],
  ['its second line hidden', film, { subtitle: null }, 'Tides'],
  ['its own second line', film, { subtitle: undefined }, 'Tides, 2019'],
  ['an episode', { Type: 'Episode', Name: 'Pilot', SeriesName: 'Tides' }, {}, 'Tides, Pilot'],
  ['a film seen to the end', { ...film, UserData: seen({ Played: true }) }, {}, 'Tides, 2019, played'],
  [
    'a film begun',
    { ...film, RunTimeTicks: 90 * MINUTE, UserData: seen({ PlaybackPositionTicks: 30 * MINUTE }) },
    {},
    'Tides, 2019, 1 h left',
  ],
  ['new episodes', { ...series, UserData: seen({ UnplayedItemCount: 7 }) }, {}, 'Harbour, 2010 | 7'],
  ['a whole series seen', { ...series, UserData: seen({ Played: true }) }, {}, 'Harbour, 2010'],
])('%s', (_case, item, props, expected) => {
  expect(shown(item, props)).toBe(expected);
});

test('the song in the player is marked, whatever its tile would tell else', () => {
  setPlayerState({ now: { item: song } as never, status: 'ready' });
  expect(shown(song)).toBe('Rain, Ada, playing');
});
