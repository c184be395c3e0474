const CLIENT = 'MediaBrowser Client="Test", Device="Test", DeviceId="test", Version="1"';

/** A server of the sandbox, asked past the app. */
export class ServerAccess {
  private constructor(
    readonly url: string,
    private readonly token: string,
    private readonly userId: string,
  ) {}

  static async signIn(url: string, name = 'admin', password = name): Promise<ServerAccess> {
    const response = await fetch(`${url}/Users/AuthenticateByName`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: CLIENT },
      body: JSON.stringify({ Username: name, Pw: password }),
    });
    const { AccessToken, User } = await response.json();
    return new ServerAccess(url, AccessToken, User.Id);
  }

  async ask<T>(path: string, { method, body }: { method?: string; body?: unknown } = {}): Promise<T> {
    const response = await fetch(`${this.url}${path}${path.includes('?') ? '&' : '?'}userId=${this.userId}`, {
      method,
      headers: { Authorization: `${CLIENT}, Token="${this.token}"`, 'Content-Type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    return JSON.parse((await response.text()) || 'null');
  }

  findFilm = (name: string): Promise<string> => this.find('Movie', name);

  async find(type: string, name: string): Promise<string> {
    const query = new URLSearchParams({ searchTerm: name, includeItemTypes: type, recursive: 'true' });
    const { Items } = await this.ask<{ Items: { Id: string }[] }>(`/Items?${query}`);
    const [item] = Items;
    if (!item) throw new Error(`The server has no ${type} ${name}.`);
    return item.Id;
  }

  async findLibrary(name: string): Promise<string> {
    const { Items } = await this.ask<{ Items: { Id: string; Name: string }[] }>('/UserViews');
    const library = Items.find((it) => it.Name === name);
    if (!library) throw new Error(`The server has no library ${name}.`);
    return library.Id;
  }
}
