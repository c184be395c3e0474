import type { UserDto, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { getPlaylists } from '@/api/playlists';
import { type Account, startServer } from '../../../tests/unit/server';
import { adminApi } from '../operations';
import {
  afterSaving,
  buildPolicyUpdate,
  describeChanges,
  draftFrom,
  editPolicy,
  type PolicyEdits,
  parentalRatingOptions,
  policyDiff,
  rebaseEdits,
  settleLibraries,
  toggleLibrary,
} from './policyRules';

const policy: UserPolicy = {
  AuthenticationProviderId: 'own',
  PasswordResetProviderId: 'own',
  EnableAllFolders: false,
  EnabledFolders: ['films', 'series'],
  EnableContentDownloading: true,
  SyncPlayAccess: 'JoinGroups',
};

describe('edits', () => {
  test('say what they change, whatever the order of libraries', () => {
    expect(policyDiff(policy, { EnabledFolders: ['series', 'films'], MaxParentalRating: null })).toEqual([]);
    const edits = { ...draftFrom(policy), EnableAllFolders: true, EnabledFolders: [], IsDisabled: true };
    expect(describeChanges(policyDiff(policy, edits))).toBe('library access and account status');
  });

  test('end where the value is back, or was sent and not touched since', () => {
    const off = editPolicy(policy, {}, { EnableContentDownloading: false });
    expect(editPolicy(policy, off, { EnableContentDownloading: true })).toEqual({});
    const edits: PolicyEdits = { EnableContentDownloading: false, MaxParentalRating: 13, IsDisabled: true };
    // While this was saved, the limit was changed again and SyncPlay set back.
    const sent: PolicyEdits = {
      EnableContentDownloading: false,
      MaxParentalRating: 10,
      SyncPlayAccess: 'None',
    };
    const left = { MaxParentalRating: 13, IsDisabled: true, SyncPlayAccess: 'JoinGroups' };
    expect(afterSaving({ edits, seen: policy }, sent).edits).toEqual(left);
  });
});

test('one library after the other is switched off and on again', () => {
  const ids = ['films', 'series', 'music'];
  const all = { EnableAllFolders: true, EnabledFolders: [] };
  const some = toggleLibrary(all, ids, 'series', false);
  expect(some).toEqual({ EnableAllFolders: false, EnabledFolders: ['films', 'music'] });
  expect(toggleLibrary(some, ids, 'series', true)).toEqual(all);
  const withPlaylists = { EnableAllFolders: false, EnabledFolders: ['playlists', 'films'] };
  expect(toggleLibrary(withPlaylists, ids, 'films', false).EnabledFolders).toEqual(['playlists']);
});

describe('of another administrator, who changed the same rights meanwhile,', () => {
  const ids = ['films', 'series', 'music'];
  const some = (...EnabledFolders: string[]) => ({ EnableAllFolders: false, EnabledFolders });
  const all = { EnableAllFolders: true, EnabledFolders: [] };
  test.each([
    // seen, wanted, theirs, and what comes of it
    [some('films', 'series'), some('films', 'series', 'music'), some('films'), some('films', 'music')],
    [all, some('films', 'series'), some('films', 'music'), some('films')],
    [all, some('films', 'series', 'music'), all, some('films', 'series', 'music')],
    [some('films', 'series'), all, some('films'), some('films', 'music')],
    [some('films'), some('films', 'music'), all, all],
    [some('films'), all, some('films', 'playlists'), all],
  ])('only the libraries that were touched change: %j, %j, %j', (seen, wanted, theirs, outcome) => {
    const edited = { edits: { ...wanted, IsDisabled: true }, seen: { ...policy, ...seen } };
    const rebased = rebaseEdits(edited, { ...policy, ...theirs }, ids);
    expect(rebased).toEqual({ ...outcome, IsDisabled: true });
  });

  test.each([
    [some('films', 'gone'), all, some('films', 'new')],
    [some('films', 'gone', 'lists'), some('films', 'music'), some('films', 'lists')],
    [all, all, all],
  ])(
    'a new library stays with whoever had all, and a removed one leaves: %j, %j',
    (wanted, theirs, outcome) => {
      const libraries = [...ids, 'new'].map((ItemId) => ({ ItemId }));
      const folders = [{ Id: 'gone', Type: 'CollectionFolder' as const }, { Id: 'lists' }];
      const own = { ...policy, ...theirs };
      expect(settleLibraries(wanted, own, ids, libraries, folders)).toEqual(outcome);
      // One was renamed, and has no id before its scan.
      expect(settleLibraries(wanted, own, ids, [...libraries, {}], folders).EnabledFolders).toEqual(
        expect.arrayContaining(wanted.EnabledFolders),
      );
    },
  );
});

test('a parental limit is named by its ratings, each once', () => {
  const ratings = ['PG', 'TV-PG', 'PG'].map((Name) => ({ Name, Value: 10 }));
  expect(parentalRatingOptions([{ Name: 'Unrated' }, ...ratings])).toEqual([
    { value: null, label: 'No limit' },
    { value: 10, label: 'PG, TV-PG' },
  ]);
});

describe("a user's record", () => {
  let den: Awaited<ReturnType<typeof startServer>>;
  let admin: Account;
  beforeAll(async () => {
    den = await startServer({ name: 'Den' });
  });
  afterAll(() => den.close());

  let api: ReturnType<typeof adminApi>;
  let before: UserPolicy;
  let userId = '';
  const policyNow = async () => (await admin.api.get<UserDto>(`/Users/${userId}`)).Policy as UserPolicy;
  const change = (edits: PolicyEdits) =>
    api.updatePolicy(userId, (now) => buildPolicyUpdate(now, edits, ratings));
  let ratings: Awaited<ReturnType<typeof api.parentalRatings>>;

  beforeEach(async () => {
    await den.reset();
    admin = await den.account('admin');
    api = adminApi(admin.api, admin.userId);
    ratings = await api.parentalRatings();
    userId = (await api.users()).find(({ Name }) => Name === 'family')?.Id ?? '';
    // Nothing here has its default.
    await api.updatePolicy(userId, (now) => ({
      ...now,
      EnableAllFolders: false,
      EnabledFolders: ['0123456789abcdef0123456789abcdef'],
      BlockedTags: ['war'],
      BlockUnratedItems: ['Movie'],
      EnableLiveTvManagement: false,
      EnableLiveTvAccess: false,
      EnableContentDeletion: true,
      MaxActiveSessions: 3,
      LoginAttemptsBeforeLockout: 7,
      MaxParentalRating: 13,
      MaxParentalSubRating: 0,
      SyncPlayAccess: 'None',
    }));
    before = await policyNow();
  });

  test.each<[PolicyEdits, Partial<UserPolicy>]>([
    [{ EnableContentDownloading: false }, { EnableContentDownloading: false }],
    [{ IsDisabled: true }, { IsDisabled: true }],
    [{ SyncPlayAccess: 'JoinGroups' }, { SyncPlayAccess: 'JoinGroups' }],
    [{ RemoteClientBitrateLimit: 8_000_000 }, { RemoteClientBitrateLimit: 8_000_000 }],
    [
      { EnableAllFolders: true, EnabledFolders: [] },
      { EnableAllFolders: true, EnabledFolders: [] },
    ],
    // With the old second score "R, NC-17, TV-MA" would go on hiding the last two.
    [{ MaxParentalRating: 17 }, { MaxParentalRating: 17, MaxParentalSubRating: 1 }],
    [{ MaxParentalRating: null }, { MaxParentalRating: undefined, MaxParentalSubRating: undefined }],
  ])('goes back as it came, but for %j', async (edits, changed) => {
    await change(edits);
    expect(await policyNow()).toEqual({ ...before, ...changed });
  });

  test('keeps what somebody else has changed meanwhile', async () => {
    await change({ EnableRemoteAccess: false });
    await change({ EnableContentDownloading: false });
    expect(await policyNow()).toEqual({
      ...before,
      EnableRemoteAccess: false,
      EnableContentDownloading: false,
    });
  });

  test('goes with its private playlists, and leaves those of others alone', async () => {
    const owner = await den.account('family');
    const make = async ({ api: by, userId: UserId }: Account, Name: string, more: object) =>
      (await by.post<{ Id: string }>('/Playlists', { Name, UserId, ...more })).Id;
    const secret = await make(owner, 'Secret', { IsPublic: false });
    await make(owner, 'Ours', { IsPublic: false, Users: [{ UserId: admin.userId, CanEdit: true }] });
    await make(admin, 'Mine', { IsPublic: false });
    await make(admin, 'For all', { IsPublic: true });
    // In the name of a disabled user nothing can be removed.
    await change({ IsDisabled: true });
    await expect(api.deleteUser(userId)).rejects.toThrow('private playlists');
    await change({ IsDisabled: false });
    // A line that is lost says nothing of the playlists.
    await den.fail({ path: '/Items$', drop: true, times: 1 });
    await expect(api.deleteUser(userId)).rejects.toMatchObject({ code: 'ERR_NETWORK' });
    await den.fail({ path: '/Items$', status: 502, times: 1 });
    await expect(api.deleteUser(userId)).rejects.toMatchObject({ status: 502 });
    await den.forget();
    await api.deleteUser(userId);
    const deleted = (await den.requests()).filter(({ method }) => method === 'DELETE');
    expect(deleted.map(({ path }) => path).slice(-2)).toEqual([`/Items/${secret}`, `/Users/${userId}`]);
    const left = await getPlaylists(admin.api, admin.userId);
    expect(left.map(({ Name }) => Name)).toEqual(expect.arrayContaining(['Ours', 'Mine', 'For all']));
  });

  test('gets an own password without the old one, and a second device must sign in again', async () => {
    const elsewhere = await den.account('family');
    await api.setPassword(admin.userId, 'new');
    await api.setPassword(userId, 'also new');
    await expect(elsewhere.api.get('/Users/Me')).rejects.toMatchObject({ response: { status: 401 } });
    expect((await den.account('family', 'also new')).userId).toBe(userId);
  });
});
