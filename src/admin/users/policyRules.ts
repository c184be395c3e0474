import type {
  BaseItemDto,
  ParentalRating,
  SyncPlayUserAccessType,
  UserPolicy,
  VirtualFolderInfo,
} from '@jellyfin/sdk/lib/generated-client/models';
import { formatBitrate } from '../formats';

// What an administrator may change of a user's rights. The record has many more members, which go back as they came.

export type PolicyDraft = {
  EnableAllFolders: boolean;
  /** Ids of libraries. */
  EnabledFolders: string[];
  EnableContentDownloading: boolean;
  EnableRemoteAccess: boolean;
  EnableVideoPlaybackTranscoding: boolean;
  EnableAudioPlaybackTranscoding: boolean;
  SyncPlayAccess: SyncPlayUserAccessType;
  /** In bits a second; 0 is no limit. */
  RemoteClientBitrateLimit: number;
  MaxParentalRating: number | null;
  IsDisabled: boolean;
};
/** Only what was touched. */
export type PolicyEdits = Partial<PolicyDraft>;

/** How a change of each is named, in the order of the editor. */
const CHANGE_NAMES: Record<keyof PolicyDraft, string> = {
  EnableAllFolders: 'library access',
  EnabledFolders: 'library access',
  EnableContentDownloading: 'downloads',
  EnableRemoteAccess: 'remote access',
  EnableVideoPlaybackTranscoding: 'video transcoding',
  EnableAudioPlaybackTranscoding: 'audio transcoding',
  SyncPlayAccess: 'SyncPlay',
  RemoteClientBitrateLimit: 'bitrate limit',
  MaxParentalRating: 'parental rating',
  IsDisabled: 'account status',
};
const EDITABLE_POLICY_KEYS = Object.keys(CHANGE_NAMES) as (keyof PolicyDraft)[];

export const draftFrom = (policy: UserPolicy): PolicyDraft => ({
  EnableAllFolders: policy.EnableAllFolders ?? false,
  EnabledFolders: [...(policy.EnabledFolders ?? [])],
  EnableContentDownloading: policy.EnableContentDownloading ?? false,
  EnableRemoteAccess: policy.EnableRemoteAccess ?? false,
  EnableVideoPlaybackTranscoding: policy.EnableVideoPlaybackTranscoding ?? false,
  EnableAudioPlaybackTranscoding: policy.EnableAudioPlaybackTranscoding ?? false,
  SyncPlayAccess: policy.SyncPlayAccess ?? 'None',
  RemoteClientBitrateLimit: policy.RemoteClientBitrateLimit ?? 0,
  MaxParentalRating: policy.MaxParentalRating ?? null,
  IsDisabled: policy.IsDisabled ?? false,
});

/** The order of a list says nothing. */
const comparable = (value: unknown) => JSON.stringify(Array.isArray(value) ? [...value].sort() : value);
const isSame = (a: unknown, b: unknown) => comparable(a) === comparable(b);

/** What the edits would change. */
export function policyDiff(policy: UserPolicy, edits: PolicyEdits): (keyof PolicyDraft)[] {
  const now = draftFrom(policy);
  return EDITABLE_POLICY_KEYS.filter((key) => key in edits && !isSame(now[key], edits[key]));
}

const pick = (edits: PolicyEdits, keys: readonly (keyof PolicyDraft)[]): PolicyEdits =>
  Object.fromEntries(keys.map((key) => [key, edits[key]]));

/** Adds to the edits. What is back at the server's value is no edit any more. */
export function editPolicy(policy: UserPolicy, edits: PolicyEdits, patch: PolicyEdits): PolicyEdits {
  const all = { ...edits, ...patch };
  return pick(all, policyDiff(policy, all));
}

/** Edits, with the rights on which they were made. */
export type Edited = { edits: PolicyEdits; seen: UserPolicy };

/** What is left once `sent` is saved: whoever typed on meanwhile, or set something back, loses nothing. */
export function afterSaving({ edits, seen }: Edited, sent: PolicyEdits): Edited {
  const saved: UserPolicy = { ...seen, ...sent };
  return { edits: editPolicy(saved, draftFrom(seen), edits), seen: saved };
}

/**
 * Titles at the limit itself are allowed up to a second score, which an earlier limit left behind: without the right one
 * some of those that were just allowed stay hidden.
 */
function subRatingOf(rating: number | null, ratings: readonly ParentalRating[]): number | null {
  const scores = ratings.flatMap(({ Value, RatingScore }) =>
    Value === rating ? (RatingScore?.subScore ?? []) : [],
  );
  return rating === null || !scores.length ? null : Math.max(...scores);
}

/** The whole record to send. */
export function buildPolicyUpdate(
  policy: UserPolicy,
  edits: PolicyEdits,
  ratings: readonly ParentalRating[] = [],
): UserPolicy {
  const update: UserPolicy = { ...policy, ...pick(edits, policyDiff(policy, edits)) };
  if (update.EnableAllFolders && 'EnableAllFolders' in edits) update.EnabledFolders = [];
  if (edits.MaxParentalRating !== undefined)
    update.MaxParentalSubRating = subRatingOf(edits.MaxParentalRating, ratings);
  return update;
}

export function describeChanges(keys: readonly (keyof PolicyDraft)[]): string {
  const names = [...new Set(keys.map((key) => CHANGE_NAMES[key]))];
  const last = names.pop() ?? 'nothing';
  return names.length ? `${names.join(', ')} and ${last}` : last;
}

