import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { use, useLayoutEffect, useRef } from 'react';
import { StyleSheet, type View } from 'react-native';
import Animated from 'react-native-reanimated';
import { useNextUp, useResume } from '@/api/homeHooks';
import { noteHomeMove, tvFocusRest, useBillboardStore } from '@/browse/billboard';
import { useOpenItem } from '@/navigation/openItem';
import { player } from '@/playback/player';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { TvRowScroll } from '@/tvfocus/scroll';
import { useRowFade } from '@/tvfocus/shelf';
import { episodeLabel, playedFraction } from '@/ui/format';
import { TvButton } from '@/ui/tvButtons';

/** What to go on with this evening. */
export function useHeroItem(): BaseItemDto | null {
  const { data: resume } = useResume('Video');
  const { data: nextUp } = useNextUp();
  return resume?.[0] ?? nextUp?.[0] ?? null;
}

/** How far above the page's top a row has faded out, as a share of the window's height. */
const ROW_FADE = 0.14;

/** The first row of a TV's Home: plays what the billboard begins with. */
export function HomeHero() {
  const item = useHeroItem();
  return item && <Hero item={item} />;
}

function Hero({ item }: { item: BaseItemDto }) {
  const openItem = useOpenItem();
  const { gutter, height } = useLayout();
  const row = useRef<View>(null);
  const page = use(TvRowScroll);
  const { top, style } = useRowFade(Math.round(height * ROW_FADE));
  useLayoutEffect(() => page?.track(row, top), [page, top]);

  const isStarted = (item.UserData?.PlaybackPositionTicks ?? 0) > 0;
  const episode = item.Type === 'Episode' && episodeLabel(item);
  const onFocus = () => {
    noteHomeMove();
    tvFocusRest.cancel();
    // It then follows this row, whose title may change under the focus.
    useBillboardStore.setState({ item: null });
    if (row.current) page?.scrollTo(row.current);
  };
  return (
    <Animated.View ref={row} style={style}>
      <TvButtonRow style={[styles.row, { paddingHorizontal: gutter }]}>
        <TvButton
          variant="primary"
          icon="play.fill"
          label={[isStarted ? 'Resume' : 'Play', episode].filter(Boolean).join(' ')}
          progress={isStarted ? playedFraction(item) : null}
          firstFocus
          onFocus={onFocus}
          onPress={() => player.play({ item })}
        />
        <TvButton icon="info.circle" label="More info" onFocus={onFocus} onPress={() => openItem(item)} />
      </TvButtonRow>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: isTvModern ? u(24) : scaled(spacing.md),
    paddingTop: isTvModern ? u(22) : 8,
  },
});
