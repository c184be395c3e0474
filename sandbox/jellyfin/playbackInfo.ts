import type {
  DeviceProfile,
  MediaSourceInfo,
  MediaStream,
  PlaybackInfoDto,
  PlaybackInfoResponse,
} from '@jellyfin/sdk/lib/generated-client/models';
import { userOf } from './authorization';
import { type Decision, decide, deliveryOf, mayPrepare } from './decide';
import { dashed, randomId, readId } from './ids';
import { findItem } from './items';
import { mediaSourceDto, versionsOf } from './mediaSource';
import type { Item, User } from './model';
import { answer, type Call, pathId, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';
import { chooseAudio, chooseSubtitle } from './usualTracks';

/** What a device may do with an item's files, and where it finds them. */
export const playbackInfoRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  routes.get('/Items/:id/PlaybackInfo', (c) => {
    const user = userOf(state, c, queryOf(c).id('userId'));
    const item = playable(state, user, pathId(c));
    return answer(c, {
      MediaSources: versionsOf(item).map((file) => mediaSourceDto(state, item, file)),
      PlaySessionId: randomId(),
    });
  });

  routes.post('/Items/:id/PlaybackInfo', async (c) => {
    const sent = await readAsk(c);
    const user = userOf(state, c, readId(sent.UserId) ?? undefined);
    const item = playable(state, user, pathId(c));
    const profile = sent.DeviceProfile ?? sessions.profileOf(c.get('caller').client.deviceId);
    const files = versionsOf(item).filter((file) => !sent.MediaSourceId || file.id === sent.MediaSourceId);
    if (!files.length) return answer(c, { MediaSources: [], ErrorCode: 'NoCompatibleStream' });
    const playSessionId = randomId();
    const sources = files.map((file) => {
      const source = mediaSourceDto(state, item, file);
      return profile ? settle(state, c, user, item, source, profile, sent, playSessionId) : source;
    });
    // What plays as it is comes first.
    sources.sort((a, b) => Number(b.SupportsDirectPlay) - Number(a.SupportsDirectPlay));
    return answer(c, { MediaSources: sources, PlaySessionId: playSessionId } satisfies PlaybackInfoResponse);
  });
};

const playable = (state: ServerState, user: User, id: string): Item => {
  const item = findItem(state, user, id);
  // Only what can be played has sources; asking for a folder's is an error of the server.
  return item.folder || !item.files ? refuse(500) : item;
};

/** Members of the body, each of which a query value overrules. */
const readAsk = async (c: Call): Promise<PlaybackInfoDto> => {
  const query = queryOf(c);
  const body: PlaybackInfoDto = /json/i.test(c.req.header('Content-Type') ?? '')
    ? await c.req.json().catch(() => refuse(400))
    : {};
  return {
    ...body,
    UserId: query.text('userId') ?? body.UserId,
    MediaSourceId: query.text('mediaSourceId') ?? body.MediaSourceId,
    MaxStreamingBitrate: query.number('maxStreamingBitrate') ?? body.MaxStreamingBitrate,
    AudioStreamIndex: query.number('audioStreamIndex') ?? body.AudioStreamIndex,
    SubtitleStreamIndex: query.number('subtitleStreamIndex') ?? body.SubtitleStreamIndex,
    StartTimeTicks: query.number('startTimeTicks') ?? body.StartTimeTicks,
    EnableDirectPlay: query.flag('enableDirectPlay') ?? body.EnableDirectPlay ?? true,
    EnableDirectStream: query.flag('enableDirectStream') ?? body.EnableDirectStream ?? true,
  };
};

