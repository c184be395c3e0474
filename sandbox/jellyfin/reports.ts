import type { PlaybackProgressInfo, PlaybackStopInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { missing } from './admin/forms';
import type { Encodings } from './encodings';
import { readId } from './ids';
import type { Item, UserData } from './model';
import { type Call, done, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';
import { afterPosition } from './userData';

const WHOLE = [
  'PositionTicks',
  'VolumeLevel',
  'AudioStreamIndex',
  'SubtitleStreamIndex',
  'PlaybackStartTimeTicks',
];
const GIVEN = ['IsPaused', 'IsMuted', 'CanSeek', 'PlayMethod'];

/** Reports are strict about types: fractions and missing switches are bad requests. */
const readReport = async (c: Call): Promise<PlaybackProgressInfo & PlaybackStopInfo> => {
  if (!/json/i.test(c.req.header('Content-Type') ?? '')) refuse(415, 'empty');
  const body = await c.req.json().catch(() => refuse(400));
  if (typeof body !== 'object' || body === null) return refuse(400);
  if (WHOLE.some((name) => body[name] != null && !Number.isInteger(Number(body[name])))) refuse(400);
  if (GIVEN.some((name) => body[name] === null)) refuse(400);
  return body;
};

export const reportRoutes = (
  routes: Routes,
  state: ServerState,
  sessions: Sessions,
  encodings: Encodings,
) => {
  const startsPlayed = (item: Item) => item.type === 'Audio' || item.type === 'Trailer';

  routes.post('/Sessions/Playing', async (c) => {
    const { user, client } = c.get('caller');
    const report = await readReport(c);
    const session = sessions.renew(client, user.id);
    const item = state.library.get(readId(report.ItemId));
    if (!item) return done(c);
    const now = state.now();
    sessions.plays(session, report, item);
    encodings.touch(report.PlaySessionId);
    state.userData.change(user.id, item.id, {
      playCount: state.userData.of(user.id, item.id).playCount + 1,
      lastPlayed: now,
      // A watched film that is only opened is unwatched afterwards.
      played: startsPlayed(item),
    });
    state.admin.activity.plays(user.id, item, client.device, true);
    sessions.userDataChanged(user, [item]);
    return done(c);
  });

  routes.post('/Sessions/Playing/Progress', async (c) => {
    const { user, client } = c.get('caller');
    const report = await readReport(c);
    const session = sessions.renew(client, user.id);
    const item = state.library.get(readId(report.ItemId));
    if (!item) return done(c);
    sessions.plays(session, report, item);
    encodings.touch(report.PlaySessionId);
    const change: Partial<UserData> =
      report.PositionTicks == null ? {} : afterPosition(item, Number(report.PositionTicks));
    state.userData.change(user.id, item.id, {
      ...change,
      // An index that is not sent is forgotten.
      audioIndex: report.AudioStreamIndex ?? undefined,
      subtitleIndex: report.SubtitleStreamIndex ?? undefined,
    });
    return done(c);
  });

  routes.post('/Sessions/Playing/Stopped', async (c) => {
    const { user, client } = c.get('caller');
    const report = await readReport(c);
    if (Number(report.PositionTicks ?? 0) < 0) refuse(400);
    const session = sessions.renew(client, user.id);
    session.queue = report.NowPlayingQueue ?? session.queue;
    // Whatever plays by now, it counts as stopped.
    session.playing = undefined;
    session.conversion = undefined;
    encodings.stop(report.PlaySessionId);
    const item = state.library.get(readId(report.ItemId));
    if (item) state.admin.activity.plays(user.id, item, client.device, false);
    if (!item || report.Failed) return done(c);
    const known = state.userData.of(user.id, item.id);
    state.userData.change(
      user.id,
      item.id,
      report.PositionTicks == null
        ? { played: true, position: 0, playCount: known.playCount + 1 }
        : afterPosition(item, Number(report.PositionTicks)),
    );
    sessions.userDataChanged(user, [item]);
    return done(c);
  });

  routes.post('/Sessions/Playing/Ping', (c) => {
    encodings.touch(queryOf(c).text('playSessionId') ?? refuse(400));
    return done(c);
  });
  routes.delete('/Videos/ActiveEncodings', (c) => {
    const query = queryOf(c);
    const absent = ['deviceId', 'playSessionId'].filter((name) => !query.text(name));
    if (absent.length) missing(...absent);
    encodings.stop(query.text('playSessionId'));
    return done(c);
  });
};
