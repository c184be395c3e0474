import { router } from 'expo-router';

/** The server that a sign-in is for. */
export type SignInTarget = {
  url: string;
  serverId: string;
  serverName: string;
  version: string | null;
  /** Id of the saved server that this one was set up in place of. */
  replaces?: string | null;
};

let target: SignInTarget | null = null;

/** What the page for the password asks for. Addresses of pages, which anybody can write, have no say in it. */
export const signInTarget = (): SignInTarget | null => target;

export function openSignIn(server: SignInTarget, isAdding: boolean): void {
  target = server;
  router.push(isAdding ? '/add-account/login' : '/sign-in/login');
}
