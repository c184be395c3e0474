import type { QueryKey } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { describeError } from '@/accounts/errors';
import { queryClient } from '@/api/cache';
import type { IconName } from '@/ui/icon';
import { toast } from '@/ui/toast';
import { noteRefusal } from './access';

type AdminActionOptions<Result> = {
  /** What to say once it is done. */
  success: string | ((result: Result) => string);
  icon?: IconName;
  /** What has to be read again. */
  invalidate?: readonly QueryKey[];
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

/** Changes on a server: each key runs once at a time, and its outcome is one toast. */
export function useAdminAction() {
  const running = useRef<ReadonlySet<string>>(new Set());
  const [shown, setShown] = useState(running.current);
  const change = (next: ReadonlySet<string>) => {
    running.current = next;
    setShown(next);
  };

  /** True once it is done and what it changed has been read again; it never fails. */
  const run: RunAction = async (key, operation, { success, icon = 'checkmark', invalidate = [] }) => {
    if (running.current.has(key)) return false;
    change(new Set(running.current).add(key));
    try {
      const result = await operation();
      toast(typeof success === 'function' ? success(result) : success, { icon });
      await Promise.all(invalidate.map((queryKey) => queryClient.invalidateQueries({ queryKey })));
      return true;
    } catch (failure) {
      noteRefusal(failure);
      toast(failureText(failure), { icon: 'exclamationmark.triangle' });
      return false;
    } finally {
      change(new Set([...running.current].filter((other) => other !== key)));
    }
  };
  return { busy: (key: string) => shown.has(key), run };
}
