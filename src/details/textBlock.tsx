import { use, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { sizes, spacing, type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';
import { LABEL_GROWTH, ROUND_ACTION_WIDTH, RoundAction } from './actionButton';
import { Credits } from './credits';
import { unbroken } from './facts';
import { Title, titleRoom } from './hero';
import { fitRoundActions, type HeroAction, isBig } from './heroLayout';
import { Overview, OverviewRoom } from './overview';
import { type DetailTop, PartialItem, useAwaitsOverview, useAwaitsTrailer } from './page';
import { PlayBlock } from './playBlock';

type TextBlockProps = {
  top: DetailTop;
  centered: boolean;
  /** The play buttons are this wide, or wider where large letters need it. */
  playWidth?: number;
};

/** Title, facts, buttons and description on a phone or tablet. */
export function TextBlock({ top, centered, playWidth }: TextBlockProps) {
  const { item, facts, play } = top;
  const styles = useStyles(makeStyles);
  const awaitsOverview = useAwaitsOverview(item);
  const awaitsTrailer = useAwaitsTrailer(item) && top.hasMenu;
  const awaitsPlay = use(PartialItem) && !play && !top.hasMenu;
  const big = isBig(top.kind);
  const eyebrow = top.eyebrow && (
    <Eyebrow text={top.eyebrow} centered={centered} onPress={top.onEyebrowPress} />
  );
  return (
    <View style={styles.column}>
      <View style={[styles.titles, top.kind === 'backdrop' && { minHeight: titleRoom(false).height }]}>
        {big && eyebrow}
        <Title item={item} centered={centered} big={big} />
        {!big && eyebrow}
      </View>
      {facts.length > 0 && (
        <Text numberOfLines={2} style={[styles.facts, centered && styles.centered]}>
          {facts.map(unbroken).join('\u00A0· ')}
        </Text>
      )}
      {play && (
        <View style={playWidth !== undefined && [styles.play, { minWidth: playWidth }]}>
          <PlayBlock play={play} onShuffle={top.onShuffle} />
        </View>
      )}
      {awaitsPlay && <View style={styles.playRoom}>{top.status}</View>}
      <ActionRow actions={awaitsTrailer ? withRoom(top.actions) : top.actions} centered={centered} />
      {!awaitsPlay && !awaitsOverview && top.status}
      {item.Overview ? (
        <View style={styles.overview}>
          <Overview text={item.Overview} />
        </View>
      ) : (
        awaitsOverview && <OverviewRoom>{!awaitsPlay && top.status}</OverviewRoom>
      )}
      <Credits credits={top.credits} />
    </View>
  );
}

function Eyebrow({ text, centered, onPress }: { text: string; centered: boolean; onPress?: () => void }) {
  const styles = useStyles(makeStyles);
  const own = [onPress ? styles.link : styles.eyebrow, centered && styles.centered];
  const line = (
    <Text numberOfLines={2} style={[own, scriptStyle(text, StyleSheet.flatten(own), true)]}>
      {text}
    </Text>
  );
  if (!onPress) return line;
  return (
    <Touchable
      radius={6}
      hitSlop={10}
      accessibilityRole="link"
      accessibilityLabel={text}
      onPress={onPress}
      containerStyle={centered ? styles.atCentre : styles.atStart}
    >
      {line}
    </Touchable>
  );
}

const BUTTON = 58;

const ROOM: HeroAction = { key: 'room', icon: 'play.rectangle', label: '', onPress() {} };

/** Keeps a place before the last button. */
const withRoom = (actions: readonly HeroAction[]) => [...actions.slice(0, -1), ROOM, ...actions.slice(-1)];

function ActionRow({ actions, centered }: { actions: readonly HeroAction[]; centered: boolean }) {
  const { fontScale, contentWidth, gutter } = useLayout();
  const styles = useStyles(makeStyles);
  // Known before it's measured where the page is one column: else a second line of buttons would come and go.
  const [width, setWidth] = useState(centered ? Math.floor(contentWidth - 2 * gutter) : 0);
  const button = scaled(BUTTON * Math.min(LABEL_GROWTH, Math.max(1, fontScale)));
  const { items, gap } = fitRoundActions(actions, width, button, [spacing.xl, spacing.sm]);
  return (
    <View
      onLayout={(event) => setWidth(Math.floor(event.nativeEvent.layout.width))}
      style={[styles.actions, { columnGap: gap }, centered ? styles.actionsCentred : styles.actionsAtStart]}
    >
      {items.map(({ key, spare: _, ...action }) =>
        key === ROOM.key ? (
          <View key={key} style={styles.room} />
        ) : (
          <RoundAction key={key ?? action.label} {...action} />
        ),
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  column: { width: '100%', gap: spacing.md },
  titles: { gap: spacing.sm, justifyContent: 'flex-end' },
  facts: { ...font(type.footnote, { tabular: true }), color: c.text2 },
  centered: { textAlign: 'center' },
  play: { alignSelf: 'flex-start', maxWidth: '100%' },
  playRoom: { height: scaled(sizes.buttonHeight), justifyContent: 'center' },
  overview: { maxWidth: sizes.readableWidth },
  link: { ...font(type.title3), fontWeight: '400', color: c.accent },
  eyebrow: { ...font(type.subheadline), fontWeight: '600', color: c.text2 },
  atStart: { alignSelf: 'flex-start' },
  atCentre: { alignSelf: 'center' },
  actions: { flexDirection: 'row', flexWrap: 'wrap', rowGap: spacing.md, marginTop: spacing.xs },
  room: { width: ROUND_ACTION_WIDTH },
  actionsCentred: { justifyContent: 'center' },
  /** The first circle then lines up with the text. */
  actionsAtStart: { marginLeft: (scaled(sizes.iconButton) - ROUND_ACTION_WIDTH) / 2 },
}));
