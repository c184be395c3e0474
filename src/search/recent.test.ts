import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { noteSearch, useRecentSearches } from './recent';

const signIn = (userId: string) =>
  useSessionStore.getState().signIn({
    serverUrl: 'https://den.example.org',
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId,
    userName: userId,
    userImageTag: null,
    token: userId,
  });
const recent = () => renderHook(useRecentSearches).result.current;

test('each account has its own searches, and takes them along when it goes', () => {
  signIn('mara');
  noteSearch('birthday present');
  signIn('kim');
  expect(recent()).toEqual([]);
  noteSearch('dragons');
  signIn('mara');
  expect(recent()).toEqual(['birthday present']);
  useSessionStore.getState().signOut();
  noteSearch('castles');
  signIn('mara');
  expect(recent()).toEqual([]);
});
