import { View } from 'react-native';
import type { Session } from '@/accounts/session';

export type AvatarUser = Pick<
  Session,
  'serverId' | 'serverUrl' | 'token' | 'userId' | 'userName' | 'userImageTag'
>;

export function Avatar({ size }: { session: AvatarUser; size: number }) {
  return <View style={{ width: size, height: size }} />;
}
