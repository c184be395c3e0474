import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { SavedServer } from '@/accounts/book';
import { serverTime } from '@/accounts/clock';
import { errorText } from '@/accounts/errors';
import { useApi } from '@/accounts/session';
import { confirmDestructive } from '@/actions/confirm';
import { scopeKey } from '@/api/cache';
import { isTV } from '@/theme/flags';
import { toast, toastWarning } from '@/ui/toast';
import { cleanExpiredInvites, getUsers } from './inviteUsers';
import { revokeInvite, type SentLink, sendAgain, sendAgainErrorText } from './sending';
import { shareInvite } from './sentCard';
import {
  DEFAULT_OPTIONS,
  inviteEntries,
  pruneRecords,
  readRecords,
  type SentInviteEntry,
} from './sentInvites';
import type { NewInvite } from './useNewInvite';

/** One change at a time: a second press would make the link useless that was just shared. */
export function useSentInvites(server: SavedServer, invite: NewInvite) {
  const { api, scope } = useApi();
  const client = useQueryClient();
  const [sent, setSent] = useState<SentLink | null>(null);
  const [busyId, setBusyId] = useState<string | null>(null);
  const isBusy = useRef(false);
  const entries = useQuery({
    queryKey: [...scopeKey(scope), 'invite', 'entries'],
    async queryFn() {
      await cleanExpiredInvites(api, server.id);
      const known = readRecords();
      const users = await getUsers(api);
      const now = serverTime(server.id);
      pruneRecords(server.id, users, known, now);
      return inviteEntries(readRecords(), server.id, users, now);
    },
    // A saved list could lack the invite that was sent just before the app was closed.
    meta: { isFleeting: true },
  });
  const refresh = () => {
    for (const part of ['entries', 'pending'])
      void client.invalidateQueries({ queryKey: [...scopeKey(scope), 'invite', part] });
  };
  const change = async (id: string, work: () => Promise<void>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setBusyId(id);
    await work();
    isBusy.current = false;
    setBusyId(null);
  };
  const show = (link: SentLink) => {
    setSent(link);
    refresh();
    // A TV has no messages: the system's empty list would cover the code.
    if (!isTV) void shareInvite(link, server.name);
  };

  return {
    sent,
    busyId,
    entries,
    change,
    show,
    close: () => setSent(null),
    again: ({ record }: SentInviteEntry) =>
      change(record.userId, async () => {
        const sender = invite.senderFor(record.options ?? DEFAULT_OPTIONS);
        try {
          show(await sendAgain(api, record, sender));
        } catch (failure) {
          toastWarning(sendAgainErrorText(failure, record.userName));
          invite.noteMissing(sender);
          refresh();
        }
      }),
    async revoke({ record, state }: SentInviteEntry) {
      const { userId, userName } = record;
      const isPending = state === 'pending';
      const text = `This deletes the user ${userName} from ${server.name}. The invite link stops working.`;
      if (
        isPending &&
        !(await confirmDestructive(`Revoke the invite for ${userName}?`, text, 'Revoke invite'))
      )
        return;
      await change(userId, async () => {
        try {
          await revokeInvite(api, record);
          setSent((now) => (now?.userName === userName ? null : now));
          if (isPending) toast(`The invite for ${userName} is revoked.`, { icon: 'checkmark' });
        } catch (failure) {
          toastWarning(errorText(failure));
        }
        refresh();
      });
    },
  };
}
export type SentInvites = ReturnType<typeof useSentInvites>;
