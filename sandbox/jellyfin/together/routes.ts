import { isAdministrator } from '../access';
import { accountOf, identifyCall, signedIn } from '../authorization';
import { fields, id, ids, oneOf, text, time, truth, whole } from '../fields';
import { readId } from '../ids';
import { answer, type Call, done, refuse } from '../request';
import type { Routes } from '../routes';
import type { Session, Sessions } from '../sessions';
import type { ServerState } from '../state';
import type { Group } from './group';
import type { Groups } from './groups';

type Need = 'create' | 'join' | 'membership' | 'any';

/** Watching together. A lost token is a bad request here, and most refusals come by the socket. */
export const groupRoutes = (routes: Routes, state: ServerState, sessions: Sessions, groups: Groups) => {
  const known = signedIn(state);
  routes.guard = (c, next) => (accountOf(state, identifyCall(c).token) ? known(c, next) : refuse(400));

  /** The caller's session, if he may do this. Membership is asked of the user, whichever device it is. */
  const allowed = (c: Call, need: Need): Session => {
    const { user, client } = c.get('caller');
    const access = user.policy.SyncPlayAccess;
    const member = groups.isMember(user.id);
    const may = {
      create: access === 'CreateAndJoinGroups',
      join: access !== 'None',
      membership: member,
      any: member || access !== 'None',
    };
    if (!isAdministrator(user) && !may[need]) refuse(403, 'empty');
    return sessions.renew(client, user.id);
  };

  routes.get('/SyncPlay/List', (c) =>
    answer(
      c,
      groups.openTo(allowed(c, 'join')).map((group) => group.info()),
    ),
  );
  routes.get('/SyncPlay/:id', (c) => {
    const wanted = readId(c.req.param('id')) ?? refuse(404, 'empty');
    const found = groups.openTo(allowed(c, 'join')).find((group) => group.id === wanted);
    return answer(c, (found ?? refuse(404, 'problem')).info());
  });
  routes.post('/SyncPlay/New', async (c) => {
    const session = allowed(c, 'create');
    const { GroupName } = await fields(c, { GroupName: text });
    if (GroupName.length > 200) refuse(400, 'invalid');
    return answer(c, groups.create(session, GroupName.trim()).info());
  });
  routes.post('/SyncPlay/Join', async (c) => {
    const session = allowed(c, 'join');
    groups.join(session, (await fields(c, { GroupId: id })).GroupId);
    return done(c);
  });
  routes.post('/SyncPlay/Leave', (c) => {
    groups.leave(allowed(c, 'membership'));
    return done(c);
  });

  /** A request to the group that the caller's device is in. */
  const post = <T>(
    name: string,
    read: { [K in keyof T]: (value: unknown) => T[K] } | null,
    act: (group: Group, by: string, sent: T) => void,
    need: Need = 'membership',
  ) =>
    routes.post(`/SyncPlay/${name}`, async (c) => {
      const session = allowed(c, need);
      const sent = read ? await fields(c, read) : ({} as T);
      groups.with(session, (group) => act(group, session.id, sent));
      return done(c);
    });

  post('Unpause', null, (group, by) => group.unpause(by));
  post('Pause', null, (group, by) => group.pause(by));
  post('Stop', null, (group, by) => group.stop(by));
  post('Seek', { PositionTicks: whole }, (group, by, sent) => group.seek(by, sent.PositionTicks));
  post(
    'SetNewQueue',
    { PlayingQueue: ids, PlayingItemPosition: whole, StartPositionTicks: whole },
    (group, by, sent) =>
      group.setQueue(by, sent.PlayingQueue, sent.PlayingItemPosition, sent.StartPositionTicks),
  );
  const entry = { PlaylistItemId: id };
  post('SetPlaylistItem', entry, (group, by, sent) => group.choose(by, sent.PlaylistItemId));
  post('NextItem', entry, (group, by, sent) => group.step(by, sent.PlaylistItemId, 1));
  post('PreviousItem', entry, (group, by, sent) => group.step(by, sent.PlaylistItemId, -1));
  post('Queue', { ItemIds: ids, Mode: oneOf('Queue', 'QueueNext') }, (group, by, sent) =>
    group.add(by, sent.ItemIds, sent.Mode === 'QueueNext'),
  );
  post(
    'RemoveFromPlaylist',
    { PlaylistItemIds: ids, ClearPlaylist: truth, ClearPlayingItem: truth },
    (group, by, sent) =>
      sent.ClearPlaylist ? group.clear(by, sent.ClearPlayingItem) : group.remove(by, sent.PlaylistItemIds),
  );
  post('MovePlaylistItem', { ...entry, NewIndex: whole }, (group, by, sent) =>
    group.move(by, sent.PlaylistItemId, sent.NewIndex),
  );
  post('SetRepeatMode', { Mode: oneOf('RepeatOne', 'RepeatAll', 'RepeatNone') }, (group, by, sent) =>
    group.repeat(by, sent.Mode),
  );
  post('SetShuffleMode', { Mode: oneOf('Sorted', 'Shuffle') }, (group, by, sent) =>
    group.shuffle(by, sent.Mode),
  );
  const report = { When: time, PositionTicks: whole, IsPlaying: truth, ...entry };
  post('Buffering', report, (group, by, sent) => group.buffering(by, sent.PlaylistItemId));
  post('Ready', report, (group, by, sent) => group.ready(by, sent));
  post('SetIgnoreWait', { IgnoreWait: truth }, (group, by, sent) => group.ignoreWait(by, sent.IgnoreWait));
  post('Ping', { Ping: whole }, (group, by, sent) => group.members.change(by, { ping: sent.Ping }), 'any');
};
