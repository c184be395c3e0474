import { move, remove, sizeOf } from '@/platform/files';
import { type TransferEvents, transfers } from '@/platform/transfers';
import { NOT_THEIRS } from './failureText';
import {
  type Headers,
  isNoMedia,
  lengthOf,
  type ResumeHint,
  rangeAnswer,
  rangeHeaders,
  validatorOf,
} from './ranges';

export type EngineStart = {
  id: string;
  url: string;
  headers: Headers;
  /** Below the documents folder. The file has this name only once it is whole. */
  path: string;
  /** To go on from the bytes that are there. */
  resume?: ResumeHint;
};

export type EngineListener = {
  /** Called before any byte of this answer is stored. */
  onBegin(id: string, expectedBytes: number | null, validator: string | null): void;
  onProgress(id: string, bytesDone: number, bytesTotal: number | null): void;
  /** All bytes are there. Called before the file gets its name, so that a later start knows it by its size. */
  onWhole(id: string, bytes: number): void;
  onDone(id: string): void;
  /** `status` is the server's, or 0. `isFurther`: it went on from earlier bytes, and brought more. */
  onError(id: string, message: string, status: number, isFurther: boolean): void;
};

type Task = {
  request: EngineStart;
  /** Of the transfer under way. */
  transfer: string | null;
  /** Where this answer goes in the file, and how long the file will be. */
  offset: number;
  total: number | null;
  isFurther: boolean;
};

/** What an unfinished file is called. */
export const partOf = (path: string): string => `${path}.part`;

const textOf = (error: unknown) => (error instanceof Error ? error.message : '');

/**
 * Fetches files, each by its item's id, and goes on where an earlier try ended. Whatever it waits for, the download may
 * have been stopped or begun anew meanwhile: only the transfer that is still the task's own may go on.
 */
export class DownloadEngine {
  private tasks = new Map<string, Task>();
  private count = 0;

  /** `isTheirs`: whether an address is still that of the download's server. */
  constructor(
    private readonly listener: EngineListener,
    private readonly isTheirs: (id: string, url: string) => boolean,
  ) {
    transfers?.addListener('answered', (it) => this.onTask(it.id, (id, task) => this.answered(id, task, it)));
    transfers?.addListener('progress', ({ id: transfer, bytes }) =>
      this.onTask(transfer, (id, task) => {
        task.isFurther ||= task.offset > 0 && bytes > 0;
        listener.onProgress(id, task.offset + bytes, task.total);
      }),
    );
    transfers?.addListener('saved', ({ id: transfer, bytes }) =>
      this.onTask(transfer, (id, task) => this.saved(id, task, task.offset + bytes)),
    );
    transfers?.addListener('failed', ({ id: transfer, message }) =>
      this.onTask(transfer, (id, task) => this.fail(id, task, message)),
    );
  }

  /** Is there something to resume? */
  has(id: string): boolean {
    return this.tasks.has(id);
  }

  async start(request: EngineStart): Promise<void> {
    const { id } = request;
    const before = this.tasks.get(id);
    const task: Task = { request, transfer: null, offset: 0, total: null, isFurther: false };
    this.tasks.set(id, task);
    if (before) await this.close(before);
    if (this.tasks.get(id) === task) await this.launch(id, task);
  }

  /** The bytes stay. */
  async pause(id: string): Promise<void> {
    const task = this.tasks.get(id);
    if (task) await this.close(task);
  }

  /** False when the download has to be started anew. */
  resume(id: string): boolean {
    const task = this.tasks.get(id);
    if (!task || !this.isTheirs(id, task.request.url)) return false;
    if (!task.transfer) void this.launch(id, task);
    return true;
  }

  /** Forgets the download. */
  async stop(id: string): Promise<void> {
    const task = this.tasks.get(id);
    this.tasks.delete(id);
    if (task) await this.close(task);
  }

