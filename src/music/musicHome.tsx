import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useApi } from '@/accounts/session';
import { queryClient, queryKeys, scopeKey } from '@/api/cache';
import { useLatest } from '@/api/homeHooks';
import { useTabBottomPadding } from '@/browse/tabBar';
import { RefreshControl } from '@/platform/refreshControl';
import { useEntries } from '@/registry/faces';
import { musicHomeSections } from '@/registry/musicHomeSections';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { useTheme } from '@/theme/theme';
import { TvFocusGuide } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { usePullRefresh } from '@/ui/refresh';
import { EmptyState } from '@/ui/states';
import { firstFilled } from './homePicks';
import { MusicHomeRowsContext, MusicHomeSectionId } from './homeRow';
import { registerBuiltinMusicHomeSections } from './homeSections';

registerBuiltinMusicHomeSections();

/** So many sections come at a time: drawn with all the others, the first would show much later. */
const STEP = 2;
const STEP_MS = 250;

/** How many of the sections are drawn. */
function useRevealed(total: number): number {
  const [revealed, setRevealed] = useState(STEP);
  useEffect(() => {
    if (revealed >= total) return;
    const timer = setTimeout(() => setRevealed(revealed + STEP), STEP_MS);
    return () => clearTimeout(timer);
  }, [revealed, total]);
  return revealed;
}

/** The first page of a music library: what was played, what is new and what to hear next. */
export function MusicHome({ libraryId }: { libraryId: string }) {
  const entries = useEntries(musicHomeSections);
  const revealed = useRevealed(entries.length);
  const [filled, setFilled] = useState<ReadonlySet<string>>(() => new Set());
  const [focused, setFocused] = useState<string | null>(null);
  const [report] = useState(() => (id: string, isFilled: boolean) => {
    setFilled((known) => {
      if (known.has(id) === isFilled) return known;
      const others = [...known].filter((other) => other !== id);
      return new Set(isFilled ? [...others, id] : others);
    });
  });
  const first = firstFilled(
    entries.map(({ id }) => id),
    filled,
  );
  return (
    <MusicHomeRowsContext value={{ report, first }}>
      {/* Only from the first row does the focus get to the tabs above: a row that loads late mustn't let it slip. */}
      <TvFocusGuide trapUp={focused !== null && focused !== first} style={styles.fill}>
        <Page libraryId={libraryId}>
          {filled.size === 0 && <Nothing libraryId={libraryId} />}
          {entries.slice(0, revealed).map(({ id, component: Section }) => (
            <MusicHomeSectionId key={id} value={id}>
              <View onFocus={isTV ? () => setFocused(id) : undefined}>
                <Section libraryId={libraryId} />
              </View>
            </MusicHomeSectionId>
          ))}
        </Page>
      </TvFocusGuide>
    </MusicHomeRowsContext>
  );
}

/** In a library without music no section has anything to show. */
function Nothing({ libraryId }: { libraryId: string }) {
  const { height } = useLayout();
  const { data } = useLatest(libraryId);
  return (
    data?.length === 0 && (
      <EmptyState icon="music.note" title="No music here yet" style={{ minHeight: height * 0.6 }} />
    )
  );
}

function Page({ libraryId, children }: { libraryId: string; children: ReactNode }) {
  const { c } = useTheme();
  const { scope } = useApi();
  const { refreshing, onRefresh } = usePullRefresh(() =>
    Promise.all(
      [
        [...scopeKey(scope), 'music', libraryId],
        [...scopeKey(scope), 'played', libraryId],
        queryKeys.latest(scope, libraryId),
        queryKeys.onDemandHome(scope),
      ].map((queryKey) => queryClient.invalidateQueries({ queryKey })),
    ),
  );
  return (
    <TvScrollView
      style={styles.fill}
      showsVerticalScrollIndicator={!isTV}
      contentContainerStyle={{ paddingBottom: useTabBottomPadding() }}
      refreshControl={
        isTV ? undefined : <RefreshControl refreshing={refreshing} onRefresh={onRefresh} tint={c.text2} />
      }
    >
      {children}
    </TvScrollView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
