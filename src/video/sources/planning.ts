import type { BaseItemDto, MediaSourceInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { getPlaybackInfo } from '@/api/playback';
import { secondsToTicks } from '@/api/ticks';
import { switchesFileTracks } from '@/platform/video';
import { onCellular, type PlayContext } from '@/playback/context';
import { buildDeviceProfile, mediaCapabilities } from '@/playback/deviceProfile';
import {
  audioSwitchNeedsStream,
  pickSource,
  planStream,
  playbackInfoBody,
  type StreamPlan,
  transcodeTarget,
} from '@/playback/streamPlan';
import { bitrateFor, usePlaybackSettings } from '@/settings/playback';
import { playableAudioInstead } from '../audioTracks';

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

/** Asks the server how it will send the title. Fails with a text for the user. */
export async function planTitle(
  { api, scope, server }: PlayContext,
  item: BaseItemDto,
  wish: TitleWish,
): Promise<PlannedTitle> {
  const itemId = item.Id ?? '';
  const bitrate = wish.bitrateChoice ?? bitrateFor(usePlaybackSettings.getState(), await onCellular());
  const device = mediaCapabilities();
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

  // Only together with a source does the server heed the wish for no subtitle.
  const versions = item.MediaSources ?? [];
  const known = wish.mediaSourceId ?? (versions.length === 1 ? versions[0]?.Id : undefined) ?? undefined;
  let answer = await ask(known);
  if (!known && !answer.source.SupportsDirectPlay && answer.source.Id) answer = await ask(answer.source.Id);
  const sourceId = answer.source.Id ?? known;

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
      if (stream?.source.TranscodingUrl) answer = stream;
    }
  }
  return { plan: answer.plan(), source: answer.source, bitrate };
}
