import { playOnDemand } from '@/audio/onDemand';
import { audioPlayback } from '@/playback/players';
import { hosts, services } from '@/registry/faces';
import { isTV } from '@/theme/flags';
import { loadPlayer } from './load';
import { MusicKeys } from './musicKeys';

playOnDemand(async () => (await loadPlayer()).audioSession());
services.register({ id: 'music', order: 20, signedIn: true, start: () => audioPlayback().restore() });
if (isTV) hosts.register({ id: 'musicKeys', order: 60, signedIn: true, component: () => <MusicKeys /> });
