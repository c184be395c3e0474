import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { signInAs } from '../../tests/unit/signIn';
import { noteSearch, useRecentSearches } from './recent';

const recent = () => renderHook(useRecentSearches).result.current;

test('each account has its own searches, and takes them along when it goes', () => {
  signInAs('mara');
  noteSearch('birthday present');
  signInAs('kim');
  expect(recent()).toEqual([]);
  noteSearch('dragons');
  signInAs('mara');
  expect(recent()).toEqual(['birthday present']);
  useSessionStore.getState().signOut();
  noteSearch('castles');
  signInAs('mara');
  expect(recent()).toEqual([]);
});
