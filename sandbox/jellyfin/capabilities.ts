import { GeneralCommandType } from '@jellyfin/sdk/lib/generated-client/models/general-command-type';
import { MediaType } from '@jellyfin/sdk/lib/generated-client/models/media-type';
import { fields, maybe, oneOf, text, truth } from './fields';
import { type Call, done, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';

/** Lists may come with commas in one text; then, unlike in a real list, unknown names are dropped. */
const listOf = <T extends string>(names: readonly [T, ...T[]]) => {
  const known = oneOf(...names);
  const named = (name: string) => names.filter((one) => one.toLowerCase() === name.trim().toLowerCase());
  return (value: unknown = []): T[] =>
    Array.isArray(value)
      ? value.map(known)
      : typeof value === 'string'
        ? value.split(',').flatMap(named)
        : refuse(400, 'invalid');
};
const mediaTypes = listOf(Object.values(MediaType) as [MediaType]);
const commands = listOf(Object.values(GeneralCommandType) as [GeneralCommandType]);

/** What a device says it can do. The server believes it and passes it on, and remembers it by the device's id. */
export const capabilityRoutes = (routes: Routes, sessions: Sessions) => {
  const session = (c: Call) => {
    const { client, user } = c.get('caller');
    const named = queryOf(c).text('id');
    return named ? (sessions.get(named) ?? refuse(404)) : sessions.renew(client, user.id);
  };

  routes.post('/Sessions/Capabilities/Full', async (c) => {
    const sent = await fields(c, {
      PlayableMediaTypes: mediaTypes,
      SupportedCommands: commands,
      SupportsMediaControl: truth,
      SupportsPersistentIdentifier: truth,
      DeviceProfile: (value) => (typeof value === 'object' && value) || undefined,
      AppStoreUrl: maybe(text),
      IconUrl: maybe(text),
    });
    sessions.setCapabilities(session(c), sent);
    return done(c);
  });
  routes.post('/Sessions/Capabilities', (c) => {
    const query = queryOf(c);
    sessions.setCapabilities(session(c), {
      PlayableMediaTypes: mediaTypes(query.list('playableMediaTypes').join()),
      SupportedCommands: commands(query.list('supportedCommands').join()),
      SupportsMediaControl: query.flag('supportsMediaControl') ?? false,
      SupportsPersistentIdentifier: query.flag('supportsPersistentIdentifier') ?? true,
    });
    return done(c);
  });
};
