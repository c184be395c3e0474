import { confirmDestructive } from '@/actions/confirm';
import { playerState } from '@/playback/store';
import { restartOta } from './ota';

/** Restarts into the update that is here. What plays would end with it: then the user is asked first. */
export async function restartForUpdate(): Promise<void> {
  const mayRestart =
    !playerState().playing ||
    (await confirmDestructive(
      'Restart Quorvane now?',
      'Playback stops. Quorvane restarts with the update.',
      'Restart now',
    ));
  if (mayRestart) restartOta();
}
