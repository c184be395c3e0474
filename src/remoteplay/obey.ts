import { ticksToSeconds } from '@/api/ticks';
import { activePlayback } from '@/playback/player';
import { playerState } from '@/playback/store';
import { setAppMuted, setVolumeLevel, stepAppVolume, toggleAppMute } from '@/playback/volume';
import type { PlayOrder, RemoteCommand } from '@/remote/messages';
import { features } from '@/theme/flags';
import { toast } from '@/ui/toast';

/** Does what another device says. While nothing plays, most of it means nothing. */
export async function obey(command: Exclude<RemoteCommand, PlayOrder>): Promise<void> {
  switch (command.kind) {
    case 'message':
      toast(command.text, { icon: 'tv', isMessage: true });
      return;
    case 'setVolume':
      setVolumeLevel(command.level);
      return;
    case 'volumeStep':
      stepAppVolume(command.steps);
      return;
    case 'mute':
      if (features.inAppVolume) muteApp(command.muted);
      else if (playerState().now) activePlayback.setMuted(command.muted);
      return;
    default:
      if (canHear(command)) await steer(command);
  }
}

/** What is still loading can be stopped, and a film or episode passed over. */
function canHear({ kind }: Step): boolean {
  const { owner, now } = playerState();
  return now !== null || (kind === 'stop' && owner !== null) || (kind === 'next' && owner === 'video');
}

const muteApp = (muted: boolean | 'toggle') => (muted === 'toggle' ? toggleAppMute() : setAppMuted(muted));

type Step = Exclude<RemoteCommand, { kind: 'play' | 'message' | 'setVolume' | 'volumeStep' | 'mute' }>;

async function steer(step: Step): Promise<void> {
  const { playing } = playerState();
  switch (step.kind) {
    case 'stop':
      await activePlayback.stopAndClose();
      return;
    case 'pause':
      if (playing) activePlayback.pause();
      return;
    case 'unpause':
      if (!playing) activePlayback.resume();
      return;
    case 'playPause':
      activePlayback.togglePlay();
      return;
    case 'seek':
      activePlayback.seekTo(ticksToSeconds(step.positionTicks));
      return;
    case 'skip':
      activePlayback.skip(step.seconds);
      return;
    case 'next':
      activePlayback.next();
      return;
    case 'previous':
      activePlayback.previous();
      return;
    case 'audioTrack':
      activePlayback.selectTrack('audio', step.index);
      return;
    case 'subtitleTrack':
      activePlayback.selectTrack('subtitle', step.index);
  }
}
