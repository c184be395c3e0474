import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { persisterFor, queryClient, queryKeys } from '@/api/cache';
import { PageBoundary } from './pageBoundary';

const scope = { serverId: 'den', userId: 'mara' };
const key = queryKeys.views(scope);
let broken = false;
function Page() {
  if (broken || queryClient.getQueryData(key)) throw new Error('not a list');
  return 'Libraries';
}
afterEach(() => vi.restoreAllMocks());

test('data that no page can draw is gone before the next try, and a page that still fails says so', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  useSessionStore.getState().signIn({
    ...scope,
    serverUrl: 'https://den.example.org',
    serverName: 'Den',
    serverVersion: null,
    userName: 'mara',
    userImageTag: null,
    token: 'secret',
  });
  const forgotten = vi.spyOn(persisterFor(scope), 'removeClient');
  queryClient.setQueryData(key, '<html>');
  const { rerender } = render(
    <PageBoundary>
      <Page />
    </PageBoundary>,
  );
  expect(screen.getByText('Libraries')).toBeTruthy();
  expect(forgotten).toHaveBeenCalled();

  broken = true;
  rerender(
    <PageBoundary>
      <Page />
    </PageBoundary>,
  );
  expect(screen.getByText('This page cannot be shown')).toBeTruthy();
  broken = false;
  fireEvent.click(screen.getByText('Try again'));
  expect(screen.getByText('Libraries')).toBeTruthy();
});
