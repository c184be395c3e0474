import { expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { startServer } from '../../tests/unit/server';
import { renewAccount } from './renewAccount';

test('a user who was renamed on the server has the new name here, too', async () => {
  const server = await startServer();
  const { signIn } = useSessionStore.getState();
  const { api, ...session } = await server.account('family');
  signIn({ ...session, userName: 'parents' });
  await renewAccount();
  expect(useSessionStore.getState().session?.userName).toBe('family');
  await server.close();
});
