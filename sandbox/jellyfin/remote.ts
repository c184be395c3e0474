import { BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models/base-item-kind';
import { GeneralCommandType } from '@jellyfin/sdk/lib/generated-client/models/general-command-type';
import { PlayCommand } from '@jellyfin/sdk/lib/generated-client/models/play-command';
import { PlaystateCommand } from '@jellyfin/sdk/lib/generated-client/models/playstate-command';
import { isAdministrator } from './access';
import { userOf } from './authorization';
import { capabilityRoutes } from './capabilities';
import { fields, maybe, oneOf, text, whole } from './fields';
import { EMPTY_ID } from './model';
import { playedBy } from './remotePlay';
import { answer, type Call, done, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { Session, Sessions } from './sessions';
import type { ServerState } from './state';

const playCommand = oneOf(...(Object.values(PlayCommand) as [PlayCommand]));
const playstateCommand = oneOf(...(Object.values(PlaystateCommand) as [PlaystateCommand]));
const generalCommand = oneOf(...(Object.values(GeneralCommandType) as [GeneralCommandType]));
const itemKind = oneOf(...(Object.values(BaseItemKind) as [BaseItemKind]));

/** Who is here, and the commands that any signed-in user may send to any device. */
export const remoteRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  routes.get('/Sessions', (c) => {
    const { user } = c.get('caller');
    const query = queryOf(c);
    const controller = query.id('controllableByUserId');
    const within = query.number('activeWithinSeconds');
    const device = query.text('deviceId')?.toLowerCase();
    if (controller && isAdministrator(user) && !state.user(controller)) return answer(c, []);
    if (controller) userOf(state, c, controller);
    const { EnableRemoteControlOfOtherUsers, EnableAllDevices, EnabledDevices } = user.policy;
    const everybody = controller ? EnableRemoteControlOfOtherUsers : isAdministrator(user);
    const mayUse = ({ client: { deviceId } }: Session) =>
      EnableAllDevices ||
      isAdministrator(user) ||
      EnabledDevices?.some((one) => one.toLowerCase() === deviceId.toLowerCase()) ||
      !sessions.capabilitiesOf(deviceId).SupportsPersistentIdentifier;
    const found = sessions
      .list()
      .filter((session) => everybody || !session.userId || session.userId === user.id)
      .filter((session) => !within || state.now() - session.lastActivity < within * 1000)
      .filter((session) => !device || session.client.deviceId.toLowerCase() === device)
      .filter((session) => !controller || mayUse(session))
      .map((session) => sessions.dto(session, user))
      .filter((session) => !controller || session.SupportsRemoteControl);
    return answer(c, found);
  });

  capabilityRoutes(routes, sessions);

  /** Sending renews the sender's own session. What the device says it can do is not asked, nor whether it hears. */
  const send = (c: Call, type: string, message: (to: Session) => object) => {
    const { client, user } = c.get('caller');
    sessions.renew(client, user.id);
    const session = sessions.get(c.req.param('id') ?? '') ?? refuse(404);
    sessions.send(session, type, { ControllingUserId: user.id, ...message(session) });
    return done(c);
  };
  const needed = (c: Call, name: string) => queryOf(c).text(name) ?? refuse(400, 'invalid');

  routes.post('/Sessions/:id/Playing', (c) => {
    const query = queryOf(c);
    const command = playCommand(needed(c, 'playCommand'));
    const given = {
      StartPositionTicks: query.number('startPositionTicks'),
      StartIndex: query.number('startIndex'),
      MediaSourceId: query.text('mediaSourceId'),
      AudioStreamIndex: query.number('audioStreamIndex'),
      SubtitleStreamIndex: query.number('subtitleStreamIndex'),
    };
    return send(c, 'Play', ({ userId }) => ({
      ItemIds: playedBy(state, state.user(userId), query.ids('itemIds'), command),
      PlayCommand: command === 'PlayNext' || command === 'PlayLast' ? command : 'PlayNow',
      ...given,
    }));
  });
  routes.post('/Sessions/:id/Playing/:command', (c) => {
    const Command = playstateCommand(c.req.param('command'));
    const SeekPositionTicks = queryOf(c).number('seekPositionTicks');
    return send(c, 'Playstate', () => ({ Command, SeekPositionTicks }));
  });

  const general = (c: Call, Name: GeneralCommandType, Arguments: object, more = {}) =>
    send(c, 'GeneralCommand', () => ({ Name, Arguments, ...more }));
  for (const kind of ['Command', 'System'])
    routes.post(`/Sessions/:id/${kind}/:command`, (c) =>
      general(c, generalCommand(c.req.param('command')), {}),
    );
  routes.post('/Sessions/:id/Command', async (c) => {
    const sent = await fields(c, { Name: generalCommand, Arguments: texts });
    return general(c, sent.Name, sent.Arguments);
  });

  /** Of these two the device doesn't learn who sent them. */
  const unsigned = { ControllingUserId: EMPTY_ID };
  routes.post('/Sessions/:id/Message', async (c) => {
    const sent = await fields(c, { Header: maybe(text), Text: text, TimeoutMs: maybe(whole) });
    if (!sent.Text.trim()) refuse(400, 'invalid');
    const shown = {
      Header: sent.Header?.trim() ? sent.Header : 'Message from Server',
      Text: sent.Text,
      TimeoutMs: sent.TimeoutMs?.toString(),
    };
    return general(c, 'DisplayMessage', shown, unsigned);
  });
  routes.post('/Sessions/:id/Viewing', (c) => {
    const shown = {
      ItemId: needed(c, 'itemId'),
      ItemName: needed(c, 'itemName'),
      ItemType: itemKind(needed(c, 'itemType')),
    };
    return general(c, 'DisplayContent', shown, unsigned);
  });
};

/** Arguments are text, whatever they were sent as. */
const texts = (value: unknown): Record<string, string | null> =>
  Object.fromEntries(
    Object.entries(value ?? {}).map(([name, one]) => [name, one === null ? null : text(one)]),
  );
