import { beforeEach, expect, test } from 'vitest';
import { readJson, secureStore, storage, writeJson } from '@/accounts/stores';
import type { RejoinRecord } from './records';
import { forgetSession, offerLastSession, saveSession } from './savedSession';
import { setTogether, togetherState } from './store';

const RECORD = 'together.session.v1';
const last: RejoinRecord = {
  sessionId: 's',
  key: 'secret-key',
  epoch: 1,
  role: 'guest',
  hostName: 'Ana',
  title: 'Vanta',
  kind: 'video',
  memberId: 'm',
  itemId: 'vanta',
  at: Date.now(),
};
const offered = () => {
  setTogether({ rejoin: null });
  offerLastSession();
  return togetherState().rejoin;
};
beforeEach(forgetSession);

test('the last room is offered for ten minutes, and its key lies only with the secrets', () => {
  saveSession(last);
  expect(offered()).toEqual(last);
  expect(storage.getString(RECORD)).not.toContain('secret-key');
  saveSession({ ...last, at: Date.now() - 600_000 });
  expect(offered()).toBeNull();
  expect([storage.getString(RECORD), secureStore.get('together.session.key')]).toEqual([undefined, null]);
});

test.each([null, [], { ...last, sessionId: 5 }])('what is damaged is forgotten: %j', (damaged) => {
  saveSession(last);
  writeJson(RECORD, damaged);
  expect([offered(), readJson(RECORD, 'gone')]).toEqual([null, 'gone']);
});
