import { expect, test } from 'vitest';
import { stackWith } from './goTo';

const stack = {
  routeNames: ['index', 'settings', 'item/[id]', 'live-tv/index'],
  routes: [
    { key: 'a', name: 'index' },
    { key: 'b', name: 'item/[id]', params: { id: '1', name: 'One' } },
    { key: 'c', name: 'settings' },
    { key: 'd', name: 'item/[id]', params: { id: '2' } },
  ],
};
const [home, one, settings] = stack.routes;

test.each([
  ['', {}, [{ ...home, params: {} }]],
  ['item/[id]', { id: '1' }, [home, one]],
  ['settings', { from: 'menu' }, [home, one, { ...settings, params: { from: 'menu' } }]],
  ['item/[id]', { id: '3' }, [home, { name: 'item/[id]', params: { id: '3' } }]],
  ['live-tv', {}, [home, { name: 'live-tv/index', params: {} }]],
  ['elsewhere', {}, null],
])('"%s" with %j: back to where it lies, else upon the first page', (path, params, routes) => {
  expect(stackWith(stack, path, params)).toEqual(routes);
});
