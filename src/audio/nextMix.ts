import { useSessionStore } from '@/accounts/session';
import { stopEncoding } from '@/api/playback';
import { ticksToSeconds } from '@/api/ticks';
import { diag } from '@/basics/diag';
import { isCatalogSong } from '@/downloads/links';
import { isOtherServerDownload } from '@/downloads/lookups';
import { isOffline } from '@/net/reachability';
import { playContext } from '@/playback/context';
import { pcmPieceUrl } from '@/playback/songStream';
import { playerState } from '@/playback/store';
import { liteNow } from '@/settings/lite';
import { usePlaybackSettings } from '@/settings/playback';
import { isLongFormItem } from './longForm';
import { type AutomixSong, type AutomixSource, automix } from './mix/analyses';
import { type MixPlan, type MixPoints, planMix } from './mix/mixPlan';
import type { AutomixPiece } from './mix/pieces';
import type { AudioMixer } from './mixer';
import { currentEntry, type QueueEntry, upcomingEntry } from './queue';
import type { SlimItem } from './slimItem';
import { audioState } from './store';
import { isOfSessionServer, type SongStreams } from './streams';
import type { MixTiming } from './timedMix';

const SHORTEST_SONG_S = 30;
/** A mix is handed to the players so long before it begins; found later than that, it is too late. */
const AHEAD_S = 2;
const LATEST_S = 1;
/** So little of a song's beginning is never left out. */
const FROM_START_S = 0.5;

const pointsOf = (plan: MixPlan): MixPoints | undefined => (plan.kind === 'plain' ? plan.points : plan);

function timingOf(plan: MixPlan, { startA, startB, seconds }: MixPoints): MixTiming {
  const points = { startA, startB, seconds };
  if (plan.kind === 'plain') return { kind: 'point', ...points };
  if (plan.kind === 'phase') return { kind: 'phase', ...points, periodA: plan.periodA };
  const { beatA, periodA, beatB, periodB, rate } = plan;
  return { kind: 'beat', ...points, grid: { beatA, periodA, beatB, periodB, rate } };
}

function sourceOfSession(): AutomixSource | null {
  if (!useSessionStore.getState().session) return null;
  const { api, scope, server } = playContext();
  return {
    account: `${scope.serverId}:${scope.userId}`,
    url: (itemId, startSeconds, playSessionId) =>
      pcmPieceUrl(server, itemId, { startSeconds, playSessionId }),
    stop: (playSessionId) => stopEncoding(api, server.deviceId, playSessionId),
  };
}

/** Null for what isn't mixed, or can't be listened to beforehand. */
function songOf(item: SlimItem): AutomixSong | null {
  const duration = ticksToSeconds(item.RunTimeTicks);
  const isMixed = duration >= SHORTEST_SONG_S && !isLongFormItem(item) && !isCatalogSong(item);
  const isThere = !isOffline() && isOfSessionServer(item) && !isOtherServerDownload(item.Id);
  return isMixed && isThere ? { itemId: item.Id, duration } : null;
}

function notePlan(plan: MixPlan, a: AutomixPiece | null, b: AutomixPiece | null): void {
  const round = (value: number | undefined | null, digits = 2) =>
    value === undefined || value === null ? null : Number(value.toFixed(digits));
  const points = pointsOf(plan);
  diag('mix', 'plan', {
    kind: plan.kind,
    reason: plan.kind === 'plain' ? plan.reason : null,
    bpmA: round(a?.bpm),
    bpmB: round(b?.bpm),
    confA: round(a?.confidence),
    confB: round(b?.confidence),
    rate: plan.kind === 'beat' ? round(plan.rate, 4) : null,
    beats: plan.kind === 'plain' ? null : plan.beats,
    align: plan.kind === 'phase' ? plan.align : null,
    startA: round(points?.startA),
    startB: round(points?.startB),
    overlap: round(points?.seconds),
    quietA: round(a?.quietStart),
    fullB: round(b?.fullStart),
  });
}

/** Plans where the next song comes in, from what is known of both songs' beats, and has the players do it. */
export class NextMix {
  private mix: { from: QueueEntry; to: QueueEntry; plan: MixPlan } | null = null;

  constructor(
    private readonly engine: AudioMixer,
    private readonly streams: SongStreams,
  ) {
    automix().onChange(() => this.plan());
  }

  drop(): void {
    this.mix = null;
    this.engine.disarmBeat();
  }

  /** For each change of what follows, and of what is known. */
  plan(): void {
    const { engine, mix } = this;
    const { queue } = audioState();
    const { fadeSeconds: seconds } = usePlaybackSettings.getState();
    const [from, to] = [currentEntry(queue), upcomingEntry(queue)];
    if (!seconds || liteNow() || !from || !to || from === to || engine.cuedKey !== to.key) {
      this.drop();
      return;
    }
    if (mix?.from.key === from.key && mix.to.key === to.key) return;
    this.drop();
    const source = sourceOfSession();
    const [a, b] = [songOf(from.item), songOf(to.item)];
    if (!source || !a || !b) return;
    automix().want(source, a, b);
    const outro = automix().beats(source.account, a.itemId)?.outro;
    const intro = automix().beats(source.account, b.itemId)?.intro;
    if (outro === undefined || intro === undefined) return;
    const { rate: speed } = playerState();
    let plan = planMix(outro, intro, { seconds, durationA: a.duration, speed });
    const points = pointsOf(plan);
    const isLate = points && engine.livePosition > points.startA - AHEAD_S;
    if (isLate) plan = { kind: 'plain', reason: 'late' };
    this.mix = { from, to, plan };
    notePlan(plan, outro, intro);
    if (points && !isLate) this.cue(to, points.startB);
  }

  private cue(to: QueueEntry, startB: number): void {
    if (startB < FROM_START_S) return;
    const track = this.streams.trackFor(to, startB);
    if (track && this.streams.isReady(to.key)) this.engine.setNext(track, true, startB);
  }

  /** Whether the planned mix brings the next song. It must be asked again and again. */
  takesOver(position: number): boolean {
    const { engine, mix } = this;
    const points = mix && pointsOf(mix.plan);
    if (!points || mix.from.key !== engine.currentKey || mix.to.key !== engine.cuedKey) return false;
    const left = points.startA - position;
    if (engine.beatArmed || left > AHEAD_S) return true;
    const ok = left >= -LATEST_S && engine.armMix(timingOf(mix.plan, points));
    diag('mix', 'arm', { kind: mix.plan.kind, ok, leadMs: Math.round(left * 1000) });
    if (!ok) mix.plan = { kind: 'plain', reason: 'late' };
    return ok;
  }
}
