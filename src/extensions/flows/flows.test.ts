import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { type Account, startServer } from '../../../tests/unit/server';
import { startTimber } from '../../../tests/unit/timber';
import { itemContext, templateContext } from '../context';
import { connectExtensions } from '../host';
import { chosenGrants, install } from '../install/install';
import { loadManifest } from '../install/loadManifest';
import type { InstalledExtension } from '../records';
import { extensionsState, getExtension, removeExtension, setEnabled, setGrant, setValue } from '../store';
import { type Flow, runFlow } from './flow';
import { followTask, resumeTasks } from './followTask';
import { type ExtensionPrompt, usePrompt } from './prompts';
import { readSavedTasks, rememberTask, type SavedTask, tasksToResume } from './savedTasks';
import { useTasks } from './tasks';

let den: Awaited<ReturnType<typeof startServer>>;
let timber: Awaited<ReturnType<typeof startTimber>>;
let family: Account;
let admin: Account;
let toasts: string[] = [];
let ext: InstalledExtension;

beforeAll(async () => {
  [den, timber] = await Promise.all([startServer(), startTimber()]);
  [family, admin] = await Promise.all([den.account('family'), den.account('admin')]);
  connectExtensions({ toast: (text) => toasts.push(text), openConsent: () => {} });
});
afterAll(() => Promise.all([den.close(), timber.close()]));
beforeEach(async () => {
  await timber.reset();
  useSessionStore.getState().signIn(family);
  for (const { manifest } of extensionsState().list) removeExtension(manifest.id);
  useTasks.setState({ tasks: [] });
  const candidate = await loadManifest(timber.url);
  await install(candidate, chosenGrants(candidate));
  ext = getExtension('driftwood') as InstalledExtension;
  toasts = [];
});

const ITEM = { Id: 'film', Name: 'Kelp & Co', Type: 'Movie', Path: '/media/kelp.mkv' } as const;
const actionOf = (id: string): Flow => {
  const action = ext.manifest.contributes.itemActions?.find((one) => one.id === id);
  if (!action) throw new Error(id);
  return action;
};
const start = (id: string) => {
  const now = getExtension('driftwood') as InstalledExtension;
  return runFlow(now, actionOf(id), { item: itemContext(now, ITEM) });
};

/** The question that is open, once it is another one. */
let answered = 0;
async function question<K extends ExtensionPrompt['kind']>(kind: K) {
  const prompt = await vi.waitUntil(() => {
    const { current } = usePrompt.getState();
    return current && current.id > answered ? current : null;
  });
  answered = prompt.id;
  expect(prompt.kind).toBe(kind);
  return prompt as Extract<ExtensionPrompt, { kind: K }>;
}

test('an action asks its questions, each with the answers before it, and sends no more than is allowed', async () => {
  setGrant('driftwood', 'jellyfinToken', false);
  setGrant('driftwood', 'itemPath', false);
  setValue('driftwood', { key: 'name', type: 'text' }, 'Zoë');
  setValue('driftwood', { key: 'key', type: 'text', secret: true }, 'hunter2');
  const flow = start('wish');
  const quality = await question('choice');
  expect((await quality.load()).map(({ value }) => value)).toEqual(['720p', '1080p', '4K']);
  quality.resolve('4K');
  const why = await question('text');
  expect(why.initial).toBe('Zoë would like Kelp & Co in 4K.');
  why.resolve(' Because. ');
  const sure = await question('confirm');
  expect(sure).toMatchObject({ title: 'Ask for “Kelp & Co” again?', action: 'Ask' });
  expect(await timber.requests(/wishes/)).toEqual([]);
  sure.resolve(true);
  expect(await flow).toMatchObject({ status: 'done' });
  expect(toasts).toEqual(['Kelp & Co is on the list.']);

  const [sent] = await timber.requests(/wishes/);
  expect(JSON.parse(sent?.body ?? '')).toEqual({
    item: 'film',
    name: 'Kelp & Co',
    path: '',
    quality: '4K',
    why: 'Because.',
    tell: true,
  });
  expect(JSON.stringify(sent?.headers).toLowerCase()).toContain('"x-driftwood-key":"hunter2"');
  expect(JSON.stringify(sent)).not.toContain(family.token);
});

test('with the user’s leave it gets token and path', async () => {
  const flow = start('forget');
  (await question('confirm')).resolve(true);
  await flow;
  const [sent] = await timber.requests(/wishes/);
  expect(sent?.token).toBe(family.token);
  expect(itemContext(ext, ITEM).path).toBe('/media/kelp.mkv');
});

