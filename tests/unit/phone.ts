import { vi } from 'vitest';
import type { TransferEvents, TransferRequest, Transfers } from '@/platform/transfers';
import type { Account } from './server';

/** What a server gives for an address, from that byte on. */
export type Served = {
  status?: number;
  headers?: Record<string, string>;
  bytes?: Uint8Array;
  /** The connection breaks at the end of these bytes. */
  breaks?: boolean;
};

const PIECE = 4;
const never = new Promise<never>(() => {});
const later = () => new Promise((resolve) => setTimeout(resolve));

/**
 * A device with a disk, saved values and a network. It can be switched off before any of its writes, and started again:
 * the app then begins anew with what was on the disk.
 */
export class Phone {
  readonly disk = new Map<string, Uint8Array>();
  /** By the store's name, a space and the key. */
  readonly values = new Map<string, string>();
  private run = 0;
  /** How many writes there were since the start. */
  writes = 0;
  private offAt = Number.POSITIVE_INFINITY;
  private whenOff = () => {};
  /** Fails every write to a file for which this is true. */
  isFull: (path: string) => boolean = () => false;
  readonly requests: TransferRequest[] = [];
  /** The titles of the system's notice, one after the other; null when it goes. */
  readonly notices: (string | null)[] = [];

  constructor(private readonly serve: (request: TransferRequest) => Served) {}

  /** Starts the app. Without `offAt` it stays on. */
  async start(account: Account, offAt = Number.POSITIVE_INFINITY) {
    this.run += 1;
    this.writes = 0;
    this.offAt = offAt;
    const off = new Promise<'off'>((resolve) => {
      this.whenOff = () => resolve('off');
    });
    const run = this.run;
    const writes = { isOn: () => run === this.run && this.write(), wait: () => this.waitFor(run) };
    vi.resetModules();
    vi.doMock('@/platform/kv', () => this.kv(writes.isOn));
    vi.doMock('@/platform/files', () => this.files(writes.wait));
    vi.doMock('@/platform/transfers', () => ({ transfers: this.transfers(run, writes.wait) }));
    const { useSessionStore } = await import('@/accounts/session');
    const { api, ...session } = account;
    if (useSessionStore.getState().session?.userId !== session.userId)
      useSessionStore.getState().signIn(session);
    this.writes = 0;
    const store = await import('@/downloads/store');
    const { downloads, startDownloads } = await import('@/downloader/downloads');
    startDownloads();
    return { ...store, downloads, off };
  }

  private write(): boolean {
    this.writes += 1;
    if (this.writes < this.offAt) return true;
    this.run += 1;
    this.whenOff();
    return false;
  }

  private async waitFor(run: number): Promise<void> {
    await later();
    if (run !== this.run || !this.write()) await never;
  }

  private kv(isOn: () => boolean) {
    return {
      kvReady: Promise.resolve(),
      openStore: (name: string) => ({
        getAllKeys: () =>
          [...this.values.keys()].flatMap((key) =>
            key.startsWith(`${name} `) ? key.slice(name.length + 1) : [],
          ),
        getString: (key: string) => this.values.get(`${name} ${key}`),
        set: (key: string, value: string) => {
          if (isOn()) this.values.set(`${name} ${key}`, value);
        },
        remove: (key: string) => {
          if (isOn()) this.values.delete(`${name} ${key}`);
        },
        clearAll() {},
      }),
    };
  }

  private put(path: string, at: number, bytes: Uint8Array): void {
    if (this.isFull(path)) throw new Error('No space left on the disk');
    const old = this.disk.get(path) ?? new Uint8Array();
    const next = new Uint8Array(Math.max(old.length, at + bytes.length));
    next.set(old);
    next.set(bytes, at);
    this.disk.set(path, next);
  }

