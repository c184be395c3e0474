import type { BaseItemDto, MediaSourceInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { getPlaybackInfo } from '@/api/playback';
import { accountRights } from '@/api/rights';
import { secondsToTicks } from '@/api/ticks';
import { receiverCodecs, switchesFileTracks } from '@/platform/video';
import { onCellular, type PlayContext } from '@/playback/context';
import { buildDeviceProfile, mediaCapabilities } from '@/playback/deviceProfile';
import {
  audioSwitchNeedsStream,
  isConverted,
  pickSource,
  planStream,
  playbackInfoBody,
  type StreamPlan,
  transcodeTarget,
  usualAudio,
} from '@/playback/streamPlan';
import { bitrateFor, usePlaybackSettings } from '@/settings/playback';
import { toast } from '@/ui/toast';
import { playableAudioInstead } from '../audioTracks';
import { getEngine } from '../engine';

/** How a title is to be played. Track indexes are the server's. */
export type TitleWish = {
  startSeconds: number;
  /** The bit rate cap that the user chose; null for the one of the settings. */
  bitrateChoice: number | null;
  /** Absent for a title that has not been planned before. */
  mediaSourceId?: string;
  audioIndex?: number | null;
  subtitleIndex?: number | null;
  /** The subtitle has no text of its own: the server must draw it into the picture. */
  burnSubtitle?: boolean;
  forceStream?: boolean;
  noDolbyHlsAudio?: boolean;
};

export type PlannedTitle = { plan: StreamPlan; source: MediaSourceInfo; bitrate: number };

/**
 * Where no sound is flagged as default the server checks none, and the film would be silent. Asked for by its number, the
 * track is checked.
 */
function uncheckedSound(source: MediaSourceInfo, codecs: readonly string[]): number | undefined {
  const { SupportsDirectPlay, DefaultAudioStreamIndex: index, MediaStreams } = source;
  const codec = MediaStreams?.find(({ Type, Index }) => Type === 'Audio' && Index === index)?.Codec;
  return SupportsDirectPlay && codec && !codecs.includes(codec) ? (index ?? undefined) : undefined;
}

/** Asks the server how it will send the title. Fails with a text for the user. */
export async function planTitle(
  context: PlayContext,
  item: BaseItemDto,
  wish: TitleWish,
): Promise<PlannedTitle> {
  const { api, scope, server } = context;
  const itemId = item.Id ?? '';
  const bitrate = wish.bitrateChoice ?? bitrateFor(usePlaybackSettings.getState(), await onCellular());
  const device = mediaCapabilities(getEngine().sendsUndecoded ? receiverCodecs() : []);
  const profile = buildDeviceProfile(device, {
    maxBitrate: bitrate,
    noDolbyHlsAudio: wish.noDolbyHlsAudio,
  });

  async function ask(
    mediaSourceId: string | undefined,
    audioIndex = wish.audioIndex,
    forceStream = wish.forceStream,
  ) {
    const body = playbackInfoBody({
      userId: scope.userId,
      profile,
      maxBitrate: bitrate,
      startTicks: secondsToTicks(wish.startSeconds),
      mediaSourceId,
      audioIndex,
      subtitleIndex: wish.burnSubtitle ? wish.subtitleIndex : null,
      forceStream,
    });
    const { MediaSources, PlaySessionId = null } = await getPlaybackInfo(api, itemId, body);
    const source = pickSource(MediaSources, mediaSourceId);
    if (!source) throw new Error('The server has no playable version of this item.');
    const plan = () =>
      planStream(server, itemId, source, PlaySessionId, { audioIndex, subtitleIndex: wish.subtitleIndex });
    return { source, plan };
  }

  // Its page names a source that the server can't find, and a second question would open the channel twice.
  if (item.Type === 'TvChannel') {
    const { source, plan } = await ask(undefined);
    return { plan: plan(), source, bitrate };
  }

  // Only together with a source does the server heed the wish for no subtitle. Asked for all versions, it would put a small
  // one first that plays without the subtitle of the best.
  const versions = item.MediaSources ?? [];
  let known = wish.mediaSourceId ?? versions[0]?.Id ?? undefined;
  let answer = await ask(known);
  if (!wish.mediaSourceId && versions.length > 1 && !answer.source.SupportsDirectPlay) {
    known = undefined;
    answer = await ask(known);
  }
  if (!known && !answer.source.SupportsDirectPlay && answer.source.Id) answer = await ask(answer.source.Id);
  const sourceId = answer.source.Id ?? known;
  const unchecked = uncheckedSound(answer.source, device.audioCodecs);
  if (unchecked !== undefined) answer = await ask(sourceId, unchecked);
  const { forceStream, burnSubtitle } = wish;
  if ((forceStream || burnSubtitle) && !answer.source.SupportsDirectPlay && !isConverted(answer.source)) {
    toast('Your account may only play this video as it is.');
    const subtitleIndex = burnSubtitle ? null : wish.subtitleIndex;
    const asItIs = { audioIndex: null, subtitleIndex, forceStream: false, burnSubtitle: false };
    return planTitle(context, item, { ...wish, ...asItIs });
  }

  if (wish.audioIndex === undefined && !wish.forceStream) {
    if (switchesFileTracks) {
      const { reasons } = transcodeTarget(answer.source.TranscodingUrl ?? '');
      const { audioCodecs: codecs, maxAudioChannels: maxChannels } = device;
      const instead = playableAudioInstead(answer.source, reasons, { codecs, maxChannels });
      const other = instead === null ? null : await ask(sourceId, instead).catch(() => null);
      if (other?.source.SupportsDirectPlay) answer = other;
    } else {
      // The file would sound in its own default language, not in the user's.
      const plan = answer.plan();
      const stream =
        plan.playMethod !== 'Transcode' && audioSwitchNeedsStream(plan, plan.audioIndex)
          ? await ask(sourceId, plan.audioIndex, true).catch(() => null)
          : null;
      if (stream && isConverted(stream.source)) answer = stream;
    }
  }

  const plan = answer.plan();
  if (!switchesFileTracks && plan.playMethod !== 'Transcode')
    plan.audioIndex = usualAudio(plan.audio)?.index ?? null;
  return withinRights(context, { plan, source: answer.source, bitrate });
}

/** To an account that may not have the picture converted the server sends it unchanged, and says nothing. */
async function withinRights({ api, scope }: PlayContext, planned: PlannedTitle): Promise<PlannedTitle> {
  const { plan } = planned;
  const needsPicture = plan.target?.reasons.includes('VideoCodecNotSupported');
  if (!needsPicture && !plan.burnedSubtitle) return planned;
  if ((await accountRights(api, scope)).convertVideo) return planned;
  if (needsPicture)
    throw new Error('This device cannot play this video, and your account may not have it converted.');
  toast('Your account may not have this subtitle drawn into the picture.');
  return { ...planned, plan: { ...plan, subtitleIndex: null, burnedSubtitle: false } };
}
