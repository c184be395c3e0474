import { EventEmitter } from 'node:events';
import type { WebSocket } from 'ws';
import { isAdministrator } from '../access';
import { randomId } from '../ids';
import type { User } from '../model';
import type { Tasks } from './tasks';

type Feed = 'ScheduledTasksInfo' | 'ActivityLogEntry';

/** What a socket hears of tasks and the activity log after it has asked for it: nothing before something changes. */
export class Feeds {
  #news = new EventEmitter().setMaxListeners(0);

  constructor(readonly tasks: () => Tasks) {}

  /** Minor news wait until the listener's shortest gap is over, and are dropped before. */
  tell(feed: Feed, minor = false) {
    this.#news.emit(feed, minor);
  }

  serve(socket: WebSocket, user: User) {
    const running = new Map<string, () => void>();
    const stop = (feed: string) => {
      running.get(feed)?.();
      running.delete(feed);
    };
    socket.on('close', () => {
      for (const feed of [...running.keys()]) stop(feed);
    });
    socket.on('message', (data) => {
      const [, feed, begins, gap] =
        /"MessageType":\s*"(ScheduledTasksInfo|ActivityLogEntry)(Start|Stop)"(?:.*"Data":\s*"\d+,(\d+))?/.exec(
          data.toString(),
        ) ?? [];
      if (!feed) return;
      stop(feed);
      if (begins === 'Stop' || (feed === 'ActivityLogEntry' && !isAdministrator(user))) return;
      let last = 0;
      const send = (minor: boolean) => {
        if (minor && Date.now() - last < Number(gap ?? 0)) return;
        last = Date.now();
        // The log's entries have to be read anew: the list is always empty.
        const Data = feed === 'ScheduledTasksInfo' ? this.tasks().visible : [];
        socket.send(JSON.stringify({ MessageId: randomId(), Data, MessageType: feed }));
      };
      this.#news.on(feed, send);
      running.set(feed, () => this.#news.off(feed, send));
    });
  }
}
