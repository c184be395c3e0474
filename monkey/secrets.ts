import type { ConsoleMessage, Page, Request } from '@playwright/test';
import { savedValues } from './controls';

/** The browser's own notes name the addresses of failed requests. */
const BROWSERS_OWN = /^(Access to|Failed to load|Mixed Content|WebSocket connection)/;

/** Watches that tokens and logins go to no other server, into no log, and are not saved in the clear. */
export class Secrets {
  /** The server that each of them is for. */
  readonly #homes = new Map<string, string>();

  constructor(
    readonly page: Page,
    readonly complain: (text: string) => void,
  ) {
    page.on('request', (request) => this.#follow(request));
    page.on('console', (message) => this.#read(message));
  }

  add(secret: string, server: string): void {
    this.#homes.set(secret, server);
  }

  #in(text: string): string[] {
    return [...this.#homes].flatMap(([secret, server]) => (text.includes(secret) ? [server] : []));
  }

  #follow(request: Request): void {
    const { origin, pathname } = new URL(request.url());
    const told = `${request.headers().authorization} ${decodeURIComponent(request.url())}`;
    for (const server of this.#in(told))
      if (server !== origin) this.complain(`A secret of ${server} went to ${origin}${pathname}`);
  }

  #read(message: ConsoleMessage): void {
    const text = message.text();
    if (!BROWSERS_OWN.test(text) && this.#in(text).length) this.complain(`A secret in the log: ${text}`);
  }

  async checkSaved(): Promise<void> {
    for (const [key, text] of Object.entries(await savedValues(this.page)))
      if (this.#in(text).length) this.complain(`A secret is saved in the clear: ${key}`);
  }
}
