import { expect, type Page, type Request } from '@playwright/test';
import { startAddress } from './forms';
import type { ServerAccess } from './serverAccess';

type Facts = {
  status: string;
  error: string | null;
  playing: boolean;
  position: number;
  item?: string;
  method?: string;
  audio?: number;
  subtitle?: number | null;
  burned?: boolean;
  reasons?: string;
  cue?: string[];
};

/** The video session alone, on the page that shows what it does. */
export class VideoPage {
  /** What the app says to the server of its playback, in order, with positions in seconds. */
  readonly reports: string[] = [];
  readonly console: string[] = [];

  constructor(
    readonly page: Page,
    readonly server: ServerAccess,
  ) {
    page.on('console', (message) => this.console.push(message.text()));
    page.on('request', (request) => this.note(request));
  }

  private note(request: Request) {
    const path = /\/Sessions\/Playing(\/\w+)?$/.exec(request.url());
    if (!path || request.method() !== 'POST') return;
    const { ItemId, PositionTicks, IsPaused } = request.postDataJSON();
    const step = { '/Stopped': 'stop', '/Progress': 'progress' }[path[1] ?? ''] ?? 'start';
    this.reports.push(`${step} ${ItemId} ${Math.round(PositionTicks / 1e7)}${IsPaused ? ' paused' : ''}`);
  }

  /** With buttons for these films; gives their ids. */
  async open(...films: string[]): Promise<string[]> {
    const ids = await Promise.all(films.map((name) => this.server.findFilm(name)));
    await this.page.goto(startAddress('phone', `/dev/player?ids=${ids}`));
    return ids;
  }

  /** From there it goes on, in seconds. */
  leaveAt = (id: string | undefined, seconds: number) =>
    this.server.ask(`/UserItems/${id}/UserData`, {
      method: 'POST',
      body: { PlaybackPositionTicks: seconds * 1e7 },
    });

  press = (name: string | RegExp) => this.page.getByRole('button', { name }).first().click();
  facts = async (): Promise<Facts> => JSON.parse(await this.page.getByTestId('facts').innerText());
  shows = (facts: Partial<Facts>) =>
    expect.poll(this.facts, { timeout: 20_000 }).toEqual(expect.objectContaining(facts));
  plays = (item: string, method: string) => this.shows({ item, method, status: 'ready', playing: true });
  showsSubtitle = () =>
    expect.poll(async () => (await this.facts()).cue?.length, { timeout: 20_000 }).toBeGreaterThan(0);

  source = () => this.page.locator('video').evaluate((video: HTMLVideoElement) => video.currentSrc);
  /** Where the picture itself stands. */
  time = () => this.page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime);
  loadedFrom = () =>
    this.page.locator('video').evaluate(({ buffered }: HTMLVideoElement) => buffered.start(0));
}
