import { expect, test, vi } from 'vitest';
import {
  actionSections,
  actionsFor,
  actionTitle,
  type ItemAction,
  type ItemActionContext,
} from './itemActions';
import { createRegistry } from './registry';

const ids = (entries: readonly { id: string }[]) => entries.map(({ id }) => id).join(' ');

test('entries stand in their order, and a new one of the same id takes the place of the old', () => {
  const registry = createRegistry<{ id: string; order?: number }>();
  const heard = vi.fn();
  registry.subscribe(heard);
  const removeA = registry.register({ id: 'a', order: 45.1 });
  registry.register({ id: 'b' });
  registry.register({ id: 'c', order: 45.1 });
  registry.register({ id: 'd', order: -1 });
  expect(ids(registry.list())).toBe('d a c b');

  const before = registry.list();
  expect(registry.list()).toBe(before);
  registry.register({ id: 'a', order: 45.1 });
  expect(ids(registry.list())).toBe('d c a b');
  expect(ids(before)).toBe('d a c b');

  // The old entry is gone already; whoever follows the list hears of it all the same.
  heard.mockClear();
  removeA();
  expect(ids(registry.list())).toBe('d c a b');
  expect(heard).toHaveBeenCalledOnce();
});

const fail = () => {
  throw new Error('of an extension');
};
const action = (id: string, rest: Partial<ItemAction> = {}): ItemAction => ({
  id,
  title: id,
  icon: 'play.fill',
  run() {},
  ...rest,
});

test('an action that fails to tell about itself harms no other', () => {
  const context = {} as ItemActionContext;
  const actions = [action('a'), action('b', { when: fail }), action('c', { titleFor: fail })];
  const applying = actionsFor(context, { list: () => actions });
  expect(applying.map((one) => actionTitle(one, context))).toEqual(['a', 'c']);
});

test('a sheet shows the groups in their order, and last what removes something', () => {
  const sections = actionSections([
    action('remove', { group: 'play', destructive: true }),
    action('odd', { group: 'own' }),
    action('plain'),
    action('play', { group: 'play' }),
  ]);
  expect(sections.map(({ key, actions }) => `${key}: ${ids(actions)}`)).toEqual([
    'play: play',
    'more: odd plain',
    'destructive: remove',
  ]);
});
