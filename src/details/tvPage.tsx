import { useRef, useState } from 'react';
import { FlatList, type ScrollView, View } from 'react-native';
import { menuKeyFor, openItemMenu } from '@/actions/itemMenu';
import { useTabBottomPadding } from '@/navigation/tabBar';
import { useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { TV_RAIL_INSET } from '@/tvfocus/page';
import { TvRowScroll, useTvPageScroll } from '@/tvfocus/scroll';
import { type HeroAction, type HeroPrimary, isBig } from './heroLayout';
import { type DetailProps, type DetailTop, useDetailTop } from './page';
import { TvArtRow, TvHero } from './tvHeroClassic';
import { TvArtHero, TvMediaHero } from './tvHeroModern';
import { TvOverflowSheet } from './tvOverflowSheet';

/** An item's page on a TV. */
export function TvDetailPage<Row>(props: DetailProps<Row>) {
  const { contentWidth, height } = useLayout();
  const list = useRef<FlatList<Row>>(null);
  const { props: scrolling, page } = useTvPageScroll(
    () => list.current?.getNativeScrollRef() as ScrollView | null | undefined,
  );
  const [overflow, setOverflow] = useState<HeroAction[] | null>(null);
  const top = useDetailTop(props);
  const bottom = useTabBottomPadding(2 * spacing.huge);
  const { rows = [], rowKey, renderRow, beforeRows, footer, sheets } = props;
  const place = { width: contentWidth, marginLeft: isBig(top.kind) ? TV_RAIL_INSET : 0 };

  // What the row left out although the item's menu hasn't got it needs a list of its own.
  const more = (hidden: HeroAction[]) => {
    const own = hidden.filter(({ spare }) => !spare);
    if (own.length) setOverflow(own);
    else openItemMenu(top.item);
  };
  return (
    <>
      <TvRowScroll value={page}>
        <FlatList
          ref={list}
          data={rows as Row[]}
          keyExtractor={(row, index) => rowKey?.(row, index) ?? String(index)}
          renderItem={({ item: row, index }) => <View style={place}>{renderRow?.(row, index)}</View>}
          ListHeaderComponent={
            <>
              <View {...menuKeyFor(top.item)}>
                {isTvModern ? <ModernTop top={top} onMore={more} /> : <ClassicTop top={top} />}
              </View>
              {beforeRows && <View style={place}>{beforeRows}</View>}
            </>
          }
          ListFooterComponent={<View style={[place, { paddingBottom: bottom }]}>{footer}</View>}
          windowSize={7}
          removeClippedSubviews={false}
          showsVerticalScrollIndicator={false}
          style={{ height }}
          {...scrolling}
        />
      </TvRowScroll>
      {sheets}
      {isTvModern && <TvOverflowSheet item={top.item} actions={overflow} onClose={() => setOverflow(null)} />}
    </>
  );
}

function primaryOf({ play, onShuffle }: DetailTop): HeroPrimary | null {
  return (
    play && {
      label: onShuffle ? play.plainLabel : play.label,
      icon: play.locked ? 'lock.fill' : 'play.fill',
      progress: onShuffle ? null : play.progress,
      onPress: play.locked ? () => {} : play.onPress,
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
  const shared = { item, facts, primary: primaryOf(top), onMore };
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
      circle={kind === 'circle'}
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
      circle={kind === 'circle'}
      eyebrow={isLink ? null : eyebrow}
      subtitle={isLink ? eyebrow : null}
      actions={[...shuffleOf(top), ...linkOf(top), ...actions]}
    />
  );
}
