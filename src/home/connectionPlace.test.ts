import { expect, test } from 'vitest';
import { UNKNOWN_CONNECTION } from '@/net/connection';
import { connectionPlace } from './connectionPlace';

test('a private network of its own counts before the kind of address', () => {
  const at = (url: string, kind: 'internal' | 'external') =>
    connectionPlace({ ...UNKNOWN_CONNECTION, status: 'connected', url, kind }).text;
  expect(at('http://100.101.102.103:8096', 'internal')).toBe('Tailscale');
  expect(at('http://192.168.1.5:8096', 'internal')).toBe('Home network');
  expect(at('https://media.example.com', 'external')).toBe('Internet');
});
