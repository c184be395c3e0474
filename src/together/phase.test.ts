import { expect, test } from 'vitest';
import { IDLE, type NearbyPhase, type PhaseEvent, transition } from './phase';

const host = { hostPeerId: 'p1', hostName: 'Ana' };
const run = (...events: PhaseEvent[]) => events.reduce(transition, IDLE);
const asked: PhaseEvent[] = [{ type: 'BROWSE' }, { type: 'REQUEST', ...host }];
const letIn: PhaseEvent[] = [...asked, { type: 'CONNECTED', peerId: 'p1' }];
const joined: PhaseEvent[] = [...letIn, { type: 'WELCOME', sessionId: 's' }];
const lost: PhaseEvent[] = [...joined, { type: 'LINK_LOST', at: 5 }];

test.each<[string, PhaseEvent[], Partial<NearbyPhase>]>([
  ['joins', joined, { name: 'joined', ...host, sessionId: 's' }],
  ['is refused', [...asked, { type: 'DISCONNECTED', peerId: 'p1' }], { notice: 'Ana did not let you join.' }],
  ['hears of another peer', [...asked, { type: 'DISCONNECTED', peerId: 'p2' }], { name: 'requesting' }],
  ['comes back', [...lost, { type: 'RELINKED', hostPeerId: 'p2', hostName: 'Ben' }], { hostPeerId: 'p2' }],
  ['takes over', [...lost, { type: 'PROMOTED' }], { name: 'hosting', sessionId: 's' }],
  [
    'gives way to another host',
    [
      { type: 'HOST', sessionId: 's' },
      { type: 'DEMOTED', ...host },
    ],
    { name: 'joined', ...host, sessionId: 's' },
  ],
  ['gives up', [...lost, { type: 'GIVE_UP', message: 'Gone.' }], { reason: 'lost', message: 'Gone.' }],
  ['is sent home', [...joined, { type: 'HOST_ENDED' }], { message: 'Ana ended the session.' }],
  [
    'hosts after an end',
    [
      { type: 'FAIL', message: 'No.' },
      { type: 'HOST', sessionId: 'x' },
    ],
    { name: 'hosting' },
  ],
])('a device %s', (_, events, phase) => expect(run(...events)).toMatchObject(phase));

test('an event that does not apply leaves the very same phase', () => {
  const cases: [PhaseEvent[], PhaseEvent][] = [
    [joined, { type: 'HOST', sessionId: 'x' }],
    [letIn, { type: 'LINK_LOST', at: 1 }],
    [lost, { type: 'WAITING_FOR_HOST', waiting: false }],
    [lost, { type: 'DISCONNECTED', peerId: 'p1' }],
    [joined, { type: 'END' }],
    [[], { type: 'LEAVE' }],
  ];
  for (const [events, event] of cases) {
    const phase = run(...events);
    expect(transition(phase, event)).toBe(phase);
  }
});
