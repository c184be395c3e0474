import { usePathname } from 'expo-router';
import { useEffect, useState } from 'react';
import { useSession } from '@/accounts/session';
import { useOffline } from '@/net/reachability';
import { useAppActive } from '@/platform/appState';
import { usePlayerStore } from '@/playback/store';
import { darkTheme, ThemeContext, useTheme } from '@/theme/theme';
import { nearby, syncPlay } from '@/together/controllers';
import {
  closeTogetherSheet,
  releaseTogetherSheet,
  type SheetPlace,
  setTogether,
  togetherState,
  useTogetherStore,
} from '@/together/store';
import { nearbySupported, syncPlaySupported } from '@/together/support';
import { Sheet } from '@/ui/sheet';
import { useSheetEnv } from './env';
import { MAIN, type Step } from './facts';
import { Sections } from './sections';
import { isInLobby, sheetContent } from './sheetContent';

/** The players are dark in every theme, and the sheet leaves with them. */
const PLAYERS: Partial<Record<SheetPlace, string>> = { player: '/player', music: '/now-playing' };

/** Over whichever page asks for it. Each opening starts afresh. */
export function TogetherSheetHost() {
  const { where, seq } = useTogetherStore(({ sheet }) => sheet);
  const theme = useTheme();
  const path = usePathname();
  const page = PLAYERS[where];
  const isThere = path === page;
  useEffect(() => (isThere ? () => releaseTogetherSheet(where) : undefined), [isThere, where]);
  return (
    <ThemeContext value={page ? darkTheme : theme}>{seq > 0 && <TogetherSheet key={seq} />}</ThemeContext>
  );
}

function TogetherSheet() {
  const st = useTogetherStore();
  const session = useSession();
  const offline = useOffline();
  // What comes from elsewhere, the server can't bring to others.
  const playing = usePlayerStore(({ now }) => (now && !now.live && !now.external ? now.item : null));
  const env = useSheetEnv();
  const [step, go] = useState<Step>(MAIN);
  const [unfolded, unfold] = useState<string | null>(null);
  const { open, where, item } = st.sheet;
  useLobby(open && isInLobby(st), session !== null, offline);
  const { title, sections } = sheetContent({
    st,
    item: where === 'join' ? null : (item ?? playing),
    playing,
    server: session && { id: session.serverId, name: session.serverName },
    offline,
    env,
    step,
    go,
    unfolded,
    unfold,
  });
  return (
    <Sheet visible={open} title={title} doneLabel="Done" fixedHeight onClose={close}>
      <Sections key={step.name} sections={sections} />
    </Sheet>
  );
}

/** The server tells nobody of a new group. */
const LOOK_EVERY_MS = 10_000;

/** While nothing is joined yet, the sheet looks for what there is. In a pocket that would only cost the battery. */
function useLobby(isOpen: boolean, isSignedIn: boolean, offline: boolean): void {
  const isActive = useAppActive();
  useEffect(() => {
    if (!isOpen) return;
    if (!isActive) {
      if (nearbySupported) void nearby().stopBrowsing();
      return;
    }
    if (nearbySupported) void nearby().browse();
    if (!syncPlaySupported || !isSignedIn || offline) return;
    const look = () => void syncPlay().refreshGroups();
    look();
    const timer = setInterval(look, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [isOpen, isActive, isSignedIn, offline]);
}

/** A session goes on without the sheet; the search for one ends with it. */
function close(): void {
  closeTogetherSheet();
  const { mode } = togetherState();
  if (mode === 'nearby' && isInLobby(togetherState()))
    void nearby()
      .stopAll()
      .then(() => setTogether({ notice: null }));
}
