import { hosts } from '@/registry/faces';
import { ItemMenuHost } from './itemMenu';

hosts.register({ id: 'itemMenu', order: 10, signedIn: true, component: () => <ItemMenuHost /> });
