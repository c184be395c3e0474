import { hosts } from '@/registry/faces';
import { AddToPlaylistHost } from './addSheet';

hosts.register({ id: 'addToPlaylist', order: 20, signedIn: true, component: () => <AddToPlaylistHost /> });
