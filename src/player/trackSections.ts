import type { EmbeddedTracks, NowPlaying, PlayerState } from '@/playback/store';
import type { StreamPlan } from '@/playback/streamPlan';
import { joined } from '@/ui/format';
import { NO_EMBEDDED_TRACKS } from '@/video/embeddedTracks';
import { videoSession } from '@/video/session';
import { embeddedTrackLabels } from '@/video/trackLabels';
import type { PlayerSheetSection } from './playerSheet';

// The audio tracks and subtitles that the player offers.

const off = (key: string, selected: boolean, onPress: () => void) => ({
  key,
  label: 'Off',
  selected,
  onPress,
});

/** Those that the player found inside a stream of which no server tells. Null: it can't tell them apart. */
function embeddedSections(tracks: EmbeddedTracks | null): PlayerSheetSection[] {
  const session = videoSession();
  const { audio, subtitles, audioId, subtitleId } = tracks ?? NO_EMBEDDED_TRACKS;
  const audioLabels = embeddedTrackLabels(audio, 'audio');
  const subtitleLabels = embeddedTrackLabels(subtitles, 'subtitle');
  return [
    {
      title: 'Audio',
      empty: tracks
        ? 'No audio tracks listed for this stream'
        : 'This player cannot switch the tracks of this stream',
      rows: audio.map(({ id, isDefault }, place) => ({
        key: `a${id}`,
        label: audioLabels[place] ?? '',
        detail: isDefault ? 'Default' : null,
        selected: id === audioId,
        onPress: () => session.selectEmbeddedAudio(id),
      })),
    },
    {
      title: 'Subtitles',
      empty: tracks ? 'No subtitles in this stream' : 'This player cannot show the subtitles of this stream',
      rows: subtitles.length
        ? [
            off('off', subtitleId === null, () => session.selectEmbeddedSubtitle(null)),
            ...subtitles.map(({ id, isDefault }, place) => ({
              key: `s${id}`,
              label: subtitleLabels[place] ?? '',
              detail: isDefault ? 'Default' : null,
              selected: id === subtitleId,
              onPress: () => session.selectEmbeddedSubtitle(id),
            })),
          ]
        : [],
    },
  ];
}

function fileSection({ subtitles, subtitleIndex }: StreamPlan): PlayerSheetSection {
  const select = (index: number | null) => () => void videoSession().selectSubtitle(index);
  return {
    title: 'Subtitle files',
    rows: [
      off('xoff', subtitleIndex === null, select(null)),
      ...subtitles.map(({ index, label }) => ({
        key: `x${index}`,
        label,
        selected: index === subtitleIndex,
        onPress: select(index),
      })),
    ],
  };
}

function planSections({ audio, subtitles, audioIndex, subtitleIndex }: StreamPlan): PlayerSheetSection[] {
  const session = videoSession();
  return [
    {
      title: 'Audio',
      empty: 'No audio tracks',
      rows: audio.map(({ index, label, isDefault }) => ({
        key: `a${index}`,
        label,
        detail: isDefault && !/default/i.test(label) ? 'Default' : null,
        selected: index === audioIndex,
        onPress: () => void session.selectAudio(index),
      })),
    },
    {
      title: 'Subtitles',
      rows: [
        off('off', subtitleIndex === null, () => void session.selectSubtitle(null)),
        ...subtitles.map(({ index, label, isForced, isText }) => ({
          key: `s${index}`,
          label,
          detail: joined(isForced && 'Forced', !isText && 'Burned in by the server'),
          selected: index === subtitleIndex,
          onPress: () => void session.selectSubtitle(index),
        })),
      ],
    },
  ];
}

export function trackSections(
  { live, external, plan }: NowPlaying,
  embedded: PlayerState['embedded'],
): PlayerSheetSection[] {
  if (!live && !external) return planSections(plan);
  const sections = embeddedSections(embedded);
  return plan.subtitles.length ? [...sections, fileSection(plan)] : sections;
}
