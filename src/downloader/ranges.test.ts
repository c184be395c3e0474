import { expect, test } from 'vitest';
import { rangeAnswer, rangeHeaders, validatorOf } from './ranges';

const append = { kind: 'append', total: 2000 };

test.each([
  ['the rest', { 'Content-Range': 'bytes 1000-1999/2000' }, 2000, append],
  ['the rest, its header in another case', { 'content-range': ' BYTES  1000-1999/2000 ' }, 2000, append],
  ['a total that only the record knows', { 'Content-Range': 'bytes 1000-1999/*' }, 2000, append],
  ['a total that nobody knows', { 'Content-Range': 'bytes 1000-1999/*' }, null, { kind: 'mismatch' }],
  ['a total that only the server knows', { 'Content-Range': 'bytes 1000-1999/2000' }, null, append],
  ['another place', { 'Content-Range': 'bytes 999-1999/2000' }, 2000, { kind: 'mismatch' }],
  ['another size', { 'Content-Range': 'bytes 1000-2999/3000' }, 2000, { kind: 'mismatch' }],
  ['nothing left', { 'Content-Range': 'bytes 1000-1000/1000' }, null, { kind: 'mismatch' }],
  ['an unreadable range', { 'Content-Range': 'bytes=1000-1999/2000' }, 2000, { kind: 'mismatch' }],
  ['a hidden range whose length fits', { 'Content-Length': '1000' }, 2000, append],
  ['a hidden range whose length does not', { 'Content-Length': '999' }, 2000, { kind: 'mismatch' }],
  ['a hidden range of a file of unknown size', { 'Content-Length': '1000' }, null, { kind: 'mismatch' }],
  ['a hidden range without a length', {}, 2000, { kind: 'mismatch' }],
])('a partial answer with %s', (_case, headers, expected, answer) => {
  expect(rangeAnswer({ status: 206, headers }, 1000, expected)).toEqual(answer);
});

test('a full answer replaces what is there, whatever its headers say', () => {
  const headers = { 'Content-Range': 'bytes 1000-1999/2000' };
  expect(rangeAnswer({ status: 200, headers }, 1000, 2000)).toEqual({ kind: 'whole' });
});

test('only what names one file exactly is sent back to the server', () => {
  const [date, tag] = ['Fri, 01 Jan 2027 08:00:00 GMT', '"5-a"'];
  expect(validatorOf({ ETAG: tag, 'Last-Modified': date })).toBe(tag);
  expect(validatorOf({ ETag: 'W/"5"', 'last-modified': date })).toBe(date);
  expect(validatorOf({ ETag: '' })).toBeNull();
  expect(rangeHeaders({ Authorization: 'me' }, 7, tag)).toEqual({
    Authorization: 'me',
    Range: 'bytes=7-',
    'If-Range': tag,
  });
  expect(rangeHeaders({}, 7, null)).toEqual({ Range: 'bytes=7-' });
});
