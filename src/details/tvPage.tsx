import { useRef, useState } from 'react';
import { FlatList, type ScrollView, StyleSheet, View } from 'react-native';
import { menuKeyFor, openItemMenu } from '@/actions/itemMenu';
import { useTabBottomPadding } from '@/browse/tabBar';
import { useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { TV_RAIL_INSET } from '@/tvfocus/page';
import { FocusCell, LoadingList, useFocusPlace } from '@/tvfocus/place';
import { TvRowScroll, useTvPageScroll } from '@/tvfocus/scroll';
import { Credits } from './credits';
import { type HeroAction, type HeroPrimary, isBig } from './heroLayout';
import type { DetailTop, PageProps } from './page';
import { TvArtRow, TvHero } from './tvHeroClassic';
import { TvArtHero, TvMediaHero } from './tvHeroModern';
import { TvOverflowSheet } from './tvOverflowSheet';

/** An item's page on a TV. */
export function TvDetailPage<Row>({
  top,
  beforeRows,
  rows = [],
  rowKey,
  renderRow,
  onEndReached,
  footer,
  sheets,
}: PageProps<Row>) {
  const { contentWidth, height, gutter } = useLayout();
  const list = useRef<FlatList<Row>>(null);
  const { props: scrolling, page } = useTvPageScroll(
    () => list.current?.getNativeScrollRef() as ScrollView | null | undefined,
  );
  const [overflow, setOverflow] = useState<HeroAction[] | null>(null);
  const bottom = useTabBottomPadding(2 * spacing.huge);
  const place = { width: contentWidth, marginLeft: isBig(top.kind) ? TV_RAIL_INSET : 0 };
  const keyOf = (row: Row, index: number) => rowKey?.(row, index) ?? String(index);
  const focusPlace = useFocusPlace(rows, keyOf);

  // What the row left out although the item's menu hasn't got it needs a list of its own.
  const more = (hidden: HeroAction[]) => {
    const own = hidden.filter(({ spare }) => !spare);
    if (own.length || !top.hasMenu) setOverflow(own);
    else openItemMenu(top.item);
  };
  return (
    <>
      <TvRowScroll value={page}>
        <FlatList
          ref={list}
          data={rows as Row[]}
          keyExtractor={keyOf}
          renderItem={({ item: row, index }) => (
            <FocusCell place={focusPlace} id={keyOf(row, index)} index={index}>
              <View style={place}>{renderRow?.(row, index)}</View>
            </FocusCell>
          )}
          ListHeaderComponent={
            <>
              <View {...(top.hasMenu && menuKeyFor(top.item))}>
                {isTvModern ? <ModernTop top={top} onMore={more} /> : <ClassicTop top={top} />}
              </View>
              <View style={[place, styles.notes, { paddingHorizontal: gutter }]}>
                {top.status}
                <Credits credits={top.credits} />
              </View>
              {beforeRows && (
                <LoadingList value={focusPlace}>
                  <View style={place}>{beforeRows}</View>
                </LoadingList>
              )}
            </>
          }
          ListFooterComponent={<View style={[place, { paddingBottom: bottom }]}>{footer}</View>}
          onEndReached={onEndReached}
          windowSize={7}
          removeClippedSubviews={false}
          showsVerticalScrollIndicator={false}
          style={{ height }}
          {...scrolling}
        />
      </TvRowScroll>
      {sheets}
      {isTvModern && <TvOverflowSheet top={top} actions={overflow} onClose={() => setOverflow(null)} />}
    </>
  );
}

const styles = StyleSheet.create({ notes: { gap: spacing.sm } });

function primaryOf({ play, onShuffle }: DetailTop): HeroPrimary | null {
  return (
    play && {
      label: onShuffle ? play.plainLabel : play.label,
      icon: play.icon,
      progress: onShuffle ? null : play.progress,
      onPress: play.disabled ? () => {} : play.onPress,
    }
  );
}

const shuffleOf = ({ onShuffle }: DetailTop): HeroAction[] =>
  onShuffle ? [{ icon: 'shuffle', label: 'Shuffle', onPress: onShuffle }] : [];

const linkOf = ({ eyebrow, onEyebrowPress }: DetailTop): HeroAction[] =>
  eyebrow && onEyebrowPress ? [{ icon: 'person', label: eyebrow, onPress: onEyebrowPress, spare: true }] : [];

const without = ({ actions }: DetailTop, ...keys: string[]) =>
  actions.filter(({ key }) => !key || !keys.includes(key));

/** Downloads and shared sessions are a phone's; playlists are in the item's menu. */
const ELSEWHERE = ['download', 'together', 'playlist'];

type ModernTopProps = { top: DetailTop; onMore(hidden: HeroAction[]): void };

function ModernTop({ top, onMore }: ModernTopProps) {
  const { item, kind, facts, eyebrow } = top;
  const shared = { item, facts, primary: primaryOf(top), hasMenu: top.hasMenu, onMore };
  const actions = without(top, 'more', ...ELSEWHERE);
  if (isBig(kind)) {
    const startOver = actions.filter(({ key }) => key === 'startOver');
    const rest = actions.filter(({ key }) => key !== 'startOver');
    return <TvMediaHero {...shared} eyebrow={eyebrow} actions={[...startOver, ...shuffleOf(top), ...rest]} />;
  }
  const isLink = !!top.onEyebrowPress;
  return (
    <TvArtHero
      {...shared}
      kind={kind}
      eyebrow={isLink ? null : eyebrow}
      subtitle={isLink ? eyebrow : null}
      actions={[...shuffleOf(top), ...linkOf(top), ...actions]}
    />
  );
}

function ClassicTop({ top }: { top: DetailTop }) {
  const { item, kind, facts, eyebrow } = top;
  const shared = { item, facts, primary: primaryOf(top) };
  const actions = without(top, ...ELSEWHERE);
  if (isBig(kind)) return <TvHero {...shared} eyebrow={eyebrow} actions={[...shuffleOf(top), ...actions]} />;
  const isLink = !!top.onEyebrowPress;
  return (
    <TvArtRow
      {...shared}
      kind={kind}
      eyebrow={isLink ? null : eyebrow}
      subtitle={isLink ? eyebrow : null}
      actions={[...shuffleOf(top), ...linkOf(top), ...actions]}
    />
  );
}
