import { buildUsers } from '../seed/accounts';
import { buildLibrary, type Size } from '../seed/build';
import { buildHistory } from '../seed/history';
import { Administration } from './admin/administration';
import { md5 } from './ids';
import type { Library } from './library';
import type { Token, User } from './model';
import { UserDataBook } from './userData';

export type ServerOptions = {
  name: string;
  size: Size;
  /** Another text stands for a server that was set up anew: same titles, other ids. */
  installation: string;
};

/** Everything one server remembers. `reset` brings back the seeded state. */
export class ServerState {
  readonly id: string;
  /** Moves the server's clock, for what ends by itself after minutes. */
  clockOffset = 0;
  library!: Library;
  users!: User[];
  userData!: UserDataBook;
  tokens!: Map<string, Token>;
  preferences!: Map<string, Record<string, unknown>>;
  quickConnect = true;
  readonly admin = new Administration(this);

  constructor(readonly options: ServerOptions) {
    this.id = md5(`server ${this.#key}`);
    this.reset();
  }

  get #key() {
    return `${this.options.name}${this.options.installation}`;
  }

  reset() {
    const whole = this.options.name !== 'Barn';
    this.users = buildUsers(this.#key, whole);
    this.library = buildLibrary(this.#key, whole, this.options.size, this.users);
    const userData = new UserDataBook();
    buildHistory(this.library, this.users, (user, item, data) => userData.change(user.id, item.id, data));
    this.userData = userData;
    this.tokens = new Map();
    this.preferences = new Map();
    this.quickConnect = true;
    this.clockOffset = 0;
    this.admin.reset();
  }

  now() {
    return Date.now() + this.clockOffset;
  }

  user(id: string | undefined): User | undefined {
    return this.users.find((user) => user.id === id);
  }
}
