import type { TaskTriggerInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { TICKS } from '../model';

export type Job = {
  key: string;
  id: string;
  name: string;
  description: string;
  category: 'Application' | 'Internet Channels' | 'Library' | 'Live TV' | 'Maintenance';
  triggers: TaskTriggerInfo[];
  /** How long it takes here. Short ones report no progress. */
  seconds: number;
  hidden?: boolean;
  /** What keeps it from doing its work. */
  fault?: string;
  /** Only these are left out of lists that ask for hidden tasks, or for all others. */
  configurable?: boolean;
};

const HOUR = 3600 * TICKS;
const every = (hours: number): TaskTriggerInfo => ({ Type: 'IntervalTrigger', IntervalTicks: hours * HOUR });
const daily = (hour: number, hours?: number): TaskTriggerInfo => ({
  Type: 'DailyTrigger',
  TimeOfDayTicks: hour * HOUR,
  ...(hours ? { MaxRuntimeTicks: hours * HOUR } : {}),
});
const atStart: TaskTriggerInfo = { Type: 'StartupTrigger' };

const job = (
  key: string,
  id: string,
  category: Job['category'],
  name: string,
  description: string,
  triggers: TaskTriggerInfo[],
  more: Partial<Job> = {},
): Job => ({ key, id, category, name, description, triggers, seconds: 0, ...more });

export const SCAN = 'RefreshLibrary';

/** All tasks of a server, by name; their ids are the same everywhere. */
export const JOBS: readonly Job[] = [
  job(
    'AudioNormalization',
    'ec2f221fd8e7706b3d3afd2c4591b4d7',
    'Library',
    'Audio Normalization',
    'Scans files for audio normalization data.',
    [every(24)],
    { seconds: 6 },
  ),
  job(
    'CleanActivityLog',
    'b461ef918ab28520928183e794350e3c',
    'Maintenance',
    'Clean Activity Log',
    'Deletes activity log entries older than the configured age.',
    [],
    { configurable: true },
  ),
  job(
    'DeleteCacheFiles',
    '241d4fcb19a1d557ee62428e411da609',
    'Maintenance',
    'Clean Cache Directory',
    'Deletes cache files no longer needed by the system.',
    [every(24)],
    { configurable: true },
  ),
  job(
    'CleanLogFiles',
    '1c8ede62c521bea0bf851344f5b8ca40',
    'Maintenance',
    'Clean Log Directory',
    'Deletes log files that are more than 3 days old.',
    [every(24)],
    { configurable: true },
  ),
  job(
    'DeleteTranscodeFiles',
    '7d8088c10902f1bf4072ded42437bcfb',
    'Maintenance',
    'Clean Transcode Directory',
    'Deletes transcode files more than one day old.',
    [atStart, every(24)],
    { configurable: true },
  ),
  job(
    'CleanCollectionsAndPlaylists',
    '3a025083141d3c17dd96d5f9b951287b',
    'Maintenance',
    'Clean up collections and playlists',
    'Removes items from collections and playlists that no longer exist.',
    [atStart],
  ),
  job(
    'DownloadLyrics',
    '26649fe0aad57557245351f220da916c',
    'Library',
    'Download missing lyrics',
    'Downloads lyrics for songs',
    [every(24)],
    { seconds: 3 },
  ),
  job(
    'DownloadSubtitles',
    '2c66a88bca43e565d7f8099f825478f1',
    'Library',
    'Download missing subtitles',
    'Searches the internet for missing subtitles based on metadata configuration.',
    [every(24)],
    { seconds: 4 },
  ),
  job(
    'RefreshChapterImages',
    '4e6637c832ed644d1af3370a2506e80a',
    'Library',
    'Extract Chapter Images',
    'Creates thumbnails for videos that have chapters.',
    [daily(2, 4)],
    { seconds: 8 },
  ),
  job(
    'RefreshTrickplayImages',
    '64f5f44cd30dc273cb9890205473bbcc',
    'Library',
    'Generate Trickplay Images',
    'Creates trickplay previews for videos in enabled libraries.',
    [daily(3)],
    { seconds: 20, fault: "Could not find a part of the path '/mnt/attic/series'." },
  ),
  job(
    'KeyframeExtraction',
    'f302d80f31bcacf76f979d277d448581',
    'Library',
    'Keyframe Extractor',
    'Extracts keyframes from video files to create more precise HLS playlists. This task may run for a long time.',
    [],
    { seconds: 30 },
  ),
  job(
    'TaskExtractMediaSegments',
    'f861734dd71b37f9482b52a820e39013',
    'Library',
    'Media Segment Scan',
    'Extracts or obtains media segments from MediaSegment enabled plugins.',
    [every(12)],
    { seconds: 5 },
  ),
  job(
    'MoveTrickplayImages',
    'ebb6e58c4e9a8f5d1f77ab6ddefb3143',
    'Maintenance',
    'Migrate Trickplay Image Location',
    'Moves existing trickplay files according to the library settings.',
    [],
  ),
  job(
    'OptimizeDatabaseTask',
    '31de9ce83b9223d338c77b1a635e144b',
    'Maintenance',
    'Optimize database',
    'Compacts database and truncates free space. Running this task after scanning the library or doing other changes that imply database modifications might improve performance.',
    [every(6)],
    { configurable: true },
  ),
  job(
    'RefreshGuide',
    'bea9b218c97bbf98c5dc1303bdb9a0ca',
    'Live TV',
    'Refresh Guide',
    'Downloads channel information from live tv services.',
    [every(24)],
    { configurable: true, seconds: 2 },
  ),
  job(
    'RefreshPeople',
    '866456ed0d44e15468124ce33d85961e',
    'Library',
    'Refresh People',
    'Updates metadata for actors and directors in your media library.',
    [every(24 * 7)],
    { configurable: true, seconds: 6 },
  ),
  job(
    SCAN,
    '7738148ffcd07979c7ceb148e06b3aed',
    'Library',
    'Scan Media Library',
    'Scans your media library for new files and refreshes metadata.',
    [every(12)],
    { seconds: 5 },
  ),
  job(
    'RefreshInternetChannels',
    '0c9ee3a88fc15547c6852205480da1fd',
    'Internet Channels',
    'TasksRefreshChannels',
    'TasksRefreshChannelsDescription',
    [every(24)],
    { configurable: true, hidden: true },
  ),
  job(
    'PluginUpdates',
    'f9b057c054e9e6daee4a88ffd146a403',
    'Application',
    'Update Plugins',
    'Downloads and installs updates for plugins that are configured to update automatically.',
    [atStart, every(24)],
    { configurable: true },
  ),
  job(
    'CleanupUserDataTask',
    '8240e309407dbbf43c99d30a6cbd239e',
    'Maintenance',
    'User data cleanup task',
    'Cleans all user data (Watch state, favorite status etc) from media that is no longer present for at least 90 days.',
    [],
  ),
];
