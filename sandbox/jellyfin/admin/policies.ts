import type { AccessSchedule, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { defaultPolicy } from '../../seed/accounts';
import { isAdministrator } from '../access';
import { administrator } from '../authorization';
import { readId } from '../ids';
import type { User } from '../model';
import { done, pathId, readRecord, refuse } from '../request';
import type { Routes } from '../routes';
import type { ServerState } from '../state';
import { missing, shapedAs } from './forms';

const DAYS = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday Everyday Weekday Weekend'.split(' ');
const SYNCPLAY = ['CreateAndJoinGroups', 'JoinGroups', 'None'];
const UNRATED = 'Movie Trailer Series Music Book LiveTvChannel LiveTvProgram ChannelContent Other'.split(' ');

/** A word of a fixed list in any letter case, as the list has it. */
const spelled = (words: readonly string[], word: unknown) =>
  words.find((one) => one.toLowerCase() === String(word).toLowerCase()) ?? refuse(400, 'invalid');
const idsOf = (ids: string[] | null | undefined) => ids?.map((id) => readId(id) ?? refuse(400, 'invalid'));

let schedules = 0;
const scheduleOf = (user: User, { DayOfWeek, StartHour, EndHour }: AccessSchedule): AccessSchedule => ({
  Id: ++schedules,
  UserId: user.id,
  DayOfWeek: spelled(DAYS, DayOfWeek) as AccessSchedule['DayOfWeek'],
  StartHour,
  EndHour,
});

/** The record that replaces a user's rights: what was left out takes its default, and the defaults are generous. */
const readPolicy = (user: User, sent: Partial<UserPolicy>): UserPolicy => {
  const none = ['PasswordResetProviderId', 'AuthenticationProviderId'] as const;
  const absent = none.filter((name) => !sent[name]?.trim());
  if (absent.length) missing(...absent);
  const defaults = {
    ...defaultPolicy(),
    EnableLiveTvManagement: true,
    MaxParentalRating: undefined,
    MaxParentalSubRating: undefined,
  };
  const policy = shapedAs<UserPolicy>(defaults, {
    ...sent,
    BlockUnratedItems: sent.BlockUnratedItems ?? [],
    // These two are only ever read.
    BlockedMediaFolders: [],
    BlockedChannels: [],
  });
  return {
    ...policy,
    SyncPlayAccess: spelled(SYNCPLAY, policy.SyncPlayAccess) as UserPolicy['SyncPlayAccess'],
    BlockUnratedItems: policy.BlockUnratedItems?.map((kind) =>
      spelled(UNRATED, kind),
    ) as UserPolicy['BlockUnratedItems'],
    AccessSchedules: policy.AccessSchedules?.map((schedule) => scheduleOf(user, schedule)),
    EnabledFolders: idsOf(policy.EnabledFolders),
    EnabledChannels: idsOf(policy.EnabledChannels),
    LoginAttemptsBeforeLockout: policy.LoginAttemptsBeforeLockout || 3,
  };
};

export const policyRoutes = (
  routes: Routes,
  state: ServerState,
  signOut: (user: User, except: string) => void,
) => {
  routes.post('/Users/:id/Policy', async (c) => {
    administrator(c);
    const sent = await readRecord<UserPolicy>(c);
    const known = state.user(pathId(c));
    const policy = readPolicy(known ?? ({ id: '' } as User), sent);
    const user = known ?? refuse(404, 'problem');
    const others = state.users.filter((one) => one !== user);
    if (isAdministrator(user) && !policy.IsAdministrator && !others.some(isAdministrator))
      refuse(403, { json: 'There must be at least one user in the system with administrative access.' });
    if (isAdministrator(user) && policy.IsDisabled)
      refuse(403, { json: 'Administrators cannot be disabled.' });
    if (policy.IsDisabled && !user.policy.IsDisabled) {
      if (others.every((one) => one.policy.IsDisabled))
        refuse(403, { json: 'There must be at least one enabled user in the system.' });
      signOut(user, c.get('caller').token.token);
    }
    user.policy = policy;
    return done(c);
  });
};
