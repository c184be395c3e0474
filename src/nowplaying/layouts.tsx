import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { c } from '@/player/tokens';
import { playerPills, useEntries } from '@/registry/faces';
import { iconSize, radius, spacing } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { BottomRow } from './bottomRow';
import { Cover } from './cover';
import type { NowPlayingLayout } from './layout';
import { minimize } from './leaving';
import { PanelContent, PanelTabs } from './panels';
import type { Panel } from './screen';
import { TimeRow } from './timeRow';
import { CompactRow, TitleRow } from './titles';
import { Transport } from './transport';

type LayoutProps = {
  item: BaseItemDto;
  layout: NowPlayingLayout;
  panel: Panel;
  /** What the player can be pulled down by. */
  pull(children: ReactNode, grows?: boolean): ReactNode;
};

export function Stack({ item, layout, panel, pull }: LayoutProps) {
  const width = { width: layout.contentWidth };
  const isOpen = panel !== 'none';
  const [room, setRoom] = useState(layout.artSize);
  return (
    <View style={styles.column}>
      {pull(
        <>
          <Header />
          {isOpen ? (
            <View style={width}>
              <CompactRow item={item} />
            </View>
          ) : (
            <>
              <View
                style={[styles.art, styles.fill]}
                onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.height)}
              >
                {/* Long titles and large letters leave it less. */}
                <Cover item={item} size={Math.min(layout.artSize, room)} />
              </View>
              <View style={width}>
                <TitleRow item={item} low={false} />
              </View>
            </>
          )}
        </>,
        !isOpen,
      )}
      {isOpen && (
        <View style={[styles.fill, styles.panel, width]}>
          <PanelContent panel={panel} />
        </View>
      )}
      <Controls layout={layout} />
    </View>
  );
}

export function Wide({ item, layout, panel, pull }: LayoutProps) {
  const { top } = useSafeAreaInsets();
  return (
    <View style={styles.columns}>
      <View style={[styles.middle, { width: layout.columnWidth }]}>
        {pull(
          <>
            <Header />
            <View style={[styles.art, { height: layout.artSize + 2 * spacing.md }]}>
              <Cover item={item} size={layout.artSize} />
            </View>
            <View style={{ width: layout.contentWidth }}>
              <TitleRow item={item} low={false} />
            </View>
          </>,
        )}
        <Controls layout={layout} />
      </View>
      <View style={[styles.side, { paddingTop: top + spacing.xl }]}>
        <PanelTabs />
        <PanelContent panel={panel} />
      </View>
    </View>
  );
}

export function Landscape({ item, layout, panel, pull }: LayoutProps) {
  const { artSize, contentWidth, gap, pad } = layout;
  const square = { width: artSize, height: artSize };
  return (
    <View
      style={[
        styles.columns,
        styles.middle,
        { gap, paddingTop: pad.top, paddingLeft: pad.left, paddingRight: pad.right },
      ]}
    >
      {panel === 'none' ? (
        pull(<Cover item={item} size={artSize} />)
      ) : (
        <View style={square}>
          <PanelContent panel={panel} />
        </View>
      )}
      <View style={[styles.beside, { width: contentWidth, height: artSize }]}>
        <View style={styles.closeLine}>
          <CloseButton />
          <Pills top={0} />
        </View>
        <TitleRow item={item} low />
        <Controls layout={layout} />
      </View>
    </View>
  );
}

function Header() {
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.header, { paddingTop: top + spacing.sm }]}>
      <CloseButton />
      <View style={styles.grabber} />
      <View style={styles.close} />
      <Pills top={top + spacing.sm} />
    </View>
  );
}

/** Between the close button and the other edge. */
const Pills = ({ top }: { top: number }) =>
  useEntries(playerPills).map(({ id, component: Pill }) => (
    <Pill key={id} top={top + PILL_INSET} left={PILL_MARGIN} right={PILL_MARGIN} />
  ));

const CloseButton = () => (
  <Touchable
    kind="icon"
    radius={radius.pill}
    hitSlop={8}
    accessibilityRole="button"
    accessibilityLabel="Close the player. Music keeps playing"
    onPress={minimize}
    style={styles.close}
  >
    <Icon name="chevron.down" size={iconSize.md} color={c.textOnMediaSecondary} weight="semibold" />
  </Touchable>
);

function Controls({ layout }: { layout: NowPlayingLayout }) {
  const low = layout.mode === 'landscape';
  return (
    <View style={[styles.controls, low && styles.lowControls, { width: layout.contentWidth }]}>
      <TimeRow />
      <Transport low={low} />
      <BottomRow low={low} />
    </View>
  );
}

const CLOSE_SIZE = 44;
const PILL_INSET = 5;
const PILL_MARGIN = CLOSE_SIZE + spacing.md;

const styles = StyleSheet.create({
  fill: { flex: 1 },
  column: { flex: 1, alignItems: 'center' },
  columns: { flex: 1, flexDirection: 'row' },
  middle: { alignItems: 'center', justifyContent: 'center' },
  art: { alignItems: 'center', justifyContent: 'center', minHeight: 140, marginVertical: spacing.md },
  panel: { marginTop: spacing.sm },
  side: { flex: 1, paddingHorizontal: spacing.xl, paddingBottom: spacing.lg },
  beside: { justifyContent: 'center' },
  header: {
    alignSelf: 'stretch',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.sm,
    paddingBottom: spacing.sm,
  },
  grabber: { width: 40, height: 5, borderRadius: 3, backgroundColor: 'rgba(255,255,255,0.40)' },
  closeLine: { height: CLOSE_SIZE, marginLeft: -spacing.sm, alignItems: 'flex-start' },
  close: { width: CLOSE_SIZE, height: CLOSE_SIZE, alignItems: 'center', justifyContent: 'center' },
  controls: { gap: spacing.md, paddingTop: spacing.sm },
  lowControls: { gap: spacing.sm, paddingTop: 0 },
});
