import type { Order, Report } from './fileWorker';
import { form } from './form';

// The page's side of the worker that writes files.

/** Each form of device has a folder of its own. */
export const FOLDER = form.model.replace(/\W+/g, '-');

type Listener = (report: Report) => void;
const listeners = new Set<Listener>();
let worker: Worker | undefined;

export function order(it: Order): void {
  if (!worker) {
    worker = new Worker(new URL('./fileWorker', location.href));
    worker.onmessage = ({ data }: MessageEvent<Report>) => {
      for (const listener of [...listeners]) listener(data);
    };
  }
  worker.postMessage(it);
}

export const onReport = (listener: Listener): void => void listeners.add(listener);

/** Resolved with the first report that the listener takes. */
export function orderAnswer(it: Order, takes: (report: Report) => boolean): Promise<void> {
  return new Promise((resolve, reject) => {
    const listener: Listener = (report) => {
      if (!takes(report)) return;
      listeners.delete(listener);
      if ('failure' in report && report.failure !== undefined) reject(new Error(report.failure));
      else resolve();
    };
    listeners.add(listener);
    order(it);
  });
}
