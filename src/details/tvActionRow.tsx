import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { tvFont, tvm, u } from '@/theme/tv';
import { TvButtonRow } from '@/tvfocus/page';
import { TvButton } from '@/ui/tvButtons';
import { fitTvActions, type HeroAction, type HeroPrimary } from './heroLayout';

const { size, type } = tvm;
const GAP = u(size.actionGap);
const ICON = u(size.actionIcon) + u(14);
const MORE = 'More';
/** The play button stands a little apart. */
const PRIMARY_GAP = u(24);

/** Measures labels before they are drawn; a width stays known under its label. */
function useLabelWidths(labels: readonly string[]) {
  const [widths, setWidths] = useState<Readonly<Record<string, number>>>({});
  const strip = (
    <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.strip}>
      <View style={styles.stripRow}>
        {[...new Set(labels)].map((label) => (
          <Text
            key={label}
            style={styles.measured}
            onLayout={(event) => {
              const width = Math.ceil(event.nativeEvent.layout.width);
              setWidths((known) => (known[label] === width ? known : { ...known, [label]: width }));
            }}
          >
            {label}
          </Text>
        ))}
      </View>
    </View>
  );
  return { widths, strip };
}

type TvActionRowProps = {
  primary: HeroPrimary | null;
  actions: readonly HeroAction[];
  /** "More" opens the item's menu, also when all buttons fit. */
  hasMenu: boolean;
  /** Gets the actions for which there was no room. */
  onMore(hidden: HeroAction[]): void;
};

/** The buttons of a modern TV page in one line; "More" takes in those that don't fit. */
export function TvActionRow({ primary, actions, hasMenu, onMore }: TvActionRowProps) {
  const [rowWidth, setRowWidth] = useState(0);
  const labels = [...(primary ? [primary.label] : []), ...actions.map(({ label }) => label), MORE];
  const { widths, strip } = useLabelWidths(labels);

  const buttonWidth = (label: string) => {
    const width = widths[label];
    return width === undefined ? null : width + 2 * u(size.actionPadX) + ICON;
  };
  const more = buttonWidth(MORE);
  const primaryLabel = primary && widths[primary.label];
  const primarySpan = primary
    ? (primaryLabel ?? 0) + 2 * u(size.primaryPadX) + ICON + PRIMARY_GAP - GAP
    : -u(size.actionPadX);
  const measured = rowWidth > 0 && more !== null && primaryLabel !== undefined;
  const { shown, hidden } = fitTvActions(
    actions.map(({ label }) => buttonWidth(label)),
    actions.map(({ spare }) => !!spare),
    measured ? rowWidth - primarySpan - more : 0,
    GAP,
  );
  const pick = (positions: number[]) => actions.filter((_, at) => positions.includes(at));
  const visible = pick(shown);

  return (
    <TvButtonRow
      onLayout={(event) => setRowWidth(Math.floor(event.nativeEvent.layout.width))}
      style={[styles.row, !primary && styles.withoutPrimary]}
    >
      {primary && (
        <View style={styles.primary}>
          <TvButton {...primary} variant="primary" firstFocus />
        </View>
      )}
      {visible.map(({ key, label, icon, active, a11y, onPress }, at) => (
        <TvButton
          key={key ?? label}
          variant="text"
          label={label}
          icon={icon}
          active={active}
          isState
          accessibilityLabel={a11y}
          firstFocus={!primary && at === 0}
          onPress={onPress}
        />
      ))}
      {(hasMenu || hidden.length > 0) && (
        <TvButton
          variant="text"
          label={MORE}
          icon="ellipsis"
          accessibilityLabel={hidden.length ? 'More actions' : MORE}
          firstFocus={!primary && !visible.length}
          onPress={() => onMore(pick(hidden))}
        />
      )}
      {strip}
    </TvButtonRow>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', alignSelf: 'stretch', gap: GAP },
  /** The first icon then lines up with the text above. */
  withoutPrimary: { marginLeft: -u(size.actionPadX) },
  primary: { marginRight: PRIMARY_GAP - GAP },
  strip: {
    position: 'absolute',
    width: 0,
    height: 0,
    overflow: 'hidden',
    opacity: 0,
    pointerEvents: 'none',
  },
  stripRow: { flexDirection: 'row', alignItems: 'flex-start', width: 8000 },
  measured: { ...tvFont(type.action), fontWeight: '700' },
});
