import { bringAudioSession } from '@/audio/onDemand';
import { muteSession } from '@/together/speaker';
import { togetherState, useTogetherStore } from '@/together/store';

let watches = false;

/** Silences the music of this device while another one is heard for all. */
export function watchSpeakerOutput(): void {
  if (watches) return;
  watches = true;
  let muted = false;
  const follow = () => {
    const next = muteSession(togetherState());
    if (next === muted) return;
    muted = next;
    void bringAudioSession().then((session) => session.setGroupMuted(muted));
  };
  useTogetherStore.subscribe(follow);
  follow();
}
