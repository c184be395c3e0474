import type { QueryKey } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { shareLink } from '@/actions/share';
import { queryClient } from '@/api/cache';
import type { DetailPage } from '@/extensions/entries';
import { runDetailAction } from '@/extensions/flows/flow';
import type { DetailAction } from '@/extensions/format/entries';
import type { InstalledExtension } from '@/extensions/records';
import { getExtension } from '@/extensions/store';
import { createKeyedGate } from '@/net/gates';
import { downloadMedia, openMedia } from '../media';
import { dropSettled, pressToggle, settleToggle, type Toggles, withActionState } from './toggles';
import { type DetailButton, detailPlayable } from './view';

type Owner = {
  ext: InstalledExtension;
  /** Where the page lies in the cache, and since when. */
  queryKey: QueryKey;
  updatedAt: number;
  refreshEntry(): void;
  refreshPage(): void;
};

/** What the buttons of a detail page do, and how its switches stand meanwhile. */
export function useDetailActions({ ext: shown, queryKey, updatedAt, refreshEntry, refreshPage }: Owner) {
  const [toggles, setToggles] = useState<Toggles>({});
  const [seenAt, setSeenAt] = useState(updatedAt);
  if (seenAt !== updatedAt) {
    setSeenAt(updatedAt);
    setToggles(dropSettled(toggles));
  }
  const [presses] = useState(() => createKeyedGate());
  // What is answered later must not change the page that was kept.
  useEffect(() => presses.cancelAll, [presses]);
  const running = useRef(new Set<string>());

  const runPlain = async (ext: InstalledExtension, action: DetailAction) => {
    if (running.current.has(action.id)) return;
    running.current.add(action.id);
    const run = runDetailAction(ext, action, { refreshEntry, refreshPage });
    await run.finally(() => running.current.delete(action.id));
  };

  const runToggle = async (ext: InstalledExtension, action: DetailAction, next: boolean) => {
    const { id } = action;
    let token = 0;
    const onSend = () => {
      token = presses.begin(id);
      setToggles((now) => pressToggle(now, action, next, token));
    };
    const result = await runDetailAction(ext, action, { next, onSend, refreshEntry, refreshPage });
    if (!token) return;
    const isDone = result.status === 'done';
    const on = isDone ? result.reply?.state?.on : undefined;
    setToggles((now) => settleToggle(now, id, token, next, isDone ? { ok: true, on } : { ok: false }));
    if (isDone && presses.current(id, token))
      queryClient.setQueryData<DetailPage>(queryKey, (page) => page && withActionState(page, id, on ?? next));
  };

  const press = (page: DetailPage, { does }: DetailButton) => {
    const ext = getExtension(shown.manifest.id) ?? shown;
    if ('action' in does) {
      const { action, next } = does;
      void (next === undefined ? runPlain(ext, action) : runToggle(ext, action, next));
    } else if (does.own === 'startOver') openMedia(ext, detailPlayable(page), 0);
    else if (does.own === 'download') void downloadMedia(ext, { ...page, subtitle: page.eyebrow });
    else if (page.shareUrl) void shareLink(page.shareUrl, page.title);
  };
  return { toggles, press };
}
