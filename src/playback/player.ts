import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import { isAudioItem } from '@/api/itemTypes';
import { extensionPlayRequest } from '@/extensions/media/play';
import type { ExtensionMediaRequest } from '@/extensions/media/source';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/playRequests';
import { goBack, openOver } from '@/navigation/goTo';
import { createGate } from '@/net/gates';
import { toast, toastWarning } from '@/ui/toast';
import { inGroupPlay, playRouter } from './groupGates';
import { audioPlayback, type PlayRequest, videoPlayback } from './players';
import type { ProgressEvent } from './reports';
import { stopHeard } from './stopHeard';
import { initialPlayerState, leavePlayer, type PlayerKind, playerState, setPlayerState } from './store';

const playsAudio = () => playerState().owner === 'audio';

/** Of two titles picked while the first still waits for the other player to stop, only the second may start. */
const picks = createGate();

function detached(work: () => Promise<void>): void {
  work().catch((failure) => toastWarning(errorText(failure)));
}

/** Settles when the session that had the player last has made way. */
let wayFree: Promise<void> = Promise.resolve();

/**
 * The player belongs to one session from the pick on, however long its title takes to load. Returns whether this is still
 * the last pick.
 */
export function hand(kind: PlayerKind, start: () => Promise<void>): () => boolean {
  const pick = picks.begin();
  const { owner } = playerState();
  if (owner !== kind) {
    const left = owner === 'audio' ? audioPlayback().stopForVideo() : stopVideoForAudio();
    wayFree = stopHeard(left.catch(() => {}));
    setPlayerState({ ...initialPlayerState, owner: kind, status: 'loading' });
  } else setPlayerState({ isAwaited: true });
  // The first title of all brings its session here, which hears from now on of headphones that are pulled out.
  active();
  const isLast = () => picks.current(pick);
  detached(async () => {
    await wayFree;
    const { owner, isAwaited } = playerState();
    if (owner !== kind || !isLast()) return;
    try {
      const begun = start();
      // Headphones may have been pulled out meanwhile. What a group plays, the group pauses.
      if (!isAwaited && !inGroupPlay()) active().pause();
      await begun;
    } finally {
      const { now, picked, status } = playerState();
      // What was picked may still be asked for again.
      const cameToNothing = !now && !picked && status === 'loading';
      if (cameToNothing && isLast()) leavePlayer(kind);
    }
  });
  return isLast;
}

/** Plays on this device, whatever group there is. */
export function playHere(request: PlayRequest): void {
  if (isAudioItem(request.item)) hand('audio', () => audioPlayback().play(request));
  else watch(() => videoPlayback().play(request));
}

/** Opens the player, and starts the title when no music plays any more. */
function watch(start: () => Promise<void>): void {
  const isLast = hand('video', start);
  // A moment later: to draw the page keeps a device busy, and the title can be on its way by then.
  setTimeout(() => {
    if (isLast()) openFullPlayer();
  });
}

/** What only this device can play has no place in a group. */
function refusedByGroup(what: string): boolean {
  const refused = inGroupPlay();
  if (refused)
    toast(`${what} not play in a watch-together session. Leave the session first.`, {
      icon: 'person.2.slash',
    });
  return refused;
}

function playMedia(media: ExtensionMediaRequest): void {
  if (refusedByGroup('Extension media does')) return;
  const answer = extensionPlayRequest(media);
  if ('error' in answer) toastWarning(answer.error);
  else watch(() => videoPlayback().playExternal(answer.request));
}

/** Runs an edit of the audio queue unless a group has locked it. Where no music plays, it starts some. */
function editQueue(edit: () => Promise<void>): void {
  const lock = playRouter.queueLock();
  if (lock) toast(lock, { icon: 'lock.fill' });
  else if (playsAudio()) detached(edit);
  else hand('audio', edit);
}

export function queueHere(items: BaseItemDto[], where: 'next' | 'end'): void {
  const [first] = items;
  if (!first) return;
  const isFirstMusic = !playsAudio();
  editQueue(async () => {
    if (where === 'next' && isFirstMusic) return audioPlayback().play({ item: first, list: items });
    // Each goes right behind what plays, so the last one goes first.
    for (const item of where === 'next' ? [...items].reverse() : items)
      await (where === 'next' ? audioPlayback().playNext(item) : audioPlayback().addToQueue(item));
  });
}

/** Every wish to play something goes through here. */
export const player = {
  play(request: PlayRequest): void {
    const here = playRouter.route(request, 'user');
    if (here) playHere(here);
  },
  playLive(request: LivePlayRequest): void {
    if (!refusedByGroup('Live TV does')) watch(() => videoPlayback().playLive(request));
  },
  playVod(request: ExternalPlayRequest): void {
    if (!refusedByGroup('IPTV films and series do')) watch(() => videoPlayback().playExternal(request));
  },
  playMedia,
  playNext: (item: BaseItemDto): void => editQueue(() => audioPlayback().playNext(item)),
  addToQueue: (item: BaseItemDto): void => editQueue(() => audioPlayback().addToQueue(item)),
  instantMix: (item: BaseItemDto): void => editQueue(() => audioPlayback().instantMix(item)),
};

export function openFullPlayer(): void {
  if (playerState().presentation !== 'full') setPlayerState({ presentation: 'full' });
  openOver(playsAudio() ? 'now-playing' : 'player');
}

export async function stopVideoForAudio(): Promise<void> {
  if (playerState().owner !== 'video') return;
  if (playerState().presentation === 'full') {
    setPlayerState({ presentation: 'hidden' });
    goBack();
  }
  await videoPlayback().stop();
}

const active = () => (playsAudio() ? audioPlayback() : videoPlayback());

/** The controls of whatever plays. */
export const activePlayback = {
  togglePlay: () => active().togglePlay(),
  stop: () => active().stop(),
  next: () => active().next(),
  previous: () => active().previous(),
  skip: (seconds: number) => active().skip(seconds),
  pause: () => active().pause(),
  resume: () => active().resume(),
  seekTo: (seconds: number) => active().seekTo(seconds),
  setMuted(muted: boolean | 'toggle') {
    active().setMuted(muted === 'toggle' ? !playerState().muted : muted);
  },
  reportNow(event: ProgressEvent = 'TimeUpdate') {
    if (playerState().now) active().reportNow(event);
  },
  stopAndClose: () => (playsAudio() ? audioPlayback().stop() : stopVideoForAudio()),
  selectTrack(kind: 'audio' | 'subtitle', index: number | null) {
    const { now } = playerState();
    if (now?.kind !== 'video' || now.live || now.external) return;
    // Whoever chose it may have had the title before in view.
    const has = (track: { index: number }) => track.index === index;
    if (index !== null && !now.plan[kind === 'audio' ? 'audio' : 'subtitles'].some(has)) return;
    if (kind === 'audio' && index !== null) void videoPlayback().selectAudio(index);
    else void videoPlayback().selectSubtitle(index);
  },
};