  private files(wait: () => Promise<void>) {
    const { disk } = this;
    const writeBytes = async (path: string, bytes: Uint8Array) => {
      await wait();
      disk.delete(path);
      this.put(path, 0, bytes);
    };
    return {
      filesReady: Promise.resolve(),
      filesSupported: () => true,
      fileAddress: (path: string) => `file:///documents/${path}`,
      readText: async (path: string) => {
        const bytes = disk.get(path);
        return bytes ? new TextDecoder().decode(bytes) : null;
      },
      writeText: (path: string, text: string) => writeBytes(path, new TextEncoder().encode(text)),
      writeBytes,
      remove: async (path: string) => {
        const inside = [...disk.keys()].filter((it) => it === path || it.startsWith(`${path}/`));
        if (inside.length) await wait();
        for (const it of inside) disk.delete(it);
      },
      move: async (from: string, to: string) => {
        await wait();
        const bytes = disk.get(from);
        if (!bytes) throw new Error(`There is no ${from}.`);
        disk.delete(from);
        disk.set(to, bytes);
      },
      sizeOf: async (path: string) => disk.get(path)?.length ?? 0,
      namesIn: async (path: string) => {
        const names = [...disk.keys()].flatMap((it) =>
          it.startsWith(`${path}/`) ? [it.slice(path.length + 1).split('/')] : [],
        );
        const only = (isFolder: boolean) => [
          ...new Set(names.filter((it) => it.length > 1 === isFolder).map(([name]) => name ?? '')),
        ];
        return { folders: only(true), files: only(false) };
      },
      openFile: async (path: string) => ({
        size: disk.get(path)?.length ?? 0,
        read: async (at: number, length: number) =>
          disk.get(path)?.slice(at, at + length) ?? new Uint8Array(),
        write: async (at: number, bytes: Uint8Array) => {
          await wait();
          this.put(path, at, bytes);
        },
        close: async () => {},
      }),
      diskSpace: async () => null,
    };
  }

  private transfers(run: number, wait: () => Promise<void>): Transfers {
    const open = new Map<string, Served>();
    const listeners: { name: string; listener: (event: never) => void }[] = [];
    const tell = <Name extends keyof TransferEvents>(
      name: Name,
      event: Parameters<TransferEvents[Name]>[0],
    ) => {
      if (run !== this.run || !open.has(event.id)) return;
      for (const it of listeners) if (it.name === name) it.listener(event as never);
    };
    return {
      open: async (request) => {
        this.requests.push(request);
        const served = this.serve(request);
        open.set(request.id, served);
        await later();
        tell('answered', { id: request.id, status: served.status ?? 200, headers: served.headers ?? {} });
      },
      save: async (id, path, at) => {
        const { bytes = new Uint8Array(), breaks } = open.get(id) ?? {};
        try {
          for (let done = 0; done < bytes.length; ) {
            await wait();
            if (!open.has(id)) return;
            if (!done) this.disk.set(path, (this.disk.get(path) ?? new Uint8Array()).slice(0, at));
            const size = Math.ceil(bytes.length / PIECE);
            this.put(path, at + done, bytes.slice(done, done + size));
            done += size;
            tell('progress', { id, bytes: Math.min(done, bytes.length) });
          }
        } catch (error) {
          return tell('failed', { id, message: String(error) });
        }
        if (breaks) tell('failed', { id, message: 'The connection was lost' });
        else tell('saved', { id, bytes: bytes.length });
      },
      close: async (id) => {
        open.delete(id);
        await later();
      },
      setNotice: (notice) => void this.notices.push(notice?.title ?? null),
      addListener: (name, listener) => {
        listeners.push({ name, listener });
        return { remove() {} };
      },
    };
  }
}

/** Answers as a server does for a stored file. */
export function servedFile({ headers }: TransferRequest, bytes: Uint8Array, changedAt = 'yesterday'): Served {
  const from = Number(/^bytes=(\d+)-$/.exec(headers.Range ?? '')?.[1] ?? 0);
  const isRange = from > 0 && [undefined, changedAt].includes(headers['If-Range']);
  const rest = isRange ? bytes.slice(from) : bytes;
  return {
    status: isRange ? 206 : 200,
    headers: {
      'Content-Length': String(rest.length),
      'Last-Modified': changedAt,
      ...(isRange && { 'Content-Range': `bytes ${from}-${bytes.length - 1}/${bytes.length}` }),
    },
    bytes: rest,
  };
}
