import { expect, type Page, type Request } from '@playwright/test';
import { startAddress } from './forms';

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
type Logged = { method: string; path: string; status: number; query: Record<string, string> };

/** The video session alone, on the page that shows what it does, beside the server's own account of it. */
export class Player {
  /** What the app says to the server of its playback, in order, with positions in seconds. */
  readonly reports: string[] = [];
  /** All that the browser's console showed. */
  readonly console: string[] = [];

  constructor(
    readonly page: Page,
    readonly server: string,
    readonly token: string,
    readonly userId: string,
  ) {
    page.on('console', (message) => this.console.push(message.text()));
    page.on('request', (request) => this.note(request));
  }

  private note(request: Request) {
    const path = /\/Sessions\/Playing(\/\w+)?$/.exec(request.url());
    if (!path || request.method() !== 'POST') return;
    const { ItemId, PositionTicks, IsPaused } = request.postDataJSON();
    const step = { '/Stopped': 'stop', '/Progress': 'progress' }[path[1] ?? ''] ?? 'start';
    const paused = IsPaused ? ' paused' : '';
    this.reports.push(`${step} ${ItemId.slice(0, 4)} ${Math.round(PositionTicks / 1e7)}${paused}`);
  }

  async api<T>(path: string, init?: { method?: string; body?: unknown }): Promise<T> {
    const response = await fetch(`${this.server}${path}`, {
      method: init?.method,
      headers: { Authorization: `MediaBrowser Token="${this.token}"`, 'Content-Type': 'application/json' },
      body: init?.body === undefined ? undefined : JSON.stringify(init.body),
    });
    const text = await response.text();
    return JSON.parse(text || 'null');
  }

  async find(name: string): Promise<string> {
    const query = new URLSearchParams({
      userId: this.userId,
      recursive: 'true',
      searchTerm: name,
      limit: '1',
    });
    const { Items } = await this.api<{ Items: { Id: string }[] }>(`/Items?${query}&includeItemTypes=Movie`);
    return Items[0]?.Id ?? '';
  }

  leaveAt = (id: string, seconds: number) =>
    this.api(`/UserItems/${id}/UserData?userId=${this.userId}`, {
      method: 'POST',
      body: { PlaybackPositionTicks: seconds * 1e7 },
    });

  /** Where the server has the user in this title, in seconds. */
  async savedAt(id: string): Promise<number> {
    const item = await this.api<{ UserData: { PlaybackPositionTicks: number } }>(
      `/Items/${id}?userId=${this.userId}`,
    );
    return item.UserData.PlaybackPositionTicks / 1e7;
  }

  async log(path: RegExp): Promise<Logged[]> {
    return (await this.api<Logged[]>('/sandbox/requests')).filter((request) => path.test(request.path));
  }
  fail = (fault: object) => this.api('/sandbox/faults', { method: 'POST', body: fault });
  heal = () => this.api('/sandbox/faults', { method: 'DELETE' });

  async open(...names: string[]): Promise<string[]> {
    const ids = await Promise.all(names.map((name) => this.find(name)));
    await this.page.goto(startAddress('phone', `/dev/player?ids=${ids}`));
    return ids;
  }

  press = (name: string | RegExp) => this.page.getByRole('button', { name }).first().click();
  facts = async (): Promise<Facts> => JSON.parse(await this.page.getByTestId('facts').innerText());
  /** Waits until the player shows these facts. */
  shows = (facts: Partial<Facts>) =>
    expect.poll(this.facts, { timeout: 20_000 }).toEqual(expect.objectContaining(facts));
  plays = (item: string, method: string) => this.shows({ item, method, status: 'ready', playing: true });
  source = () => this.page.locator('video').evaluate((video: HTMLVideoElement) => video.currentSrc);
  /** Where the picture itself stands. */
  time = () => this.page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime);
}
