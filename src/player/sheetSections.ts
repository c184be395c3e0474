import { transcodeReasonText, videoDetail, videoSummary } from '@/playback/labels';
import type { NowPlaying, PlayerState } from '@/playback/store';
import type { StreamPlan } from '@/playback/streamPlan';
import { MAX_BITRATE, type PlaybackSettings, QUALITY_OPTIONS, qualityLabel } from '@/settings/playback';
import { joined } from '@/ui/format';
import { videoSession } from '@/video/session';
import type { PlayerSheetInfoRow, PlayerSheetSection } from './playerSheet';
import { type Fit, setFit } from './screenState';
import { playingPicture } from './title';

// What the option sheets of the video player offer.

const VIDEO_SPEEDS = [0.5, 0.75, 1, 1.25, 1.5, 1.75, 2];

const FIT_CHOICES: { fit: Fit; label: string; detail: string }[] = [
  { fit: 'contain', label: 'Fit', detail: 'Shows the whole picture' },
  { fit: 'cover', label: 'Fill', detail: 'Crops the picture to fill the screen' },
  { fit: 'fill', label: 'Stretch', detail: 'Stretches the picture to the screen' },
];

const METHODS: Partial<Record<StreamPlan['playMethod'], string>> = {
  Transcode: 'Transcoding',
  DirectStream: 'Direct stream',
};
const methodText = ({ playMethod }: StreamPlan) => METHODS[playMethod] ?? 'Direct play';

/** What plays, what the server has, and why the two differ. */
export function streamInfo({ now, video }: Pick<PlayerState, 'now' | 'video'>): PlayerSheetInfoRow[] {
  if (!now) return [];
  const { plan } = now;
  const picture = playingPicture(now, video);
  const audio = plan.audio.find(({ index }) => index === plan.audioIndex);
  const reason = plan.playMethod !== 'DirectPlay' && transcodeReasonText(plan.target?.reasons ?? []);
  return [
    picture && {
      key: 'playing',
      label: `Playing: ${videoSummary(picture)}`,
      detail: joined(videoDetail(picture), methodText(plan)),
    },
    plan.original &&
      !plan.isLocal && {
        key: 'original',
        label: `Original: ${videoSummary(plan.original)}`,
        detail: joined(videoDetail(plan.original), audio?.label),
      },
    reason && { key: 'why', label: 'Converted because of', detail: reason },
  ].filter((row) => !!row);
}

type NetworkLimits = Pick<PlaybackSettings, 'wifiBitrate' | 'cellularBitrate'>;

const only = (where: string, label: string): PlayerSheetSection => ({
  title: `Quality · ${where}`,
  rows: [{ key: 'local', label, selected: true, onPress() {} }],
});

function externalQuality(external: NonNullable<NowPlaying['external']>): PlayerSheetSection {
  const { qualities = [], qualityId, mainQuality = null, live, source } = external;
  if (!qualities.length)
    return only(
      source.label || 'IPTV',
      live ? "Plays the provider's live stream" : "Plays the provider's file as it is",
    );
  const current = qualityId ?? mainQuality;
  const choice = (key: string, label: string, id: string | null) => ({
    key,
    label,
    selected: id === current,
    onPress: () => void videoSession().setExternalQuality(id),
  });
  return {
    title: `Quality · ${source.label || 'Source'}`,
    rows: [
      ...(mainQuality === null ? [choice('qauto', 'Auto', null)] : []),
      ...qualities.map(({ id, label }) => choice(`q${id}`, label, id)),
    ],
  };
}

function qualitySection(
  { plan, external, bitrateChoice }: NowPlaying,
  { wifiBitrate, cellularBitrate }: NetworkLimits,
): PlayerSheetSection {
  if (external) return externalQuality(external);
  if (plan.fromPeer) return only('Nearby', "Streams the host's file");
  if (plan.isLocal) return only('Downloaded', 'Plays the file on this device');
  const choice = (key: string, label: string, bitrate: number | null, detail?: string) => ({
    key,
    label,
    detail,
    selected: bitrateChoice === bitrate,
    onPress: () => void videoSession().setQuality(bitrate),
  });
  const usual = `From settings: ${qualityLabel(wifiBitrate)} on Wi-Fi, ${qualityLabel(cellularBitrate)} on cellular`;
  return {
    title: `Quality · ${methodText(plan)}`,
    rows: [
      choice('auto', 'Auto', null, usual),
      ...QUALITY_OPTIONS.map(({ value, label }) => choice(`q${value}`, label, value || MAX_BITRATE)),
    ],
  };
}

export const playbackSections = (
  { now, rate }: Pick<PlayerState, 'now' | 'rate'>,
  limits: NetworkLimits,
): PlayerSheetSection[] =>
  now
    ? [
        qualitySection(now, limits),
        {
          title: 'Playback Speed',
          rows: VIDEO_SPEEDS.map((speed) => ({
            key: `r${speed}`,
            label: speed === 1 ? 'Normal' : `${speed}×`,
            selected: Math.abs(rate - speed) <= 0.01,
            onPress: () => videoSession().setRate(speed),
          })),
        },
      ]
    : [];

export const pictureSections = (current: Fit): PlayerSheetSection[] => [
  {
    title: 'Picture',
    rows: FIT_CHOICES.map(({ fit, label, detail }) => ({
      key: fit,
      label,
      detail,
      selected: fit === current,
      onPress: () => setFit(fit),
    })),
  },
];
