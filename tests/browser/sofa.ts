import type { Page, Route, WebSocketRoute } from '@playwright/test';
import type { TogetherHandle } from '../../src/gallery/togetherBench';
import { startAddress } from './forms';
import { look, showTheSame } from './pictures';

declare const together: TogetherHandle;

type Delay = readonly [least: number, most: number];
const wait = ([least, most]: Delay) =>
  new Promise((done) => setTimeout(done, least + Math.random() * (most - least)));

/**
 * The way to the server. Each request, each answer and each message takes a random while, in milliseconds: requests may
 * overtake each other, the socket's messages keep their order.
 */
export class Line {
  private isDown = false;
  private sockets = new Set<WebSocketRoute>();

  private constructor(
    private readonly page: Page,
    private readonly delay: Delay,
  ) {}

  /** To be called before the page is opened. */
  static async to(page: Page, delay: Delay): Promise<Line> {
    const line = new Line(page, delay);
    await page.route(/\/(SyncPlay|GetUtcTime)/, (route) => line.carry(route));
    await page.routeWebSocket(/\/socket/, (socket) => line.connect(socket));
    return line;
  }

  private async carry(route: Route): Promise<void> {
    await wait(this.delay);
    const answer = this.isDown ? null : await route.fetch().catch(() => null);
    await wait(this.delay);
    await (answer && !this.isDown ? route.fulfill({ response: answer }) : route.abort()).catch(() => {});
  }

  private connect(app: WebSocketRoute): void {
    if (this.isDown) {
      void app.close();
      return;
    }
    const server = app.connectToServer();
    this.sockets.add(server);
    this.sockets.add(app);
    const inOrder = (send: (message: string | Buffer) => void) => {
      let last: Promise<unknown> = Promise.resolve();
      return (message: string | Buffer) => {
        const due = wait(this.delay);
        last = last.then(() => due).then(() => this.isDown || send(message));
      };
    };
    app.onMessage(inOrder((message) => server.send(message)));
    server.onMessage(inOrder((message) => app.send(message)));
  }

  async cut(): Promise<void> {
    this.isDown = true;
    await this.page.context().setOffline(true);
    await Promise.all([...this.sockets].map((socket) => socket.close()));
    this.sockets.clear();
  }

  async mend(): Promise<void> {
    this.isDown = false;
    await this.page.context().setOffline(false);
  }
}

/** Somebody who watches together with others, in a browser of his own and signed in. */
export class Sofa {
  constructor(
    readonly page: Page,
    readonly line: Line,
  ) {}

  /** Takes the controls of groups, which stay at hand on every page opened from here. */
  async sitDown(): Promise<this> {
    await this.page.goto(startAddress('phone', '/dev/together'));
    await this.page.waitForFunction('globalThis.together');
    return this;
  }

  group = () => this.page.evaluate(() => together.state().syncplay.group);
  isWaiting = () => this.page.evaluate(() => together.state().waiting);
  create = () => this.page.evaluate(() => together.syncPlay.create(null));
  join = (id: string) => this.page.evaluate((group) => together.syncPlay.join(group), id);
  leave = () => this.page.evaluate(() => together.syncPlay.leave());
  play = (id: string, startSeconds?: number) =>
    this.page.evaluate(
      ([item, seconds]) =>
        together.play(item, seconds === undefined ? {} : { startPositionTicks: seconds * 1e7 }),
      [id, startSeconds] as const,
    );

  seekTo = (seconds: number) => this.page.evaluate((to) => together.seek(to), seconds);

  listen = () =>
    this.page.evaluate(() => {
      const { now, playing, duration } = together.player();
      const next = now?.queue.map(({ Name }) => Name ?? '') ?? [];
      return { song: now?.item.Name ?? undefined, isPlaying: playing, seconds: duration, next };
    });

  look = async () => ({
    ...(await look(this)),
    film: await this.page.evaluate(() => together.player().now?.item.Name),
  });

  /** Counts from now on how often the picture jumps; gives what tells the number. */
  async countJumps(): Promise<() => Promise<number>> {
    const jumps = await this.page.evaluateHandle(() => {
      const seen = { count: 0 };
      document.querySelector('video')?.addEventListener('seeking', () => seen.count++);
      return seen;
    });
    return () => jumps.evaluate(({ count }) => count);
  }
}

export const playTogether = (sofas: readonly Sofa[], within = 120) =>
  showTheSame(sofas, { within, timeout: 30_000 });