test('a question that stays open over a change of account is answered by nobody', async () => {
  const flow = start('forget');
  await question('confirm');
  useSessionStore.getState().signIn(admin);
  expect(usePrompt.getState().current).toBeNull();
  expect(await flow).toEqual({ status: 'cancelled' });
  expect(await timber.requests(/wishes/)).toEqual([]);
  expect(toasts).toEqual([]);
  expect(templateContext(ext).jellyfin).toMatchObject({ userName: 'admin' });
});

test('a new question takes the place of the one before', async () => {
  const first = start('forget');
  await question('confirm');
  const second = start('forget');
  expect(await first).toEqual({ status: 'cancelled' });
  (await question('confirm')).resolve(false);
  expect(await second).toEqual({ status: 'cancelled' });
});

test('a failure says what the extension says', async () => {
  await timber.fail({ path: 'wishes', json: { toast: 5 }, times: 1 });
  const odd = start('forget');
  (await question('confirm')).resolve(true);
  expect(await odd).toEqual({ status: 'done', reply: null });
  const lost = runFlow(ext, { title: 'Odd', request: { path: 'http://elsewhere.local/' } });
  expect(await lost).toEqual({ status: 'failed' });
  expect(toasts).toEqual([
    'Forget on Driftwood: sent to Driftwood',
    `The extension asked for http://elsewhere.local/, which is not on ${timber.url}.`,
  ]);
});

// Tasks

const shown = () => useTasks.getState().tasks.map(({ title, phase }) => `${title} ${phase}`);
const later = async (ms: number) => {
  await vi.advanceTimersByTimeAsync(ms);
  // What was asked at that moment is answered by a real server.
  await new Promise((resolve) => setImmediate(resolve));
};

test('a task is followed to its end, over a restart too, and not by the next user', async () => {
  expect(await start('subtitles')).toMatchObject({ status: 'done' });
  expect(toasts).toEqual([]);
  expect(shown()).toEqual(['Subtitles for Kelp & Co running']);
  // The app starts again: what shows is gone, what was kept isn't.
  useTasks.setState({ tasks: [] });
  resumeTasks();
  resumeTasks();
  expect(shown()).toEqual(['Subtitles for Kelp & Co running']);

  useSessionStore.getState().signIn(admin);
  expect(shown()).toEqual([]);
  resumeTasks();
  expect(shown()).toEqual([]);
  useSessionStore.getState().signIn(family);
  resumeTasks();
  await timber.later(60_000);
  await vi.waitFor(() => expect(shown()).toEqual(['Subtitles for Kelp & Co done']));
  expect(toasts).toEqual(['Subtitles for Kelp & Co: found']);
  useTasks.setState({ tasks: [] });
  resumeTasks();
  expect(shown()).toEqual([]);
});

test('an extension that was removed or turned off is asked after its tasks no more', async () => {
  await start('subtitles');
  setEnabled('driftwood', false);
  expect(shown()).toEqual([]);
  setEnabled('driftwood', true);
  expect(shown()).toEqual(['Subtitles for Kelp & Co running']);
  removeExtension('driftwood');
  followTask(ext, { title: 'Answered late', statusUrl: 'tasks/1' });
  expect(shown()).toEqual([]);
});

test('a task takes the place of the one with its very name, and four silent answers end it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  const task = (id: string) => ({ id, title: id, statusUrl: `tasks/${id}` });
  for (const id of ['job10', 'job1', 'job1']) followTask(ext, task(id));
  expect(shown()).toEqual(['job10 running', 'job1 running']);
  for (let second = 0; second < 9; second++) await later(1000);
  await vi.waitFor(() => expect(shown()).toEqual(['job10 failed', 'job1 failed']));
  expect(toasts).toContain('job1: Lost contact with the extension.');
  await later(11_000);
  expect(shown()).toEqual([]);
  vi.useRealTimers();
});

test('what was kept of tasks is made whole, and forgotten after a day', () => {
  const ref = { statusUrl: 'tasks/1', intervalSeconds: 'soon', title: 5 };
  const stored = [{ extId: 'e', ref, at: 10 }, { extId: 'e', ref: {}, at: 10 }, { ref, at: 10 }, null];
  expect(readSavedTasks(stored)).toEqual([{ extId: 'e', ref: { statusUrl: 'tasks/1', title: '' }, at: 10 }]);

  const task = (at: number, account: string) => ({
    extId: 'e',
    ref: { title: '', statusUrl: `${at}` },
    at,
    account,
  });
  const day = 24 * 3_600_000;
  const saved = [task(0, 'a'), task(1, 'a'), task(2, 'b')];
  const { keep, resume } = tasksToResume(saved, 'a', day);
  expect([keep.length, resume.length]).toEqual([2, 1]);
  let list: SavedTask[] = saved;
  for (let at = 0; at < 25; at++) list = rememberTask(list, task(at, 'a'));
  expect([list.length, list[0]?.at]).toEqual([20, 5]);
});