type LibraryAccess = Pick<PolicyDraft, 'EnableAllFolders' | 'EnabledFolders'>;

export const hasLibrary = ({ EnableAllFolders, EnabledFolders }: LibraryAccess, id: string): boolean =>
  EnableAllFolders || EnabledFolders.includes(id);

/** With the last one on, the user has all of them, also those to come. Folders that are no library stay as they are. */
export function toggleLibrary(
  access: LibraryAccess,
  libraryIds: readonly string[],
  id: string,
  on: boolean,
): LibraryAccess {
  const enabled = libraryIds.filter((one) => (one === id ? on : hasLibrary(access, one)));
  return enabled.length > 0 && enabled.length === libraryIds.length
    ? ALL_LIBRARIES
    : onlyThese(enabled, access, libraryIds);
}

const ALL_LIBRARIES: LibraryAccess = { EnableAllFolders: true, EnabledFolders: [] };

const onlyThese = (
  enabled: readonly string[],
  { EnabledFolders }: LibraryAccess,
  libraryIds: readonly string[],
): LibraryAccess => ({
  EnableAllFolders: false,
  EnabledFolders: [...enabled, ...EnabledFolders.filter((id) => !libraryIds.includes(id))],
});

/**
 * The edits for rights that another administrator may have changed since. The libraries stand in one list: those that
 * weren't touched are now as he left them.
 */
export function rebaseEdits(
  { edits, seen }: Edited,
  now: UserPolicy,
  libraryIds: readonly string[],
): PolicyEdits {
  const touched = pick(edits, policyDiff(seen, edits));
  if (seen === now || !('EnableAllFolders' in touched || 'EnabledFolders' in touched)) return touched;
  const [before, theirs] = [draftFrom(seen), draftFrom(now)];
  const wanted = { ...before, ...touched };
  const merged = (has: (access: LibraryAccess) => boolean) =>
    has(has(wanted) === has(before) ? theirs : wanted);
  const enabled = libraryIds.filter((id) => merged((access) => hasLibrary(access, id)));
  const hasAll = merged((access) => access.EnableAllFolders) && enabled.length === libraryIds.length;
  return { ...touched, ...(hasAll ? ALL_LIBRARIES : onlyThese(enabled, theirs, libraryIds)) };
}

type Libraries = readonly VirtualFolderInfo[];
type Folders = readonly BaseItemDto[];

export const idsOf = (libraries: Libraries = []): string[] => libraries.flatMap(({ ItemId }) => ItemId || []);

/** Is it the id of a library that was removed or renamed? The server goes on listing its folder for a while. */
export const isGone = (libraries: Libraries = [], folders: Folders = []) => {
  const others = folders.flatMap(({ Id, Type }) => (Type === 'CollectionFolder' ? [] : (Id ?? [])));
  const known = new Set([...idsOf(libraries), ...others]);
  return (id: string): boolean => libraries.length > 0 && folders.length > 0 && !known.has(id);
};

/**
 * The list of libraries as it is sent, by what the server has now. Whoever had all keeps those that came after `shownIds` were
 * listed: nobody has switched them off. What is gone leaves, unless a renamed library still waits for its scan.
 */
export function settleLibraries(
  edits: PolicyEdits,
  now: UserPolicy,
  shownIds: readonly string[],
  libraries: Libraries,
  folders: Folders | undefined,
): PolicyEdits {
  if (!edits.EnabledFolders || edits.EnableAllFolders) return edits;
  const ids = idsOf(libraries);
  const isOver = ids.length === libraries.length ? isGone(libraries, folders) : () => false;
  const kept = edits.EnabledFolders.filter((id) => !isOver(id));
  const newIds = now.EnableAllFolders ? ids.filter((id) => !shownIds.includes(id)) : [];
  return { ...edits, EnabledFolders: [...kept, ...newIds] };
}

// Choices

const MBPS = [120, 80, 60, 40, 20, 15, 10, 8, 6, 4, 3, 2, 1];
export const BITRATE_LIMITS = [
  { value: 0, label: 'No limit' },
  ...MBPS.map((mbps) => ({ value: mbps * 1_000_000, label: `${mbps} Mbps` })),
  { value: 720_000, label: '720 kbps' },
  { value: 420_000, label: '420 kbps' },
];
export const bitrateLimitLabel = (limit: number): string => formatBitrate(limit) ?? 'No limit';

export const SYNCPLAY_OPTIONS: { value: SyncPlayUserAccessType; label: string }[] = [
  { value: 'CreateAndJoinGroups', label: 'Create and join groups' },
  { value: 'JoinGroups', label: 'Join groups only' },
  { value: 'None', label: 'Not allowed' },
];
export const syncPlayLabel = (access: SyncPlayUserAccessType): string =>
  SYNCPLAY_OPTIONS.find(({ value }) => value === access)?.label ?? 'Not allowed';

const NAMES_SHOWN = 4;

/** One choice for each limit, named by the ratings that it stands for. */
export function parentalRatingOptions(ratings: readonly ParentalRating[]) {
  const names = new Map<number, Set<string>>();
  for (const { Name, Value } of ratings)
    if (Value != null && Name) names.set(Value, (names.get(Value) ?? new Set()).add(Name));
  const limits = [...names].sort(([a], [b]) => a - b);
  return [
    { value: null, label: 'No limit' },
    ...limits.map(([value, own]) => ({ value, label: [...own].slice(0, NAMES_SHOWN).join(', ') })),
  ];
}
