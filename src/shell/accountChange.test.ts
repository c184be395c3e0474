import { renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { itemSeed, seedItem } from '@/navigation/openItem';
import { useSettledAccount } from './accountChange';

vi.mock('@/servers/accountFlows', () => ({ stopPlayback: vi.fn(async () => {}) }));
vi.mock('@/platform/history', () => ({ forgetHistory: async () => {} }));
const dispatch = vi.fn();
vi.mock('expo-router', () => ({
  useNavigationContainerRef: () => ({
    getRootState: () => ({ routes: [{ key: 'root', name: '__root' }] }),
    dispatch,
  }),
}));

test('the next account sees nothing of what tiles knew for the last one, nor its pages', async () => {
  seedItem({ Id: 'film', Name: 'Seen by Nora' });
  const { result, rerender } = renderHook(useSettledAccount, { initialProps: 'den.nora' });
  expect([result.current, itemSeed('film')?.Name]).toEqual([true, 'Seen by Nora']);
  rerender('den.sam');
  expect(result.current).toBe(false);
  await waitFor(() => expect(result.current).toBe(true));
  expect(itemSeed('film')).toBeUndefined();
  expect(dispatch).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ type: 'RESET', payload: { routes: [{ key: 'root', name: '__root' }] } }),
  );
});
