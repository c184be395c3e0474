import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { expect, test, vi } from 'vitest';
import { ArtistRow } from './artistRow';
import { EpisodeRow } from './episodeRow';
import { ItemRow } from './itemRow';
import { ListRow } from './listRow';
import { PlainTile } from './plainTile';
import { canQueue } from './queueSwipe';
import { TrackRow } from './trackRow';

const press = () => {};
const seen = (data: Partial<UserItemDataDto>): UserItemDataDto => ({ Key: '', ItemId: '', ...data });
const song: BaseItemDto = {
  Id: 'a',
  Type: 'Audio',
  Name: 'Rain',
  Artists: ['Ada', 'Bo'],
  RunTimeTicks: 1.87e9,
};
const episode: BaseItemDto = {
  Id: 'e',
  Name: 'Pilot',
  ParentIndexNumber: 1,
  IndexNumber: 2,
  RunTimeTicks: 2.7e10,
};

test.each<[string, ReactElement, string, string]>([
  [
    'a song of an album',
    <TrackRow key="" item={song} index={4} onPress={press} />,
    'Rain, Ada, Bo, 3:07',
    '5Rain3:07',
  ],
  [
    'a song with its cover',
    <TrackRow
      key=""
      item={{ ...song, Artists: [], AlbumArtist: 'Cy' }}
      index={0}
      showArt
      note="Barn"
      onPress={press}
    />,
    'Rain, Cy · Barn, 3:07',
    'RainCy · Barn3:07',
  ],
  [
    'an artist',
    <ArtistRow key="" item={{ Name: 'Ada', AlbumCount: 1, SongCount: 12 }} onPress={press} />,
    'Ada, 1 album · 12 songs',
    'AAda1 album · 12 songs',
  ],
  [
    'an episode seen to the end',
    <EpisodeRow key="" item={{ ...episode, UserData: seen({ Played: true }) }} onPress={press} />,
    'Pilot, S1 · E2 · 45 min, played',
    'S1 · E2 · 45 minPilot',
  ],
])('%s', (_case, row, label, text) => {
  render(row);
  const control = screen.getByRole('button');
  expect(control.getAttribute('aria-label')).toBe(label);
  // Icons are letters of a font of their own.
  expect(control.textContent?.replace(/[\uE000-\uF8FF]|[\u{F0000}-\u{FFFFF}]/gu, '')).toBe(text);
});

const openMenu = vi.fn();
test.each<[string, ReactElement]>([
  [
    'tile',
    <PlainTile
      key=""
      data={{ key: 'a', id: 'a', kind: 'video', title: 'Rain' }}
      width={90}
      onLongPress={openMenu}
    />,
  ],
  [
    'row',
    <ListRow key="" label={['Rain']} onLongPress={openMenu}>
      {null}
    </ListRow>,
  ],
])('a %s that does nothing when it is pressed still has its menu', (_case, title) => {
  vi.useFakeTimers();
  openMenu.mockClear();
  render(title);
  fireEvent.mouseDown(screen.getByLabelText('Rain'), { button: 0, buttons: 1 });
  act(() => vi.advanceTimersByTime(1000));
  expect(openMenu).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

test('only what sounds can be queued, and no playlist', () => {
  expect(
    [
      song,
      { ...song, Id: undefined },
      episode,
      { Id: 'p', Type: 'Playlist', MediaType: 'Audio' } as const,
    ].map(canQueue),
  ).toEqual([true, false, false, false]);
});

test('without the server a row that is known to be empty stays away, and an unknown one can be asked for again', () => {
  const lost = new TypeError('Network request failed');
  render(<ItemRow title="Next up" shape="thumb" items={[]} error={lost} />);
  expect(screen.queryByText('Next up')).toBeNull();
  render(<ItemRow title="Next up" shape="thumb" error={lost} />);
  expect(screen.getByRole('button').textContent).toBe('Retry');
});
