import { expect, test } from 'vitest';
import { describeError, errorText, offlineError } from './errors';

test.each([
  ['Timeout of 5 s', 'timeout', 'The request took too long. Check the connection and try again.'],
  [{ code: 'ECONNABORTED', status: 401 }, 'timeout', undefined],
  [{ response: { status: 401 } }, 'auth', 'The server did not accept the credentials. Sign in again.'],
  [
    { response: { status: 401, data: 'ann is not permitted to access Library Films.' } },
    'forbidden',
    undefined,
  ],
  [{ response: { status: 403 } }, 'forbidden', 'This account does not have access to this item.'],
  [{ status: 404 }, 'notFound', 'The server does not have this item any more.'],
  [{ status: 502, code: 'X' }, 'server', 'The server had a problem (HTTP 502). Try again in a moment.'],
  [offlineError(), 'offline', 'Check that this device is online and the server is running.'],
  [{ code: 'ANY' }, 'offline', undefined],
  [{ status: 418, code: 'ANY' }, 'unknown', 'The server answered with HTTP 418.'],
  [new Error('No such room'), 'unknown', 'No such room'],
  [{}, 'unknown', 'Try again in a moment.'],
  [null, 'unknown', 'Try again in a moment.'],
])('%o is %s', (failure, kind, message) => {
  const info = describeError(failure);
  expect(info.kind).toBe(kind);
  if (message) expect(info.message).toBe(message);
});

test('one line says what is known', () => {
  const failures = [new Error('No such room'), { status: 404 }, '  '];
  expect(failures.map(errorText)).toEqual(['No such room', 'Not found', 'Request failed']);
});
