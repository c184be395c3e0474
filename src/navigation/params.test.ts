import { renderHook } from '@testing-library/react';
import { useLocalSearchParams } from 'expo-router';
import { expect, test, vi } from 'vitest';
import { usePageParams } from './params';

test('a link names each parameter once, and nothing that every record has', () => {
  vi.mocked(useLocalSearchParams).mockReturnValue({ id: 'constructor', p: ['a', 'b'], name: 'Umbra' });
  expect(renderHook(usePageParams).result.current).toEqual({ id: '-', p: 'a', name: 'Umbra' });
});
