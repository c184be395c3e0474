import type { QueryKey } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { describeError } from '@/accounts/errors';
import { queryClient } from '@/api/cache';
import { wait } from '@/basics/wait';
import type { IconName } from '@/ui/icon';
import { toast, toastWarning } from '@/ui/toast';
import { noteRefusal } from './access';

type AdminActionOptions<Result> = {
  /** What to say once it is done. */
  success: string | ((result: Result) => string);
  icon?: IconName;
  /** What has to be read again. */
  invalidate?: readonly QueryKey[];
  /** So much later the server has heard what came of it. */
  settlesIn?: number;
};

export type RunAction = <Result>(
  key: string,
  operation: () => Promise<Result>,
  options: AdminActionOptions<Result>,
) => Promise<boolean>;

function failureText(failure: unknown): string {
  const { kind, title, message } = describeError(failure);
  return kind === 'forbidden'
    ? 'The server did not allow this. The account must be an administrator.'
    : `${title}. ${message}`;
}

/** It never fails: what came of it is told in a toast. */
async function attempt<Result>(
  operation: () => Promise<Result>,
  { success, icon = 'checkmark', invalidate = [], settlesIn = 0 }: AdminActionOptions<Result>,
): Promise<boolean> {
  const readAgain = () =>
    Promise.all(invalidate.map((queryKey) => queryClient.invalidateQueries({ queryKey })));
  try {
    const result = await operation();
    toast(typeof success === 'function' ? success(result) : success, { icon });
    if (settlesIn) await wait(settlesIn);
    await readAgain();
    return true;
  } catch (failure) {
    noteRefusal(failure);
    toastWarning(failureText(failure));
    // Somebody else has removed it meanwhile.
    if (describeError(failure).kind === 'notFound') await readAgain();
    return false;
  }
}

/** Changes on a server: each key runs once at a time, and its outcome is one toast. */
export function useAdminAction() {
  const [shown, setShown] = useState<ReadonlySet<string>>(new Set());
  const running = useRef(shown);
  const change = (next: ReadonlySet<string>) => {
    running.current = next;
    setShown(next);
  };

  /** True once it is done and what it changed has been read again. */
  const run: RunAction = async (key, operation, options) => {
    if (running.current.has(key)) return false;
    change(new Set(running.current).add(key));
    const isDone = await attempt(operation, options);
    change(new Set([...running.current].filter((other) => other !== key)));
    return isDone;
  };
  return { busy: (key: string) => shown.has(key), run };
}
