export { RemoteRoute as default } from '@/remotecontrol/route';
