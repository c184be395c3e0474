export { ServerScreen as default } from '@/servers/serverScreen';