  /** Asks the server again for a download from which nothing more comes. */
  async nudge(id: string): Promise<void> {
    await this.pause(id);
    const task = this.tasks.get(id);
    if (task && !this.resume(id)) this.fail(id, task, 'The connection was lost');
  }

  private async close(task: Task): Promise<void> {
    const { transfer } = task;
    task.transfer = null;
    if (transfer) await transfers?.close(transfer);
  }

  private onTask(transfer: string, act: (id: string, task: Task) => unknown): void {
    for (const [id, task] of this.tasks)
      if (task.transfer === transfer)
        Promise.resolve(act(id, task)).catch((error: unknown) => {
          if (task.transfer === transfer) this.fail(id, task, textOf(error));
        });
  }

  private async launch(id: string, task: Task): Promise<void> {
    this.count += 1;
    const transfer = `${this.count} ${id}`;
    task.transfer = transfer;
    task.isFurther = false;
    const isCurrent = () => this.tasks.get(id) === task && task.transfer === transfer;
    const { url, headers, path, resume } = task.request;
    const part = partOf(path);
    try {
      const size = resume ? await sizeOf(part) : 0;
      if (!isCurrent()) return;
      const expected = resume?.expectedBytes || null;
      if (size > 0 && size === expected) return await this.saved(id, task, size);
      // More than there can be: bytes of another file.
      task.offset = expected && size > expected ? 0 : size;
      task.total = expected;
      if (!task.offset) await remove(part);
      if (!isCurrent()) return;
      transfers?.open({
        id: transfer,
        url,
        headers: task.offset ? rangeHeaders(headers, task.offset, resume?.validator ?? null) : headers,
      });
    } catch (error) {
      if (isCurrent()) this.fail(id, task, textOf(error));
    }
  }

  private async answered(
    id: string,
    task: Task,
    answer: Parameters<TransferEvents['answered']>[0],
  ): Promise<void> {
    const { status, headers } = answer;
    const part = partOf(task.request.path);
    if (status === 416 && task.offset) return this.restart(id, task);
    if (status < 200 || status > 299) return this.fail(id, task, `HTTP ${status}`, status);
    if (isNoMedia(headers)) return this.fail(id, task, NOT_THEIRS);
    if (task.offset) {
      const found = rangeAnswer(answer, task.offset, task.total);
      if (found.kind === 'mismatch') return this.restart(id, task);
      if (found.kind === 'append') task.total = found.total;
      else {
        // Gone before anybody notes down what the new file is known by.
        await remove(part);
        task.offset = 0;
      }
    }
    if (!task.offset) task.total = lengthOf(headers);
    if (task.transfer !== answer.id) return;
    const validator = validatorOf(headers);
    task.request = { ...task.request, resume: { expectedBytes: task.total, validator } };
    this.listener.onBegin(id, task.total, validator);
    transfers?.save(answer.id, part, task.offset);
  }

  /** The server has another file by now. */
  private async restart(id: string, task: Task): Promise<void> {
    await this.close(task);
    if (this.tasks.get(id) !== task || task.transfer) return;
    task.request = { ...task.request, resume: undefined };
    await this.launch(id, task);
  }

  private async saved(id: string, task: Task, size: number): Promise<void> {
    const { transfer } = task;
    if (task.total !== null && size < task.total) return this.fail(id, task, 'The connection was lost');
    const { path } = task.request;
    if (size > 0) {
      // A full device may keep less than it took.
      if ((await sizeOf(partOf(path))) < size) return this.fail(id, task, 'No space left on the device');
      if (this.tasks.get(id) !== task) return;
      this.listener.onWhole(id, size);
      await move(partOf(path), path);
    }
    if (this.tasks.get(id) !== task) return;
    this.tasks.delete(id);
    if (transfer) void transfers?.close(transfer);
    this.listener.onDone(id);
  }

  /** What has arrived stays for the next try. */
  private fail(id: string, task: Task, message: string, status = 0): void {
    this.tasks.delete(id);
    void this.close(task);
    this.listener.onError(id, message, status, task.isFurther);
  }
}
