import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { SavedServer } from '@/accounts/book';
import { useApi } from '@/accounts/session';
import { scopeKey } from '@/api/cache';
import { extensionsForInvite } from '@/extensions/store';
import { addressChoices, chosenAddresses } from './addressChoices';
import { getLibraries } from './inviteUsers';
import type { Sender } from './sending';
import { DEFAULT_OPTIONS, type InviteOptions } from './sentInvites';

const toggled = (chosen: Iterable<string>, one: string): Set<string> => {
  const next = new Set(chosen);
  if (!next.delete(one)) next.add(one);
  return next;
};

/** What the next invite will hold and allow. It is forgotten with the page. */
export function useNewInvite(server: SavedServer) {
  const { api, scope, session } = useApi();
  const [isOpen, setOpen] = useState(false);
  const [libraryIds, setLibraryIds] = useState<string[] | null>(DEFAULT_OPTIONS.libraryIds);
  const [allowDownloads, setAllowDownloads] = useState(DEFAULT_OPTIONS.allowDownloads);
  const [allowRemote, setAllowRemote] = useState(DEFAULT_OPTIONS.allowRemote);
  const [vpn, setVpn] = useState<ReadonlySet<string>>(new Set());
  const [chosen, setChosen] = useState<ReadonlySet<string> | null>(null);
  const [timesMissed, setTimesMissed] = useState(0);
  const [withExtensions, setWithExtensions] = useState(true);
  const [ownExtensions] = useState(extensionsForInvite);
  const libraries = useQuery({
    queryKey: [...scopeKey(scope), 'invite', 'libraries'],
    queryFn: () => getLibraries(api),
    enabled: isOpen,
  });

  const choices = addressChoices(server.addresses, vpn);
  /** With the addresses for somebody who may watch away from home, or may not. */
  const senderFor = (options: Pick<InviteOptions, 'allowRemote'>): Sender => ({
    serverId: server.id,
    serverName: server.name,
    addresses: chosenAddresses(choices, chosen, options.allowRemote),
    inviter: session.userName,
    extensions: withExtensions ? ownExtensions : [],
  });
  const sender = senderFor({ allowRemote });
  const { addresses } = sender;
  const isChosen = (url: string) => addresses.some((it) => it.url === url);
  const urls = () => addresses.map(({ url }) => url);

  return {
    isOpen,
    setOpen,
    /** After a try to send it: without an address the options open, and show where one is chosen. */
    noteMissing({ addresses }: Sender) {
      if (addresses.length) return;
      setOpen(true);
      setTimesMissed(timesMissed + 1);
    },
    timesMissed: addresses.length ? 0 : timesMissed,
    options: { libraryIds, allowDownloads, allowRemote },
    sender,
    senderFor,
    libraries,
    toggleLibrary(id: string) {
      const all = libraries.data?.map((it) => it.id) ?? [];
      const next = toggled(libraryIds ?? all, id);
      // All of them means the new ones, too.
      setLibraryIds(next.size === all.length ? null : [...next]);
    },
    setAllowDownloads,
    setAllowRemote,
    choices,
    isChosen,
    toggleAddress: (url: string) => setChosen(toggled(urls(), url)),
    isVpn: (url: string) => vpn.has(url),
    toggleVpn(url: string) {
      setVpn(toggled(vpn, url));
      if (!vpn.has(url)) setChosen(new Set([...urls(), url]));
    },
    ownExtensions,
    withExtensions,
    setWithExtensions,
  };
}
export type NewInvite = ReturnType<typeof useNewInvite>;
