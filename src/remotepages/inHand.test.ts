import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useInHand } from './inHand';

const [tv, kitchen, old] = ['TV', 'Kitchen', 'Yesterday'].map((Id) => ({ Id }));
type Props = { sessions: { Id: string }[]; asked?: string; isFresh?: boolean };
const open = (initialProps: Props) =>
  renderHook(({ sessions, asked, isFresh = true }: Props) => useInHand(sessions, asked, isFresh), {
    initialProps,
  });
const list = (...sessions: (typeof tv)[]) => ({ sessions: sessions.flatMap((it) => it ?? []) });

test('a player that drops out hands the remote to no other, and has it when it is back', () => {
  const { result, rerender } = open({ ...list(kitchen, tv), asked: 'TV' });
  expect(result.current.chosen).toBe(tv);
  rerender(list(kitchen));
  expect(result.current).toMatchObject({ chosen: undefined, gone: tv });
  rerender(list(kitchen, tv));
  expect(result.current).toMatchObject({ chosen: tv, gone: undefined });
  rerender(list(kitchen));
  act(() => result.current.choose('Kitchen'));
  rerender(list(kitchen, tv));
  expect(result.current.chosen).toBe(kitchen);
});

test('the first is taken where nobody was asked for, or he is not there, but not from an old list', () => {
  const { result, rerender } = open({ ...list(old), asked: 'Gone', isFresh: false });
  expect(result.current.chosen).toBe(old);
  rerender(list(tv, kitchen));
  expect(result.current.chosen).toBe(tv);
});
