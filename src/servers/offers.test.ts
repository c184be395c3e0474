import { expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { getCurrentUser } from '@/api/server';
import { checkServer } from '@/net/reachability';
import type { AlertButton } from '@/platform/alert';
import { startServer } from '../../tests/unit/server';
import { offerFoundAddresses } from './offers';

let answer = 'No';
const asked = vi.hoisted(() => vi.fn());
vi.mock('@/platform/alert', () => ({
  showAlert(title: string, message: string, buttons: AlertButton[]) {
    asked(title, message);
    buttons.find(({ text }) => text === answer)?.onPress?.();
  },
}));

const { getState } = useSessionStore;
const later = () => new Promise((resolve) => setTimeout(resolve, 300));

test("a neighbour who repeats a server's id is offered once, and gets no key unless the user says so", async () => {
  const [den, neighbour] = await Promise.all([startServer(), startServer()]);
  const { api, ...family } = await den.account('family');
  getState().signIn(family);
  offerFoundAddresses();
  // As after a search of the network, where the own server is the only one of its kind.
  getState().learnAddresses([{ serverId: den.id, url: neighbour.url }]);
  await den.close();
  for (const _ of [1, 2]) {
    expect(await checkServer()).toBe(false);
    await later();
  }
  expect(asked.mock.calls).toEqual([['Same server?', expect.stringContaining(neighbour.url)]]);
  await getCurrentUser(api).catch(() => {});
  expect((await neighbour.requests()).filter(({ token }) => token)).toEqual([]);

  const other = `http://127.0.0.2:${new URL(neighbour.url).port}`;
  getState().learnAddresses([{ serverId: den.id, url: other }]);
  answer = 'Yes';
  await checkServer();
  await vi.waitFor(() => expect(getState().session?.serverUrl).toBe(other));
  expect(asked).toHaveBeenCalledTimes(2);
  await neighbour.close();
});
