import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { useNextUp, useResume } from '@/api/homeHooks';
import { useViews } from '@/api/hooks';
import { noteHomeMove, tvFocusRest, useBillboardStore } from '@/browse/billboard';
import { useOpenItem } from '@/navigation/openItem';
import { player } from '@/playback/player';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { LoadingPart } from '@/tvfocus/place';
import { usePageRow } from '@/tvfocus/scroll';
import { useRowFade } from '@/tvfocus/shelf';
import { episodeLabel, playedFraction } from '@/ui/format';
import { LoadingFocus } from '@/ui/loadingFocus';
import { Delayed, SkeletonBlock } from '@/ui/skeletons';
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
  // With nothing to go on with, the focus goes to the libraries' rows, which come with the last of these.
  const queries = [useResume('Video'), useNextUp(), useViews()];
  const isLoading = queries.some(({ isPending }) => isPending);
  return item || isLoading ? <HeroRow item={item} /> : null;
}

/** One row from the start on: the focus goes from the place of its button to the button, and to the next row where none comes. */
function HeroRow({ item }: { item: BaseItemDto | null }) {
  const { gutter, height } = useLayout();
  const row = useRef<View>(null);
  const { top, style } = useRowFade(Math.round(height * ROW_FADE));
  const show = usePageRow(row, top);
  return (
    <Animated.View ref={row} onFocus={show} style={style}>
      <LoadingPart isLoading={!item}>
        <TvButtonRow style={[styles.row, { paddingHorizontal: gutter }]}>
          {item ? <HeroButtons item={item} /> : <ButtonPlace />}
        </TvButtonRow>
      </LoadingPart>
    </Animated.View>
  );
}

const BUTTON = { width: u(220), height: u(tvm.size.actionHeight), radius: u(tvm.size.plateRadius) };

function ButtonPlace() {
  return (
    <LoadingFocus {...BUTTON} firstFocus style={{ top: 0, left: 0 }}>
      <View style={{ height: BUTTON.height }}>
        <Delayed>
          <SkeletonBlock {...BUTTON} />
        </Delayed>
      </View>
    </LoadingFocus>
  );
}

function HeroButtons({ item }: { item: BaseItemDto }) {
  const openItem = useOpenItem();
  const isStarted = (item.UserData?.PlaybackPositionTicks ?? 0) > 0;
  const episode = item.Type === 'Episode' && episodeLabel(item);
  const onFocus = () => {
    noteHomeMove();
    tvFocusRest.cancel();
    // It then follows this row, whose title may change under the focus.
    useBillboardStore.setState({ item: null });
  };
  return (
    <>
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
    </>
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
