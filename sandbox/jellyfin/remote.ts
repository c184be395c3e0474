import type { ClientCapabilitiesDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAdministrator } from './access';
import { userOf } from './authorization';
import { EMPTY_ID, type Item } from './model';
import { ordered, shuffled } from './order';
import { answer, type Call, done, queryOf, readBody, refuse } from './request';
import type { Routes } from './routes';
import type { Session, Sessions } from './sessions';
import type { ServerState } from './state';

const COMMANDS = [
  'Stop',
  'Pause',
  'Unpause',
  'NextTrack',
  'PreviousTrack',
  'Seek',
  'Rewind',
  'FastForward',
  'PlayPause',
];
const GENERAL =
  'MoveUp MoveDown MoveLeft MoveRight PageUp PageDown Select Back TakeScreenshot GoHome GoToSettings VolumeUp VolumeDown Mute Unmute ToggleMute SetVolume SetAudioStreamIndex SetSubtitleStreamIndex ToggleFullscreen DisplayContent DisplayMessage SetRepeatMode SetShuffleQueue ChannelUp ChannelDown PlayMediaSource PlayTrailers'.split(
    ' ',
  );
const spelled = (names: readonly string[], name: string | undefined) =>
  names.find((one) => one.toLowerCase() === name?.toLowerCase()) ?? refuse(400);

