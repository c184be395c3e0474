import '@/audio/onDemand';
import { audioPlayback } from '@/playback/players';
import { services } from '@/registry/faces';

services.register({ id: 'music', order: 20, signedIn: true, start: () => audioPlayback().restore() });
