import axios from 'axios';
import { expect, test, vi } from 'vitest';
import type { SavedServer } from '@/accounts/book';
import { findHomeAddress } from './addressLookup';

const addresses = [{ url: 'https://den.example.org', kind: 'external' }];
const den = { id: 'den', addresses, lastUrl: null } as unknown as SavedServer;

test.each([
  [{ Id: 5 }, 'A different server answered. Nothing was added.'],
  [null, 'A different server answered. Nothing was added.'],
  [{ Id: 'den', LocalAddress: 5 }, 'The server does not report a home network address.'],
])('the answer %j adds no address', async (data, text) => {
  vi.spyOn(axios, 'get').mockResolvedValue({ data });
  expect(await findHomeAddress(den)).toEqual({ text });
});
