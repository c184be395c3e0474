import { expect, test } from 'vitest';
import { nameAfter } from './groupName';

test('a group made anew shows the same name, and is told from others of that name', () => {
  const name = "Ana's group";
  const after = nameAfter({ id: '44e0bcd4b9f54b53950267ff81ea91f1', name });
  expect(after).not.toBe(nameAfter({ id: '44e0bcd5b9f54b53950267ff81ea91f1', name }));
  expect(after.replace(/\p{Format}/gu, '')).toBe(name);
  // Servers trim names.
  expect(after.trim()).toBe(after);
  expect(nameAfter({ id: '44E0BCD4-B9F5-4B53-9502-67FF81EA91F1', name })).toBe(after);
  expect(nameAfter({ id: 'ffffffffb9f54b53950267ff81ea91f1', name: after })).toBe(after);
});