/** Who can be controlled, and the commands that any signed-in user may send them. */
export const remoteRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  routes.get('/Sessions', (c) => {
    const { user } = c.get('caller');
    const query = queryOf(c);
    const controller = query.id('controllableByUserId');
    const within = query.number('activeWithinSeconds');
    const device = query.text('deviceId');
    const who = controller ? userOf(state, c, controller) : user;
    const everybody = controller ? who.policy.EnableRemoteControlOfOtherUsers : isAdministrator(user);
    const found = sessions
      .list()
      .filter((session) => everybody || !session.userId || session.userId === who.id)
      .filter((session) => !within || state.now() - session.lastActivity < within * 1000)
      .filter((session) => !device || session.client.deviceId === device)
      .map((session) => sessions.dto(session, user))
      .filter((session) => !controller || session.SupportsRemoteControl);
    return answer(c, found);
  });

  const capabilities = (c: Call, sent: ClientCapabilitiesDto) => {
    const { client, user } = c.get('caller');
    sessions.setCapabilities(sessions.renew(client, user.id), sent);
    return done(c);
  };
  routes.post('/Sessions/Capabilities/Full', async (c) => {
    const split = (value: unknown) => (typeof value === 'string' ? value.split(',').filter(Boolean) : value);
    const body = await c.req.json().catch(() => refuse(400));
    return capabilities(c, {
      ...body,
      PlayableMediaTypes: split(body.PlayableMediaTypes),
      SupportedCommands: split(body.SupportedCommands),
    });
  });
  routes.post('/Sessions/Capabilities', (c) => {
    const query = queryOf(c);
    return capabilities(c, {
      PlayableMediaTypes: query.list('playableMediaTypes') as ClientCapabilitiesDto['PlayableMediaTypes'],
      SupportedCommands: query.list('supportedCommands') as ClientCapabilitiesDto['SupportedCommands'],
      SupportsMediaControl: query.flag('supportsMediaControl') ?? false,
      SupportsPersistentIdentifier: query.flag('supportsPersistentIdentifier') ?? true,
    });
  });

  /** Sending renews the sender's own session. */
  const target = (c: Call): Session => {
    const { client, user } = c.get('caller');
    sessions.renew(client, user.id);
    return sessions.get(c.req.param('id') ?? '') ?? refuse(404);
  };

  routes.post('/Sessions/:id/Playing', (c) => {
    const session = target(c);
    const query = queryOf(c);
    const player = state.user(session.userId);
    if (player?.policy.EnableMediaPlayback === false) refuse(400);
    const sent = spelled(
      ['PlayNow', 'PlayNext', 'PlayLast', 'PlayInstantMix', 'PlayShuffle'],
      query.text('playCommand'),
    );
    let ids = playedBy(state, session, query.ids('itemIds'));
    if (sent === 'PlayShuffle') ids = shuffled(ids);
    sessions.send(session, 'Play', {
      ItemIds: ids,
      StartPositionTicks: query.number('startPositionTicks'),
      PlayCommand: sent === 'PlayShuffle' || sent === 'PlayInstantMix' ? 'PlayNow' : sent,
      ControllingUserId: c.get('caller').user.id,
      SubtitleStreamIndex: query.number('subtitleStreamIndex'),
      AudioStreamIndex: query.number('audioStreamIndex'),
      MediaSourceId: query.text('mediaSourceId'),
      StartIndex: query.number('startIndex'),
    });
    return done(c);
  });
  routes.post('/Sessions/:id/Playing/:command', (c) => {
    const session = target(c);
    sessions.send(session, 'Playstate', {
      Command: spelled(COMMANDS, c.req.param('command')),
      SeekPositionTicks: queryOf(c).number('seekPositionTicks'),
      ControllingUserId: c.get('caller').user.id,
    });
    return done(c);
  });

  const general = (
    c: Call,
    name: string,
    args: Record<string, unknown>,
    controller = c.get('caller').user.id,
  ) => {
    sessions.send(target(c), 'GeneralCommand', {
      Name: name,
      ControllingUserId: controller,
      Arguments: Object.fromEntries(Object.entries(args).map(([key, value]) => [key, String(value)])),
    });
    return done(c);
  };
  routes.post('/Sessions/:id/Command', async (c) => {
    const { Name, Arguments } = await readBody<{ Name: string; Arguments: Record<string, unknown> }>(c, [
      'Name',
      'Arguments',
    ]);
    return general(c, spelled(GENERAL, Name), Arguments ?? {});
  });
  routes.post('/Sessions/:id/Command/:command', (c) =>
    general(c, spelled(GENERAL, c.req.param('command')), {}),
  );
  routes.post('/Sessions/:id/System/:command', (c) =>
    general(c, spelled(GENERAL, c.req.param('command')), {}),
  );
  routes.post('/Sessions/:id/Message', async (c) => {
    const sent = await readBody<{ Header: string; Text: string; TimeoutMs: number }>(c, [
      'Header',
      'Text',
      'TimeoutMs',
    ]);
    if (!sent.Text) refuse(400);
    return general(c, 'DisplayMessage', { Header: 'Message from Server', ...sent }, EMPTY_ID);
  });
  routes.post('/Sessions/:id/Viewing', (c) => {
    const query = queryOf(c);
    const shown = {
      ItemId: query.text('itemId'),
      ItemName: query.text('itemName'),
      ItemType: query.text('itemType'),
    };
    return general(c, 'DisplayContent', shown, EMPTY_ID);
  });
};

/** Containers become what can be played in them, by sort name; one episode brings all that follow it. */
const playedBy = (state: ServerState, session: Session, ids: readonly string[]): string[] => {
  const user = state.user(session.userId);
  const items = ids.flatMap((id) => state.library.get(id) ?? []);
  const [only] = items;
  if (items.length === 1 && only?.type === 'Episode' && user?.configuration.EnableNextEpisodeAutoPlay) {
    const all = state.library.playable(state.library.get(only.seriesId) ?? only);
    return all.slice(all.indexOf(only)).map((episode) => episode.id);
  }
  return items.flatMap((item: Item) => {
    if (!item.folder && !['Genre', 'MusicGenre'].includes(item.type)) return [item.id];
    const leaves = state.library.playable(item);
    return (user ? ordered(leaves, [{ name: 'sortname', descending: false }], state, user) : leaves).map(
      (leaf) => leaf.id,
    );
  });
};
