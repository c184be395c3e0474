import type { TransferEvents, TransferRequest } from '../transfers';
import { fileAt } from './folder';

// Fetches into files, and writes in the middle of them. Only a worker can do that in place: the page would copy the whole
// file first, and lose the copy with its tab.

export type Order =
  | { open: TransferRequest }
  | { save: string; names: string[]; at: number }
  | { close: string }
  | { write: number; names: string[]; at: number; bytes: Uint8Array };

type Told = Pick<TransferEvents, 'answered' | 'progress' | 'saved' | 'failed'>;
export type Report =
  | { [Name in keyof Told]: { name: Name; event: Parameters<Told[Name]>[0] } }[keyof Told]
  | { closed: string }
  | { written: number; failure?: string };

/** Not yet in TypeScript's list. */
type SyncFile = {
  truncate(size: number): void;
  write(bytes: Uint8Array, options: { at: number }): number;
  flush(): void;
  close(): void;
};

const PROGRESS_MS = 1000;
/** A fast server would otherwise keep the other downloads, and the page's orders, waiting until its file is whole. */
const MOST_AT_ONCE_MS = 20;
const NO_SPACE = 'No space left on the disk';
const tell = (report: Report) => postMessage(report);

type Task = { abort: AbortController; answer?: Response; ended: Promise<void> };
const tasks = new Map<string, Task>();

async function withFile<T>(names: string[], work: (file: SyncFile) => Promise<T> | T): Promise<T> {
  const handle = (await fileAt(names, true)) as FileSystemFileHandle & {
    createSyncAccessHandle(): Promise<SyncFile>;
  };
  const file = await handle.createSyncAccessHandle();
  try {
    return await work(file);
  } finally {
    file.close();
  }
}

/** A full disk writes less than it was given. */
function put(file: SyncFile, bytes: Uint8Array, at: number): void {
  if (file.write(bytes, { at }) < bytes.length) throw new Error(NO_SPACE);
}

function reasonOf(error: unknown): string {
  if (error instanceof DOMException && error.name === 'QuotaExceededError') return NO_SPACE;
  // That's all a browser says of a network.
  if (error instanceof TypeError) return 'The connection was lost';
  return error instanceof Error ? error.message : '';
}

function attempt(id: string, task: Task, work: () => Promise<void>): void {
  task.ended = work().catch((error: unknown) => {
    if (!task.abort.signal.aborted) tell({ name: 'failed', event: { id, message: reasonOf(error) } });
  });
}

function open({ id, url, headers }: TransferRequest): void {
  const task: Task = { abort: new AbortController(), ended: Promise.resolve() };
  tasks.set(id, task);
  attempt(id, task, async () => {
    const answer = await fetch(url, { headers, signal: task.abort.signal, cache: 'no-store' });
    task.answer = answer;
    const event = { id, status: answer.status, headers: Object.fromEntries(answer.headers) };
    tell({ name: 'answered', event });
  });
}

function save(id: string, names: string[], at: number): void {
  const task = tasks.get(id);
  const reader = task?.answer?.body?.getReader();
  if (!task || !reader) return;
  attempt(id, task, async () => {
    const bytes = await withFile(names, async (file) => {
      file.truncate(at);
      let stored = 0;
      let toldAt = performance.now();
      let restedAt = toldAt;
      for (let read = await reader.read(); !read.done; read = await reader.read()) {
        put(file, read.value, at + stored);
        stored += read.value.length;
        if (performance.now() - restedAt > MOST_AT_ONCE_MS) {
          await new Promise((resolve) => setTimeout(resolve));
          restedAt = performance.now();
        }
        if (performance.now() - toldAt < PROGRESS_MS) continue;
        toldAt = performance.now();
        tell({ name: 'progress', event: { id, bytes: stored } });
      }
      file.flush();
      return stored;
    });
    if (!task.abort.signal.aborted) tell({ name: 'saved', event: { id, bytes } });
  });
}

async function close(id: string): Promise<void> {
  const task = tasks.get(id);
  tasks.delete(id);
  task?.abort.abort();
  await task?.ended;
  tell({ closed: id });
}

addEventListener('message', ({ data }: MessageEvent<Order>) => {
  if ('open' in data) open(data.open);
  else if ('save' in data) save(data.save, data.names, data.at);
  else if ('close' in data) void close(data.close);
  else {
    const { write, names, at, bytes } = data;
    withFile(names, (file) => {
      put(file, bytes, at);
      file.flush();
    }).then(
      () => tell({ written: write }),
      (error: unknown) => tell({ written: write, failure: reasonOf(error) }),
    );
  }
});
