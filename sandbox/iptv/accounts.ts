export type Account = {
  username: string;
  password: string;
  status: 'Active' | 'Expired' | 'Banned';
  connections: number;
  /** Streams that somebody else watches all the time. */
  taken?: number;
  /** For so long a stream still counts after it was closed. */
  lingersMs?: number;
};

const ACCOUNTS: Account[] = [
  { username: 'aerial', password: 'aerial', status: 'Active', connections: 5 },
  { username: 'busy', password: 'busy', status: 'Active', connections: 1, taken: 1 },
  { username: 'single', password: 'single', status: 'Active', connections: 1, lingersMs: 1500 },
  { username: 'expired', password: 'expired', status: 'Expired', connections: 1 },
  { username: 'banned', password: 'banned', status: 'Banned', connections: 1 },
];

export const accountFor = (username: string | undefined, password: string | undefined) =>
  ACCOUNTS.find((account) => account.username === username && account.password === password);
