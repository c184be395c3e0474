import type {
  CodecProfile,
  DeviceProfile,
  DirectPlayProfile,
  ProfileCondition,
} from '@jellyfin/sdk/lib/generated-client/models';
import { androidDecoders, type DecoderReport } from './nativeBridge';

/** What the player plays. Ranges are the server's video range types joined with "|". */
export type DeviceCapabilities = {
  videoCodecs: string[];
  audioCodecs: string[];
  containers: string[];
  hls: boolean;
  hlsVideoCodecs: string[];
  hlsAudioCodecs: string[];
  maxAudioChannels: number;
  h264Level: number;
  hevcLevel: number;
  hevcTenBit: boolean;
  hevcRanges: string;
  av1Ranges: string;
  maxSize?: Partial<Record<string, { width: number; height: number }>>;
};

const WITHOUT_REPORT = ['hevc', 'flac', 'opus'];
const AUDIO_CONTAINERS: Partial<Record<string, string>> = {
  aac: 'aac,m4a,m4b',
  mp3: 'mp3',
  flac: 'flac',
  alac: 'm4a,m4b',
  opus: 'ogg,opus,webm',
};

/** `receiver`: the sound that is sent on undecoded. */
export function exoCapabilities(report?: DecoderReport | null, receiver: string[] = []): DeviceCapabilities {
  const codecs = report?.codecs ?? {};
  const hdr = report?.hdr ?? [];
  const inHardware = (codec: string) => (report ? !!codecs[codec]?.hardware : WITHOUT_REPORT.includes(codec));
  const decodes = (codec: string) => inHardware(codec) || !!codecs[codec]?.software;

  const videoCodecs = ['h264', ...['hevc', 'vp9', 'av1'].filter(inHardware)];
  const plays = (codec: string) => decodes(codec) || receiver.includes(codec);
  const audioCodecs = ['aac', 'mp3', ...['flac', 'opus', 'alac', 'ac3', 'eac3', 'dts'].filter(plays)];

  const ranges = (tenBit: boolean, dolbyVision: boolean) => {
    const bright = tenBit
      ? [
          ...(hdr.includes('hdr10') ? ['HDR10', 'DOVIWithHDR10'] : []),
          ...(hdr.includes('hdr10Plus') ? ['HDR10Plus', 'DOVIWithHDR10Plus'] : []),
          ...(hdr.includes('hlg') ? ['HLG', 'DOVIWithHLG'] : []),
        ]
      : [];
    // The server converts every kind of HDR only for a device that names nothing but SDR.
    if (tenBit && !bright.length && !dolbyVision) return 'SDR';
    return ['SDR', ...bright, 'DOVIWithSDR', ...(dolbyVision ? ['DOVI'] : [])].join('|');
  };
  const hevcTenBit = !!codecs.hevc?.tenBit;
  const sizes = videoCodecs.flatMap((codec) => {
    const { maxWidth: width = 0, maxHeight: height = 0 } = codecs[codec] ?? {};
    return width > 0 && height > 0 ? [[codec, { width, height }] as const] : [];
  });
  return {
    videoCodecs,
    audioCodecs,
    containers: ['mp4', 'm4v', 'mov', 'mkv', 'webm'],
    hls: true,
    hlsVideoCodecs: videoCodecs.includes('hevc') ? ['hevc', 'h264'] : ['h264'],
    hlsAudioCodecs: ['aac', 'mp3', 'ac3', 'eac3'].filter((codec) => audioCodecs.includes(codec)),
    maxAudioChannels: 6,
    h264Level: codecs.h264?.maxLevel || 51,
    hevcLevel: codecs.hevc?.maxLevel || 153,
    hevcTenBit,
    hevcRanges: ranges(hevcTenBit, decodes('dolbyVision') && hdr.includes('dolbyVision')),
    av1Ranges: ranges(!!codecs.av1?.tenBit, false),
    ...(sizes.length && { maxSize: Object.fromEntries(sizes) }),
  };
}

let report: DecoderReport | null = null;
export function mediaCapabilities(receiver?: string[]): DeviceCapabilities {
  report ??= androidDecoders();
  return exoCapabilities(report, receiver);
}

const condition = (
  Condition: ProfileCondition['Condition'],
  Property: ProfileCondition['Property'],
  Value: string | number,
): ProfileCondition => ({ Condition, Property, Value: String(Value), IsRequired: false });

const without = (codecs: string[], ...left: string[]) => codecs.filter((codec) => !left.includes(codec));

