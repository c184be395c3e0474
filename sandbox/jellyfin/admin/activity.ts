import type { ActivityLogEntry } from '@jellyfin/sdk/lib/generated-client/models';
import { dateText } from '../ids';
import { EMPTY_ID, type Item, type User } from '../model';
import { answer, queryOf } from '../request';
import type { Routes } from '../routes';
import type { ServerState } from '../state';
import type { Attendee } from './attendance';

const ADDRESS = 'IP address: 127.0.0.1';
const ERRORS = ['AuthenticationFailed', 'UserLockedOut'];

/** Sentences about what people did. Changed rights and tasks never stand in it. */
export class ActivityLog {
  #entries: (ActivityLogEntry & { at: number })[] = [];
  #last = 0;
  /** While it is set, nothing is written down. */
  deaf = false;

  constructor(
    readonly state: ServerState,
    readonly onEntry: (entry: ActivityLogEntry) => void,
  ) {}

  reset() {
    this.#entries = [];
    this.#last = 0;
  }

  add(
    Type: string,
    Name: string,
    more: { by?: string; ShortOverview?: string; ItemId?: string } = {},
    past?: number,
  ) {
    if (this.deaf) return;
    const at = past ?? this.state.now();
    const { by: UserId = EMPTY_ID, ...facts } = more;
    const Severity = ERRORS.includes(Type) ? 'Error' : 'Information';
    const entry = {
      Id: ++this.#last,
      Name,
      ...facts,
      Type,
      Date: dateText(at),
      UserId,
      Severity,
      at,
    } as const;
    this.#entries.unshift(entry);
    if (past === undefined) this.onEntry(entry);
  }

  signedIn(user: User, byCode = false) {
    const ShortOverview = byCode ? 'IP address: ' : ADDRESS;
    this.add('AuthenticationSucceeded', `${user.name} successfully authenticated`, {
      by: user.id,
      ShortOverview,
    });
  }

  /** A wrong password; it counts, and from the limit on each one is told, though the door stays open. */
  refused(user: User, signingIn: boolean) {
    const { policy } = user;
    policy.InvalidLoginAttemptCount = (policy.InvalidLoginAttemptCount ?? 0) + 1;
    const limit = policy.LoginAttemptsBeforeLockout ?? -1;
    if (limit > 0 && policy.InvalidLoginAttemptCount >= limit)
      this.add('UserLockedOut', `User ${user.name} has been locked out`, { by: user.id });
    if (signingIn)
      this.add('AuthenticationFailed', `Failed login attempt from ${user.name}`, { ShortOverview: ADDRESS });
  }

  came({ userId, name, device }: Attendee) {
    this.add('SessionStarted', `${name} is online from ${device}`, { by: userId, ShortOverview: ADDRESS });
  }

  left({ userId, name, device }: Attendee) {
    this.add('SessionEnded', `${name} has disconnected from ${device}`, {
      by: userId,
      ShortOverview: ADDRESS,
    });
  }

  plays(userId: string, item: Item, device: string, begins: boolean, at?: number) {
    const { library } = this.state;
    const from = item.artists?.[0] ?? item.albumArtist ?? library.get(item.seriesId)?.name;
    const kind = item.mediaType === 'Audio' ? 'AudioPlayback' : 'VideoPlayback';
    this.add(
      begins ? kind : `${kind}Stopped`,
      `${this.state.user(userId)?.name} ${begins ? 'is' : 'has finished'} playing ${from ? `${from} - ` : ''}${item.name} on ${device}`,
      { by: userId, ItemId: item.id },
      at,
    );
  }

  routes(routes: Routes) {
    routes.get('/System/ActivityLog/Entries', (c) => {
      const query = queryOf(c);
      const start = query.number('startIndex') ?? 0;
      const since = query.date('minDate') ?? 0;
      const known = query.flag('hasUserId');
      const found = this.#entries.filter(
        ({ at, UserId }) => at >= since && (known === undefined || (UserId !== EMPTY_ID) === known),
      );
      const limit = query.number('limit') ?? 100;
      const end = limit < 0 ? undefined : Math.max(0, start) + limit;
      return answer(c, {
        Items: found.slice(Math.max(0, start), end).map(({ at: _, ...entry }) => entry),
        TotalRecordCount: found.length,
        StartIndex: start,
      });
    });
  }
}
