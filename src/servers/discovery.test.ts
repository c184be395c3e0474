import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type DiscoveryBackend, hostsToScan, runDiscovery } from './discovery';
import { discoveryBackend } from './discoveryBackend';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const controller = new AbortController();
    setTimeout(() => controller.abort(), ms);
    return controller.signal;
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

type Answer = { id?: string; name?: string; status?: number; failsAfter?: number };

/** A network on which only the given addresses answer; all others are silent. */
function network(
  answers: Record<string, Answer>,
  { announced = [], otherwise }: { announced?: unknown[]; otherwise?: Answer } = {},
) {
  const stats = { open: 0, most: 0, asked: 0 };
  const backend: DiscoveryBackend = {
    ...discoveryBackend,
    udpSupported: true,
    udp: async (ms) => {
      await new Promise((resolve) => setTimeout(resolve, ms));
      return { answers: announced, blocked: false };
    },
    interfaces: async () => [{ address: '192.168.7.10', prefix: 24 }],
    fetchJson: (url, signal) =>
      new Promise((resolve, reject) => {
        stats.asked++;
        stats.most = Math.max(stats.most, ++stats.open);
        const end = (then: () => void) => {
          stats.open--;
          then();
        };
        const answer = answers[url.replace('/System/Info/Public', '')] ?? otherwise;
        if (!answer || answer.failsAfter !== undefined) {
          if (answer) setTimeout(() => end(() => reject(new TypeError('refused'))), answer.failsAfter);
          else signal.addEventListener('abort', () => end(() => reject(signal.reason)));
        } else if (answer.status) {
          end(() => reject(Object.assign(new Error(), { status: answer.status })));
        } else {
          const info = {
            Id: answer.id,
            ServerName: answer.name,
            Version: '10.11',
            ProductName: 'Jellyfin Server',
          };
          end(() => resolve(info));
        }
      }),
  };
  return { backend, stats };
}

async function search(backend: DiscoveryBackend, signal = new AbortController().signal) {
  const reports: string[][] = [];
  const start = Date.now();
  const running = runDiscovery(backend, {
    signal,
    onServers: (servers) => reports.push(servers.map(({ name, address }) => `${name} ${address}`)),
  });
  let ms = 0;
  void running.then(() => {
    ms = Date.now() - start;
  });
  await vi.runAllTimersAsync();
  return { ...(await running), reports, ms };
}

const scanned = 'http://192.168.7.4:8096';

test.each([
  ['leads nowhere', {}, false],
  ['leads to another server', { id: 'b', name: 'Other' }, false],
  ['leads to the server', { id: 'A-A', name: 'Den' }, true],
])('an announced address that %s', async (_case, answer, wins) => {
  const announced = 'https://192.168.7.4:8920';
  const answers = { [scanned]: { id: 'aa', name: 'Den' }, ...('id' in answer && { [announced]: answer }) };
  const { backend } = network(answers, {
    announced: [JSON.stringify({ Id: 'aa', Name: 'Docker', Address: announced }), 'noise', { Id: 'cc' }],
  });
  const { servers, reached, lan } = await search(backend);
  expect(servers).toEqual([expect.objectContaining({ name: 'Den', address: wins ? announced : scanned })]);
  expect(reached).toEqual(servers);
  expect(lan).toBe('granted');
});

test('a server that only announced itself is listed, and its address is not taken for true', async () => {
  const { backend } = network({}, { announced: [{ Id: 'aa', Address: 'http://den.lan:8096/' }] });
  const { servers, reached } = await search(backend);
  expect(servers).toEqual([
    { id: 'aa', name: 'Jellyfin', version: null, address: 'http://den.lan:8096', source: 'udp' },
  ]);
  expect(reached).toEqual([]);
});

test('the scan keeps to 64 requests at once and to its deadline', async () => {
  const { backend, stats } = network({});
  backend.interfaces = async () => [{ address: '10.0.5.7', prefix: 8 }];
  const { ms } = await search(backend);
  expect(stats).toMatchObject({ open: 0, most: 64, asked: 1021 });
  expect(ms).toBeLessThanOrEqual(7000);
});

test.each([
  ['all fail at once', { failsAfter: 2 }, 'denied'],
  ['all refuse like hosts do', { failsAfter: 200 }, 'unknown'],
  ['one answers with an error', { status: 401 }, 'granted'],
] as const)('when %s, access to the network is %s', async (_case, otherwise, lan) => {
  const { backend } = network({}, { otherwise });
  expect(await search(backend)).toMatchObject({ lan, servers: [] });
});

test('a search that was stopped asks and tells nothing more', async () => {
  const { backend, stats } = network({}, { announced: [{ Id: 'aa', Address: scanned }] });
  const stop = new AbortController();
  setTimeout(() => stop.abort(), 1000);
  const { reports } = await search(backend, stop.signal);
  expect(reports).toEqual([]);
  expect(stats.asked).toBe(3 * 64);
});

test('the nearest hosts come first, the lower ones before the higher, own addresses never', () => {
  const near = hostsToScan([{ address: '192.168.7.10', netmask: '255.255.255.0' }]);
  expect([near.length, ...near.slice(0, 4)]).toEqual([
    253,
    '192.168.7.9',
    '192.168.7.11',
    '192.168.7.8',
    '192.168.7.12',
  ]);
  const both = hostsToScan([
    { address: '10.0.5.7', prefix: 8 },
    { address: '192.168.1.1', prefix: 24 },
  ]);
  expect([both.length, both[0], both.at(-1)]).toEqual([1022, '10.0.5.6', '192.168.1.2']);
});
