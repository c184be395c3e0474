import type { UserConfiguration, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { md5 } from '../jellyfin/ids';
import type { User } from '../jellyfin/model';

/** What a policy holds when nobody said otherwise; members left out of an update fall back to these. */
export const defaultPolicy = (): UserPolicy => ({
  IsAdministrator: false,
  IsHidden: true,
  EnableCollectionManagement: false,
  EnableSubtitleManagement: false,
  EnableLyricManagement: false,
  IsDisabled: false,
  BlockedTags: [],
  AllowedTags: [],
  EnableUserPreferenceAccess: true,
  AccessSchedules: [],
  BlockUnratedItems: [],
  EnableRemoteControlOfOtherUsers: false,
  EnableSharedDeviceControl: true,
  EnableRemoteAccess: true,
  EnableLiveTvManagement: false,
  EnableLiveTvAccess: true,
  EnableMediaPlayback: true,
  EnableAudioPlaybackTranscoding: true,
  EnableVideoPlaybackTranscoding: true,
  EnablePlaybackRemuxing: true,
  ForceRemoteSourceTranscoding: false,
  EnableContentDeletion: false,
  EnableContentDeletionFromFolders: [],
  EnableContentDownloading: true,
  EnableSyncTranscoding: true,
  EnableMediaConversion: true,
  EnabledDevices: [],
  EnableAllDevices: true,
  EnabledChannels: [],
  EnableAllChannels: true,
  EnabledFolders: [],
  EnableAllFolders: true,
  InvalidLoginAttemptCount: 0,
  LoginAttemptsBeforeLockout: -1,
  MaxActiveSessions: 0,
  EnablePublicSharing: true,
  BlockedMediaFolders: [],
  BlockedChannels: [],
  RemoteClientBitrateLimit: 0,
  AuthenticationProviderId: 'Jellyfin.Server.Implementations.Users.DefaultAuthenticationProvider',
  PasswordResetProviderId: 'Jellyfin.Server.Implementations.Users.DefaultPasswordResetProvider',
  SyncPlayAccess: 'CreateAndJoinGroups',
});

export const defaultConfiguration = (): UserConfiguration => ({
  PlayDefaultAudioTrack: true,
  SubtitleLanguagePreference: '',
  DisplayMissingEpisodes: false,
  GroupedFolders: [],
  SubtitleMode: 'Default',
  DisplayCollectionsView: false,
  EnableLocalPassword: false,
  OrderedViews: [],
  LatestItemsExcludes: [],
  MyMediaExcludes: [],
  HidePlayedInLatest: true,
  RememberAudioSelections: true,
  RememberSubtitleSelections: true,
  EnableNextEpisodeAutoPlay: true,
  CastReceiverId: 'F007D354',
});

/** As the administrator has put his libraries. Everybody else has them as they come: by name. */
const ORDERED = [
  'Films',
  'Series',
  'Music',
  'Audiobooks',
  'Collections',
  'Playlists',
  'Home Videos',
  'Archive',
];

const user = (serverKey: string, name: string, password: string, policy: UserPolicy): User => ({
  id: md5(`${serverKey} user ${name}`),
  name,
  password,
  policy: { ...defaultPolicy(), IsHidden: false, ...policy },
  configuration: defaultConfiguration(),
});

export const buildUsers = (serverKey: string, whole: boolean): User[] => {
  const admin = user(serverKey, 'admin', 'admin', {
    IsAdministrator: true,
    EnableContentDeletion: true,
    EnableCollectionManagement: true,
    EnableRemoteControlOfOtherUsers: true,
  } as UserPolicy);
  admin.configuration.OrderedViews = ORDERED.map((view) => md5(`${serverKey} view ${view}`));
  if (!whole) return [admin];
  const folders = ['Films', 'Series', 'Music', 'Audiobooks', 'Home Videos', 'Collections', 'Playlists'].map(
    (name) => md5(`${serverKey} view ${name}`),
  );
  return [
    admin,
    user(serverKey, 'family', 'family', { EnableAllFolders: false, EnabledFolders: folders } as UserPolicy),
    user(serverKey, 'guest', '', {
      EnableAllFolders: false,
      EnabledFolders: folders.slice(0, 3),
      EnableContentDownloading: false,
      EnableVideoPlaybackTranscoding: false,
      EnableAudioPlaybackTranscoding: false,
    } as UserPolicy),
  ];
};
