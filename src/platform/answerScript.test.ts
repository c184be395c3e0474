import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { answerScript } from './answerScript';

const ORIGIN = 'https://site.example';
const ANSWER = { result: `'"</script>\u2028\${x}`, id: 1 };

/** What a page of that origin hears. */
function heardAt(origin: string): unknown[] {
  const heard: unknown[] = [];
  class MessageEvent {
    constructor(_: string, { data }: { data: unknown }) {
      heard.push(data);
    }
  }
  const window = { dispatchEvent: () => {} };
  runInNewContext(answerScript(ORIGIN, ANSWER), { location: { origin }, window, MessageEvent });
  return JSON.parse(JSON.stringify(heard));
}

test('an answer reaches the page that asked, as it is, and none that has come in its place', () => {
  expect(heardAt(ORIGIN)).toEqual([ANSWER]);
  expect(heardAt('https://site.example.evil.example')).toEqual([]);
  expect(answerScript(ORIGIN, ANSWER)).not.toMatch(/[\u2028\u2029]/);
});
