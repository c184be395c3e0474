/*
 * Plays several signed-in clients against a server, so that its session list has something to show
 * and to control. A guest signs in, picks a title, opens a socket and reports playback; from then
 * on a timer sends progress and socket messages change what it does. The current report is the
 * shared state: the timer, the commands and a reconnect all work from it, and null means that
 * nothing plays. The returned function has to be called to end the guests.
 */
import type {
  BaseItemDto,
  PlaybackProgressInfo,
  PlayMethod,
  UserDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { WebSocket } from 'ws';

// People who use a server of the sandbox by themselves, so that there is somebody to look after. They are clients like
// any other: what an administrator sees of them and does to them goes through the server.

const REPORT_MS = 10_000;
const RETURN_MS = 3000;
/**
 * Ticks in a second.
 */
const TICKS = 10_000_000;

/** Takes the picture only converted, and in a low quality. */
const WEAK = {
  MaxStreamingBitrate: 3_000_000,
  DirectPlayProfiles: [],
  TranscodingProfiles: [
    {
      Container: 'ts',
      Type: 'Video',
      VideoCodec: 'h264',
      AudioCodec: 'aac',
      Protocol: 'hls',
      Context: 'Streaming',
    },
  ],
};

/** A server that is gone is no news for them. */
const quietly = (work: Promise<unknown>) => void work.catch(() => {});

type Plan = {
  user: string;
  device: string;
  app: string;
  /** What plays: a kind of item and its name. */
  title?: [type: string, name: string];
  /**
   * DirectPlay unless given; Transcode makes the guest really fetch a converted piece before it
   * reports.
   */
  method?: PlayMethod;
  paused?: boolean;
  minutes?: number;
};

/**
 * One guest each: converted video, paused music, an episode of any name, and one who is signed in
 * but plays nothing.
 */
const PLANS: Plan[] = [
  {
    user: 'family',
    device: 'Living room TV',
    app: 'Quorvane',
    title: ['Movie', 'Arcadia Drowned'],
    method: 'Transcode',
    minutes: 43,
  },
  {
    user: 'admin',
    device: 'Old phone',
    app: 'Quorvane',
    title: ['Audio', 'Eleven Oranges'],
    paused: true,
    minutes: 1,
  },
  { user: 'family', device: 'Laptop', app: 'Jellyfin Web', title: ['Episode', ''], minutes: 5 },
  { user: 'family', device: 'Bedroom tablet', app: 'Quorvane' },
];

class Guest {
  #token = '';
  #report: PlaybackProgressInfo | null = null;
  /**
   * When the position in the report was last right; time since then is added by #tell.
   */
  #since = Date.now();
  #reporting?: NodeJS.Timeout;
  #socket?: WebSocket;
  #isGone = false;

  constructor(
    readonly url: string,
    readonly plan: Plan,
  ) {}

  /**
   * The device id comes from the device name, so "Old phone" becomes "old-phone" and stays the
   * same at every visit. The status is not looked at: an empty answer gives null, and one that is
   * not JSON rejects.
   */
  async #ask<T>(method: string, path: string, body?: object): Promise<T> {
    const { app, device } = this.plan;
    const id = device.replace(/ /g, '-').toLowerCase();
    const who = `Client="${app}", Device="${device}", DeviceId="${id}", Version="1.4.0", Token="${this.#token}"`;
    const answer = await fetch(`${this.url}${path}`, {
      method,
      headers: { Authorization: `MediaBrowser ${who}`, 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    return JSON.parse((await answer.text()) || 'null');
  }

  /**
   * The order counts: the token is needed for all later requests, and the report must be ready
   * before connecting, because #connect starts playback from it.
   */
  async arrive() {
    const { user, title } = this.plan;
    const signIn = { Username: user, Pw: user };
    const { AccessToken, User } = await this.#ask<{ AccessToken: string; User: UserDto }>(
      'POST',
      '/Users/AuthenticateByName',
      signIn,
    );
    this.#token = AccessToken;
    if (title) this.#report = await this.#choose(title, User.Id ?? '');
    await this.#connect();
  }

  /** Comes back after a restart, but not once it was signed out. */
  async #connect() {
    // Replacing "http" also turns https into wss.
    const socket = new WebSocket(`${this.url.replace('http', 'ws')}/socket?ApiKey=${this.#token}`);
    this.#socket = socket;
    socket.on('message', (data) => this.#hear(JSON.parse(data.toString())));
    socket.on('error', ({ message }) => {
      // A refused handshake ends in its status code. After 401 or 403 the guest counts as gone,
      // and since the error comes before the close, the handler below no longer tries again.
      this.#isGone ||= / 40[13]$/.test(message);
    });
    socket.on('close', () => {
      if (!this.#isGone) setTimeout(() => quietly(this.#connect()), RETURN_MS).unref();
    });
    // Resolves on whichever comes first. A failed attempt ends quietly here, as the close handler
    // has already planned the next one.
    if (!(await new Promise((done) => socket.on('open', () => done(true)).on('close', () => done(false)))))
      return;
    await this.#ask('POST', '/Sessions/Capabilities/Full', {
      PlayableMediaTypes: ['Video', 'Audio'],
      SupportedCommands: ['DisplayMessage'],
      SupportsMediaControl: true,
    });
    // After a reconnect this resumes at the last reported position; the time away is not counted.
    if (this.#report) await this.#play(this.#report);
  }

  leave() {
    // Set before the socket closes, or the close handler would bring the guest back.
    this.#isGone = true;
    clearInterval(this.#reporting);
    this.#socket?.close();
  }

  /**
   * Takes the first match. The start comes from the plan: 43 minutes are 43 × 60 × 10,000,000, or
   * 25,800,000,000 ticks.
   */
  async #choose([type, name]: [string, string], userId: string): Promise<PlaybackProgressInfo> {
    const { method = 'DirectPlay', paused = false, minutes = 0 } = this.plan;
    const query = `recursive=true&limit=1&userId=${userId}&includeItemTypes=${type}&searchTerm=${name}`;
    const { Items } = await this.#ask<{ Items: BaseItemDto[] }>('GET', `/Items?${query}`);
    const ItemId = Items[0]?.Id;
    const PlaySessionId = method === 'Transcode' ? await this.#convert(ItemId ?? '', userId) : undefined;
    const PositionTicks = minutes * 60 * TICKS;
    return { ItemId, PlaySessionId, PlayMethod: method, IsPaused: paused, PositionTicks, CanSeek: true };
  }

  async #play(report: PlaybackProgressInfo) {
    this.#report = report;
    this.#since = Date.now();
    // Drops the timer of the title before, so that only one reports at a time.
    clearInterval(this.#reporting);
    this.#reporting = setInterval(() => quietly(this.#tell()), REPORT_MS).unref();
    await this.#ask('POST', '/Sessions/Playing', report);
  }

  /** Asks for a first piece, as a player does. */
  async #convert(itemId: string, userId: string) {
    const path = `/Items/${itemId}/PlaybackInfo?userId=${userId}`;
    const info = await this.#ask<{ PlaySessionId: string; MediaSources: { TranscodingUrl: string }[] }>(
      'POST',
      path,
      { DeviceProfile: WEAK, EnableDirectPlay: false },
    );
    let next = new URL(info.MediaSources[0]?.TranscodingUrl ?? '', this.url);
    // A playlist may lead to another playlist. Each round takes the first line that is neither
    // empty nor a comment and resolves it against the list it came from, until the address is that
    // of a media piece.
    while (/\.m3u8$/.test(next.pathname)) {
      const list = await (await fetch(next)).text();
      next = new URL(list.split('\n').find((line) => line && !line.startsWith('#')) ?? '', next);
    }
    await (await fetch(next)).arrayBuffer();
    return info.PlaySessionId;
  }

  async #tell(change: PlaybackProgressInfo = {}) {
    if (!this.#report) return;
    const now = Date.now();
    // Judged by the state before the change, so the seconds up to a pause still count and those
    // spent paused do not. After 10.4 seconds of play it adds 10 seconds, or 100,000,000 ticks.
    const passed = this.#report.IsPaused ? 0 : Math.floor((now - this.#since) / 1000) * TICKS;
    this.#report = { ...this.#report, ...change, PositionTicks: (this.#report.PositionTicks ?? 0) + passed };
    this.#since = now;
    await this.#ask('POST', '/Sessions/Playing/Progress', this.#report);
  }

  #hear({ MessageType, Data }: { MessageType: string; Data?: { Command?: string; ItemIds?: string[] } }) {
    const [ItemId] = Data?.ItemIds ?? [];
    if (MessageType === 'Play' && ItemId)
      quietly(this.#play({ ItemId, PlayMethod: 'DirectPlay', CanSeek: true }));
    if (MessageType !== 'Playstate') return;
    if (Data?.Command === 'Pause') quietly(this.#tell({ IsPaused: true }));
    if (Data?.Command === 'Unpause') quietly(this.#tell({ IsPaused: false }));
    if (Data?.Command !== 'Stop' || !this.#report) return;
    const last = this.#report;
    // Cleared before the request goes out, so that a tick of the timer, which keeps running, finds
    // nothing to report after the stop.
    this.#report = null;
    quietly(this.#ask('POST', '/Sessions/Playing/Stopped', last));
  }
}

/** Gives what sends them home. */
export async function inviteGuests(url: string): Promise<() => void> {
  const guests = PLANS.map((plan) => new Guest(url, plan));
  // Waits until every guest has arrived; if one cannot sign in, the whole invitation rejects.
  await Promise.all(guests.map((guest) => guest.arrive()));
  return () => {
    for (const guest of guests) guest.leave();
  };
}
