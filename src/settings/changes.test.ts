import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/accounts/stores';
import { Changes } from './changes';

const LIST = 'test.list';
const list = { a: 1 } as Record<string, number>;

/** The app starts. */
function start() {
  const write = vi.fn(() => {
    const text = JSON.stringify(list);
    storage.set(LIST, text);
    return text;
  });
  const changes = new Changes('test.changes', write);
  return { changes, write, read: changes.read(storage.getString(LIST)) };
}

beforeEach(() => storage.clearAll());

test('changes are there again after a start, until the text holds them', () => {
  const first = start();
  first.changes.put([['a', '1']]);
  expect(first.write).toHaveBeenCalledOnce();
  first.changes.put([
    ['b', '2'],
    ['c', '3'],
  ]);
  first.changes.put([['b', 'null']]);
  expect(first.write).toHaveBeenCalledOnce();

  const second = start();
  expect(second.read).toEqual([
    ['b', null],
    ['c', 3],
  ]);
  second.changes.put([['d', '4']]);
  expect(start().read).toHaveLength(3);
  list.d = 4;
  second.changes.settle();
  expect(start().read).toEqual([]);
  second.changes.put([['e', '5']]);
  expect(start().read).toEqual([['e', 5]]);
});

test('an earlier version, which knows of no changes, has written the text since', () => {
  const { changes } = start();
  changes.put([['a', '1']]);
  changes.put([['b', '2']]);
  storage.set(LIST, '{"other":1}');
  const after = start();
  expect(after.read).toEqual([]);
  after.changes.put([['c', '3']]);
  expect(start().read).toEqual([['c', 3]]);
});

test('many changes at once go into the text', () => {
  const { changes, write } = start();
  changes.writeAll();
  changes.put(Array.from({ length: 1000 }, (_, at) => [`${at}`, '0']));
  expect(write).toHaveBeenCalledTimes(2);
  expect(start().read).toEqual([]);
});
