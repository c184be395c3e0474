import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import {
  controllableSessions,
  deviceKind,
  mediaTypeOf,
  sessionDetail,
  sessionName,
  sessionsFor,
} from './sessions';

const session = (Id: string, rest: SessionInfoDto = {}): SessionInfoDto => ({
  Id,
  DeviceId: Id,
  SupportsRemoteControl: true,
  ...rest,
});
const film = { Name: 'Arcadia Drowned', Type: 'Movie' } as const;
const ids = (sessions: SessionInfoDto[]) => sessions.map(({ Id }) => Id).join(' ');

test('players that play come first, then those used last; what would not obey is left out', () => {
  const sessions = [
    session('idle', { LastActivityDate: '2027-01-01T22:00:00Z' }),
    session('undated'),
    session('early', { NowPlayingItem: film, LastActivityDate: '2027-01-01T20:00:00Z' }),
    session('late', { NowPlayingItem: film, LastActivityDate: '2027-01-01T21:00:00Z' }),
    session('this-phone'),
    session('deaf', { SupportsRemoteControl: false }),
    { DeviceId: 'nameless', SupportsRemoteControl: true },
    session('neighbour', { Client: 'Quorvane', UserId: 'b2' }),
    session('free', { Client: 'Quorvane', UserId: '00000000000000000000000000000000' }),
    session('own', { Client: 'Quorvane', UserId: 'A-1' }),
    session('other-app', { Client: 'Kodi', UserId: 'b2' }),
  ];
  expect(ids(controllableSessions(sessions, 'this-phone', 'a1'))).toBe(
    'late early idle undated free own other-app',
  );
  expect(ids(controllableSessions(sessions, '', 'a1'))).toContain('this-phone');
});

test('an item is offered to those that play its kind', () => {
  const sessions = [
    session('songs', { PlayableMediaTypes: ['Audio'] }),
    session('all', { PlayableMediaTypes: ['Audio', 'Video'] }),
    session('silent', { PlayableMediaTypes: [] }),
  ];
  expect(ids(sessionsFor(sessions, film))).toBe('all silent');
  expect(ids(sessionsFor(sessions, { Type: 'MusicAlbum' }))).toBe('songs all silent');
  expect(mediaTypeOf({ Type: 'Playlist', MediaType: 'Audio' })).toBe('Audio');
  expect(mediaTypeOf({ Type: 'Playlist', MediaType: 'Unknown' })).toBe('Video');
});

test.each<[SessionInfoDto, string, string]>([
  [{ DeviceName: 'AFTMM', Client: 'Quorvane' }, 'tv AFTMM', 'Quorvane · Nothing playing'],
  [{ DeviceName: ' ', Client: 'Kodi', NowPlayingItem: film }, 'tv Kodi', 'Playing Arcadia Drowned'],
  [{ DeviceName: 'Laptop', Client: 'Firefox' }, 'device Laptop', 'Firefox · Nothing playing'],
  [{ DeviceName: 'My FireTV' }, 'tv My FireTV', 'Nothing playing'],
  [
    {
      NowPlayingItem: { Type: 'Episode', SeriesName: 'The Tidewardens', Name: 'Salt' },
      PlayState: { IsPaused: true },
    },
    'device Unknown device',
    'Paused The Tidewardens: Salt',
  ],
])('a player is named and told of: %o', (told, name, detail) => {
  expect(`${deviceKind(told)} ${sessionName(told)}`).toBe(name);
  expect(sessionDetail(told)).toBe(detail);
});
