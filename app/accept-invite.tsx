export { AcceptInviteScreen as default } from '@/invites/acceptScreen';
