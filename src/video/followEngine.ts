import { isLive, playerState, setPlayerState, usePlayerStore } from '@/playback/store';
import { getEngine } from './engine';
import type { EngineEvent } from './engineEvents';
import type { Stage } from './stage';

/** Keeps the player store as the engine stands, and its title going. */
export function followEngine(stage: Stage, on: { time(position: number): void; ended(): void }): void {
  watchStalls(stage);
  getEngine().subscribe((event) => {
    const { now, playing } = playerState();
    if (!now) return;
    switch (event.type) {
      case 'status':
        onStatus(stage, event);
        return;
      case 'playing':
        if (event.playing === playing) return;
        setPlayerState({ playing: event.playing });
        stage.source?.tick?.(event.playing ? 'Unpause' : 'Pause');
        return;
      case 'time':
        setPlayerState({ position: event.position, buffered: event.buffered });
        if (playing && stage.trials.at(event.position)) stage.moves();
        on.time(event.position);
        return;
      case 'duration':
        if (event.duration > 0 && !isLive(now)) setPlayerState({ duration: event.duration });
        return;
      case 'embedded':
        stage.source?.tracks.found(event.tracks);
        return;
      case 'ended':
        on.ended();
        return;
      case 'rate':
        setPlayerState({ rate: event.rate });
        return;
      case 'muted':
        setPlayerState({ muted: event.muted });
        return;
      case 'pip':
        setPlayerState({ pip: event.active });
        return;
      case 'video':
        setPlayerState({ video: event.video });
    }
  });
}

function onStatus(stage: Stage, { status, error }: Extract<EngineEvent, { type: 'status' }>): void {
  const before = playerState().status;
  if (status === 'error') stage.broke('error', error);
  else if (before === 'error') {
    if (status === 'ready' && stage.isBehindWord) stage.begun();
  } else if (status === 'ready') {
    stage.begun();
    setPlayerState({ status: 'ready', error: null });
  } else if (status === 'loading' && before !== 'loading') {
    setPlayerState({ status: 'buffering' });
    stage.moveAlong();
  }
}

/** A stream that its source gives up after a while without a picture. */
function watchStalls(stage: Stage): void {
  let stall: ReturnType<typeof setTimeout> | undefined;
  usePlayerStore.subscribe(({ playing, status }) => {
    const patience = stage.source?.patienceMs;
    if (patience && playing && status === 'buffering')
      stall ??= setTimeout(() => stage.broke('stalled'), patience);
    else {
      clearTimeout(stall);
      stall = undefined;
    }
  });
}
