import type { AudioTrack, MediaFile, SubtitleTrack, VideoTrack } from '../jellyfin/model';
import type { FilmSeed } from './films';

const h264: VideoTrack = {
  codec: 'h264',
  width: 1920,
  height: 1080,
  bitrate: 6_400_000,
  fps: 24,
  profile: 'High',
  level: 41,
  depth: 8,
  range: 'SDR',
};
const hevc: VideoTrack = {
  codec: 'hevc',
  width: 3840,
  height: 2160,
  bitrate: 28_000_000,
  fps: 23.976,
  profile: 'Main 10',
  level: 153,
  depth: 10,
  range: 'HDR10',
};

const stereo = (language: string, isDefault = false): AudioTrack => ({
  codec: 'aac',
  language,
  channels: 2,
  bitrate: 192_000,
  isDefault,
});
const surround = (codec: 'ac3' | 'eac3', language: string, isDefault = false): AudioTrack => ({
  codec,
  language,
  channels: 6,
  bitrate: 640_000,
  isDefault,
});
const text = (language: string, more: Partial<SubtitleTrack> = {}): SubtitleTrack => ({
  codec: 'subrip',
  language,
  ...more,
});

type Tracks = Omit<MediaFile, 'id' | 'name' | 'runTicks'>;
const usual: Tracks = {
  container: 'mov,mp4,m4a,3gp,3g2,mj2',
  video: h264,
  audio: [stereo('eng', true)],
  subtitles: [text('eng'), text('deu')],
};

const ODD: Partial<Record<NonNullable<FilmSeed['oddity']>, Tracks>> = {
  'hevc-hdr': {
    container: 'mkv',
    video: hevc,
    audio: [surround('eac3', 'eng', true)],
    subtitles: [text('eng'), text('fra')],
  },
  'dolby-vision': {
    container: 'mkv',
    video: { ...hevc, range: 'DOVIWithHDR10' },
    audio: [surround('eac3', 'eng', true), stereo('eng')],
    subtitles: [text('eng', { isHearingImpaired: true })],
  },
  // Many tools flag no track as the default.
  'dolby-sound': {
    container: 'mkv',
    video: h264,
    audio: [surround('ac3', 'eng')],
    subtitles: [text('eng')],
  },
  'dolby-and-stereo': {
    container: 'mkv',
    video: h264,
    audio: [surround('eac3', 'eng', true), { ...stereo('eng'), title: 'Stereo' }],
    subtitles: [text('eng', { isForced: true, title: 'Signs' }), text('eng')],
  },
  'image-subtitles': {
    container: 'mkv',
    video: h264,
    audio: [stereo('eng', true)],
    subtitles: [
      { codec: 'PGSSUB', language: 'eng', isDefault: true },
      { codec: 'PGSSUB', language: 'deu' },
      text('fra'),
    ],
  },
  'styled-subtitles': {
    container: 'mkv',
    video: h264,
    audio: [stereo('jpn', true), stereo('eng')],
    subtitles: [
      { codec: 'ass', language: 'eng', isDefault: true, title: 'Full' },
      { codec: 'ass', language: 'deu' },
    ],
  },
  'two-languages': {
    ...usual,
    audio: [stereo('eng', true), stereo('deu')],
    subtitles: [text('eng', { isExternal: true }), text('deu'), text('spa')],
  },
  interlaced: { ...usual, container: 'mkv', video: { ...h264, fps: 25, interlaced: true } },
  'old-codec': {
    container: 'mpegts',
    video: {
      ...h264,
      codec: 'mpeg2video',
      profile: 'Main',
      level: 8,
      width: 720,
      height: 576,
      fps: 25,
      interlaced: true,
    },
    audio: [{ codec: 'mp3', language: 'eng', channels: 2, bitrate: 192_000, isDefault: true }],
    subtitles: [{ codec: 'DVDSUB', language: 'eng' }],
  },
};

/** The files of a film or episode; the second one, when there is one, is the sharper version. */
export const videoFiles = (
  id: string,
  name: string,
  runTicks: number,
  oddity?: FilmSeed['oddity'],
): MediaFile[] => {
  const tracks = (oddity && ODD[oddity]) ?? usual;
  const first: MediaFile = { id, name, runTicks, ...tracks };
  if (oddity !== 'two-versions') return [first];
  const sharp: MediaFile = {
    ...first,
    id: `${id.slice(8)}${id.slice(0, 8)}`,
    name: `${name} - 2160p`,
    container: 'mkv',
    video: hevc,
    audio: [surround('eac3', 'eng', true)],
    subtitles: [...first.subtitles, { codec: 'PGSSUB', language: 'eng' }],
  };
  return [{ ...first, name: `${name} - 1080p` }, sharp];
};