/** The device as the server wants it described, from which it decides how each title is sent. */
export function buildDeviceProfile(
  device: DeviceCapabilities,
  { maxBitrate, noDolbyHlsAudio = false }: { maxBitrate: number; noDolbyHlsAudio?: boolean },
): DeviceProfile {
  const { videoCodecs, audioCodecs, hlsVideoCodecs } = device;
  const hlsAudio = noDolbyHlsAudio
    ? without(device.hlsAudioCodecs, 'ac3', 'eac3').join(',') || 'aac'
    : device.hlsAudioCodecs.join(',');
  return {
    Name: 'Quorvane (ExoPlayer)',
    MaxStreamingBitrate: maxBitrate,
    MaxStaticBitrate: maxBitrate,
    MusicStreamingTranscodingBitrate: 320_000,
    DirectPlayProfiles: directPlayProfiles(videoCodecs, audioCodecs),
    TranscodingProfiles: [
      {
        Container: 'ts',
        Type: 'Video',
        Protocol: 'hls',
        Context: 'Streaming',
        VideoCodec: hlsVideoCodecs.join(','),
        AudioCodec: hlsAudio,
        MaxAudioChannels: String(device.maxAudioChannels),
        MinSegments: 2,
        BreakOnNonKeyFrames: true,
      },
      {
        Container: 'mp3',
        Type: 'Audio',
        Protocol: 'http',
        Context: 'Streaming',
        AudioCodec: 'mp3',
        MaxAudioChannels: '2',
      },
    ],
    ContainerProfiles: [],
    CodecProfiles: codecProfiles(device),
    SubtitleProfiles: [
      { Format: 'vtt', Method: 'External' },
      ...['pgssub', 'pgs', 'dvdsub', 'dvbsub', 'vobsub'].map((Format) => ({
        Format,
        Method: 'Encode' as const,
      })),
    ],
  };
}

function directPlayProfiles(video: string[], audio: string[]): DirectPlayProfile[] {
  const webm = video.filter((codec) => codec === 'vp9' || codec === 'av1');
  return [
    {
      Container: 'mp4,m4v,mov',
      Type: 'Video',
      VideoCodec: without(video, 'vp9').join(','),
      AudioCodec: without(audio, 'opus').join(','),
    },
    { Container: 'mkv', Type: 'Video', VideoCodec: video.join(','), AudioCodec: audio.join(',') },
    ...(webm.length
      ? [{ Container: 'webm', Type: 'Video' as const, VideoCodec: webm.join(','), AudioCodec: 'opus' }]
      : []),
    ...audio.flatMap((codec) =>
      AUDIO_CONTAINERS[codec]
        ? [{ Container: AUDIO_CONTAINERS[codec], Type: 'Audio' as const, AudioCodec: codec }]
        : [],
    ),
  ];
}

function codecProfiles(device: DeviceCapabilities): CodecProfile[] {
  const { videoCodecs, hlsVideoCodecs, maxSize } = device;
  const sizeOf = (codec: string) => {
    const size = maxSize?.[codec];
    return size
      ? [condition('LessThanEqual', 'Width', size.width), condition('LessThanEqual', 'Height', size.height)]
      : [];
  };
  const eightBit = condition('LessThanEqual', 'VideoBitDepth', 8);
  const progressive = condition('NotEquals', 'IsInterlaced', 'true');
  const profiles: CodecProfile[] = [
    {
      Type: 'Video',
      Codec: 'h264',
      Conditions: [
        condition('EqualsAny', 'VideoProfile', 'high|main|baseline|constrained baseline'),
        condition('EqualsAny', 'VideoRangeType', 'SDR'),
        condition('LessThanEqual', 'VideoLevel', device.h264Level),
        eightBit,
        progressive,
        ...sizeOf('h264'),
      ],
    },
    {
      Type: 'VideoAudio',
      Conditions: [condition('LessThanEqual', 'AudioChannels', device.maxAudioChannels)],
    },
  ];
  if (videoCodecs.includes('hevc') || hlsVideoCodecs.includes('hevc'))
    profiles.push({
      Type: 'Video',
      Codec: 'hevc',
      Conditions: [
        condition('EqualsAny', 'VideoProfile', 'main|main 10'),
        condition('EqualsAny', 'VideoRangeType', device.hevcRanges),
        condition('LessThanEqual', 'VideoLevel', device.hevcLevel),
        ...(device.hevcTenBit ? [] : [eightBit]),
        progressive,
        ...sizeOf('hevc'),
      ],
    });
  if (videoCodecs.includes('av1'))
    profiles.push({
      Type: 'Video',
      Codec: 'av1',
      Conditions: [
        condition('EqualsAny', 'VideoProfile', 'main'),
        condition('EqualsAny', 'VideoRangeType', device.av1Ranges),
        condition('LessThanEqual', 'VideoBitDepth', 10),
        ...sizeOf('av1'),
      ],
    });
  if (videoCodecs.includes('vp9') && maxSize?.vp9)
    profiles.push({ Type: 'Video', Codec: 'vp9', Conditions: sizeOf('vp9') });
  return profiles;
}