const settle = (
  state: ServerState,
  c: Call,
  user: User,
  item: Item,
  source: MediaSourceInfo,
  profile: DeviceProfile,
  sent: PlaybackInfoDto,
  playSessionId: string,
): MediaSourceInfo => {
  // Track choices count only together with the source they belong to.
  const named = sent.MediaSourceId === source.Id;
  const { audio, isChecked } = chooseAudio(
    state,
    user,
    item,
    source,
    named ? sent.AudioStreamIndex : undefined,
  );
  const subtitle = chooseSubtitle(
    state,
    user,
    item,
    source,
    audio,
    named ? sent.SubtitleStreamIndex : undefined,
  );
  const limit = sent.MaxStreamingBitrate ?? profile.MaxStreamingBitrate ?? 8_000_000;
  const video = source.MediaStreams?.some((stream) => stream.Type === 'Video') ?? false;
  const { policy } = user;
  const rights = {
    convertVideo: policy.EnableVideoPlaybackTranscoding !== false,
    convertAudio: policy.EnableAudioPlaybackTranscoding !== false,
    repackage: policy.EnablePlaybackRemuxing !== false,
  };
  const decision = decide(source, {
    profile,
    maxBitrate: limit,
    directPlay: sent.EnableDirectPlay !== false,
    directStream: sent.EnableDirectStream !== false,
    audio: isChecked ? audio : undefined,
    subtitle: source.MediaStreams?.find((stream) => stream.Index === subtitle),
    rights,
  });
  const { token } = c.get('caller');
  const direct = decision.kind === 'direct' || (!video && decision.kind === 'nothing');
  return {
    ...source,
    Container: decision.kind === 'direct' ? decision.container : source.Container,
    SupportsDirectPlay: direct,
    SupportsDirectStream: direct,
    SupportsTranscoding: mayPrepare(video ? 'Video' : 'Audio', rights),
    DefaultAudioStreamIndex: video ? audio?.Index : undefined,
    DefaultSubtitleStreamIndex: subtitle,
    MediaStreams: source.MediaStreams?.map((stream) => delivered(stream, source, profile, token.token, item)),
    ...(decision.kind === 'transcode'
      ? {
          TranscodingUrl: transcodingUrl(item, source, decision, {
            deviceId: token.deviceId,
            token: token.token,
            playSessionId,
            limit,
            audio,
            subtitle: decision.burnSubtitle ? subtitle : undefined,
            start: sent.StartTimeTicks ?? 0,
            copyVideo: sent.AllowVideoStreamCopy !== false,
            copyAudio: sent.AllowAudioStreamCopy !== false,
          }),
          TranscodingSubProtocol: decision.profile.Protocol === 'hls' ? ('hls' as const) : ('http' as const),
          TranscodingContainer: decision.profile.Container,
        }
      : {}),
  };
};

const delivered = (
  stream: MediaStream,
  source: MediaSourceInfo,
  profile: DeviceProfile,
  token: string,
  item: Item,
): MediaStream => {
  if (stream.Type !== 'Subtitle') return stream;
  const method = deliveryOf(stream, profile);
  if (method !== 'External') return { ...stream, DeliveryMethod: method };
  return {
    ...stream,
    DeliveryMethod: method,
    DeliveryUrl: `/Videos/${dashed(item.id)}/${source.Id}/Subtitles/${stream.Index}/0/Stream.vtt?ApiKey=${token}`,
    IsExternalUrl: false,
  };
};

type Details = {
  deviceId: string;
  token: string;
  playSessionId: string;
  limit: number;
  audio?: MediaStream;
  subtitle?: number;
  start: number;
  copyVideo: boolean;
  copyAudio: boolean;
};

/** Values stand in it as they are, and the query begins in the server's own odd way. */
const transcodingUrl = (
  item: Item,
  source: MediaSourceInfo,
  { profile, reasons, burnSubtitle }: Extract<Decision, { kind: 'transcode' }>,
  details: Details,
): string => {
  const hls = profile.Protocol === 'hls';
  const video = profile.Type === 'Video';
  const sound = video
    ? Math.min(640_000, Math.max(64_000, details.audio?.BitRate ?? 192_000))
    : Math.min(details.limit, 256_000);
  const parts: [string, string | number | undefined | null][] = [
    ['DeviceId', details.deviceId],
    ['MediaSourceId', source.Id],
    ['VideoCodec', video ? profile.VideoCodec : undefined],
    ['AudioCodec', profile.AudioCodec],
    ['AudioStreamIndex', video ? details.audio?.Index : undefined],
    ['SubtitleStreamIndex', details.subtitle],
    ['VideoBitrate', video ? Math.max(64_000, details.limit - sound) : undefined],
    ['AudioBitrate', sound],
    ['SegmentContainer', hls ? profile.Container : undefined],
    ['MinSegments', hls ? (profile.MinSegments ?? 0) : undefined],
    ['BreakOnNonKeyFrames', hls && profile.BreakOnNonKeyFrames ? 'True' : undefined],
    ['StartTimeTicks', !hls && details.start > 0 ? details.start : undefined],
    ['PlaySessionId', details.playSessionId],
    ['ApiKey', details.token],
    ['TranscodingMaxAudioChannels', profile.MaxAudioChannels],
    ['RequireAvc', 'false'],
    ['EnableAudioVbrEncoding', 'true'],
    ['Tag', source.ETag],
    [
      'SubtitleMethod',
      video ? (burnSubtitle || details.subtitle === undefined ? 'Encode' : 'External') : undefined,
    ],
    ['allowVideoStreamCopy', details.copyVideo ? undefined : 'false'],
    ['allowAudioStreamCopy', details.copyAudio ? undefined : 'false'],
    ['TranscodeReasons', reasons.join(',')],
  ];
  const query = parts
    .flatMap(([name, value]) => (value === undefined || value === null ? [] : [`${name}=${value}`]))
    .join('&');
  const path = hls ? 'master.m3u8' : profile.Container ? `stream.${profile.Container}` : 'stream';
  return `/${video ? 'videos' : 'audio'}/${dashed(item.id)}/${path}?&${query}`;
};
