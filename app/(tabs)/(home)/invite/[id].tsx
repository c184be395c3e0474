export { InviteScreen as default } from '@/invites/inviteScreen';
