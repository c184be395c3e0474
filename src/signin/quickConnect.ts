import type { AuthenticationResult } from '@jellyfin/sdk/lib/generated-client/models';
import { createStore } from 'zustand';
import type { ApiClient } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { beginSignIn } from '@/accounts/unauthorized';
import { authenticateWithQuickConnect, initiateQuickConnect, quickConnectState } from '@/api/server';
import { createGate } from '@/net/gates';
import type { SignInTarget } from '@/servers/signInTarget';
import { dropSignIn, quickConnectErrorText } from './login';

const POLL_MS = 2000;
/** A code lives for 10 minutes: a lost connection ends it only after half a minute. */
const LOST_POLLS = 15;

const PASSING = ['offline', 'timeout', 'server', 'unreadable'];

export type QuickConnectPhase =
  | { name: 'idle' }
  /** The code is being asked for. */
  | { name: 'starting' }
  /** The code is on the screen. */
  | { name: 'waiting'; code: string }
  /** It was approved. */
  | { name: 'finishing'; code: string };

const IDLE: QuickConnectPhase = { name: 'idle' };

/** Takes the server's answer, and may throw. `isWanted`: whether the user still waits for it. */
export type FinishSignIn = (answer: AuthenticationResult, isWanted: () => boolean) => Promise<void>;

/** Signs in with a code that a signed-in device approves. */
export function createQuickConnect(api: ApiClient, target: SignInTarget, finish: FinishSignIn) {
  const store = createStore<{ phase: QuickConnectPhase; error: string | null }>(() => ({
    phase: IDLE,
    error: null,
  }));
  const gate = createGate();
  let polling: ReturnType<typeof setInterval> | undefined;
  /** Of the code that was given out. */
  let openSecret: string | null = null;
  let lostPolls = 0;
  let endSignIn: ReturnType<typeof beginSignIn> = () => {};

  /** The sign-in lasts until this is settled, whoever leaves or begins another one meanwhile. */
  function endWith(outcome: Promise<void>): Promise<void> {
    void outcome.then(endSignIn, endSignIn);
    endSignIn = () => {};
    return outcome;
  }

  function cancel(): void {
    gate.cancel();
    clearInterval(polling);
    store.setState({ phase: IDLE });
    void endWith(openSecret ? withdraw(openSecret) : Promise.resolve());
    openSecret = null;
  }

  /** The server signs in at the approval, of which nobody here may have heard yet. Fails where nobody has approved the code. */
  const withdraw = async (secret: string): Promise<void> =>
    dropSignIn(target, await authenticateWithQuickConnect(api, secret));

  /** Runs a step; its failure ends the attempt unless something newer has begun. */
  async function step(token: number, work: () => Promise<void>, describe: (failure: unknown) => string) {
    try {
      await work();
    } catch (failure) {
      if (!gate.current(token)) return;
      cancel();
      store.setState({ error: describe(failure) });
    }
  }

  function start(): void {
    if (store.getState().phase.name !== 'idle') return;
    const token = gate.begin();
    endSignIn = beginSignIn(target.serverId);
    store.setState({ phase: { name: 'starting' }, error: null });
    const request = async () => {
      const { Secret: secret, Code: code } = await initiateQuickConnect(api);
      if (!gate.current(token)) return;
      if (!secret || !code) throw new Error('The server did not return a code.');
      openSecret = secret;
      lostPolls = 0;
      store.setState({ phase: { name: 'waiting', code } });
      polling = setInterval(() => poll(token, code, secret), POLL_MS);
    };
    void step(token, request, (failure) => describeError(failure).title);
  }

  function poll(token: number, code: string, secret: string): void {
    const ask = async () => {
      try {
        const { Authenticated } = await quickConnectState(api, secret);
        lostPolls = 0;
        if (Authenticated && gate.current(token)) approved(code, secret);
      } catch (failure) {
        lostPolls += 1;
        if (lostPolls > LOST_POLLS || !PASSING.includes(describeError(failure).kind)) throw failure;
      }
    };
    void step(token, ask, quickConnectErrorText);
  }

  function approved(code: string, secret: string): void {
    clearInterval(polling);
    // Polls still under way belong to the old token: none of them can undo the approval.
    const token = gate.begin();
    store.setState({ phase: { name: 'finishing', code } });
    const signIn = async () => {
      const answer = await authenticateWithQuickConnect(api, secret);
      if (!gate.current(token)) return;
      openSecret = null;
      await endWith(finish(answer, () => gate.current(token)));
    };
    void step(token, signIn, quickConnectErrorText);
  }

  return { store, start, cancel, forgetError: () => store.setState({ error: null }) };
}
