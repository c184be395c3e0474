import { type ReactNode, type Ref, useEffect, useLayoutEffect, useState } from 'react';
import { type AccessibilityRole, Modal, StyleSheet, View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { holdPageKeys } from '@/platform/pageKeys';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvPageContext } from '@/tvfocus/page';
import { useTvBack } from '@/tvfocus/remote';
import { SheetPanel } from './sheetPanel';
import {
  modalUp,
  nextPhase,
  nextSheetId,
  noteOpenSheet,
  type SheetEvent,
  type SheetPhase,
  sheetTurns,
} from './sheetRules';
import { ToastHost } from './toastHost';
import { AbovePage, isLit, Touchable } from './touchable';

export { afterSheets, closeSheets } from './sheetRules';

export type SheetProps = {
  visible: boolean;
  title?: string | null;
  subtitle?: string;
  /** Drawn left of the titles, such as an item's picture. */
  art?: ReactNode;
  /** Every way of dismissing the sheet calls this; the owner then clears `visible`. */
  onClose: () => void;
  /** In place of that, when something comes which nobody here has asked for. */
  onMakeWay?: () => void;
  doneLabel?: string;
  fixedHeight?: boolean;
  children?: ReactNode;
};

/** An exit that never reports its end. */
const EXIT_FALLBACK_MS = 500;
/** Between a sheet's end and the next one's start. */
const PAUSE_MS = 80;

/** Goes through the phases of a sheet, one sheet after the other. */
function useSheetPhase(visible: boolean) {
  const [id] = useState(nextSheetId);
  const [phase, setPhase] = useState<SheetPhase>('hidden');
  const [seen, setSeen] = useState(false);
  const [send] = useState(() => (event: SheetEvent) => setPhase((old) => nextPhase(old, event)));
  if (visible !== seen) {
    setSeen(visible);
    send(visible ? 'open' : 'close');
  }
  // Before the effects of a sheet that opens in the same step, which asks whether one is leaving.
  useLayoutEffect(() => {
    if (phase === 'leaving') sheetTurns.leaving(id);
  }, [phase, id]);
  useEffect(() => {
    if (phase === 'waiting') return sheetTurns.whenClear(() => send('clear'));
    if (phase === 'shown') sheetTurns.gone(id);
    if (phase === 'hidden') setTimeout(() => sheetTurns.gone(id), PAUSE_MS);
    if (phase === 'leaving') {
      const timer = setTimeout(() => send('left'), EXIT_FALLBACK_MS);
      return () => clearTimeout(timer);
    }
  }, [phase, id, send]);
  useEffect(() => () => sheetTurns.gone(id), [id]);
  useLayoutEffect(() => (visible ? holdPageKeys() : undefined), [visible]);
  return { phase, send };
}

/** The app's one sheet: comes up from the bottom edge, on a TV in the middle. */
export function Sheet(props: SheetProps) {
  const { visible, onClose, onMakeWay = onClose } = props;
  const { phase, send } = useSheetPhase(visible);
  // Until the sheet is up, which then hears the key itself.
  useTvBack(visible, onClose);
  useEffect(() => (visible ? noteOpenSheet(onMakeWay) : undefined), [visible, onMakeWay]);
  // The owner may clear its data as it closes the sheet, which then leaves as it last looked.
  const [held, setHeld] = useState(props);
  if (visible && held !== props) setHeld(props);
  const content = visible ? props : held;

  // A page has several sheets, most of which never open.
  if (!modalUp(phase)) return null;
  return (
    <Modal
      visible
      transparent
      animationType="none"
      statusBarTranslucent
      navigationBarTranslucent
      onRequestClose={onClose}
    >
      {/* The page behind must not scroll after the sheet's focus. */}
      <GestureHandlerRootView style={styles.fill} onFocus={(event) => event.stopPropagation()}>
        <AbovePage value>
          <SafeAreaProvider>
            <TvPageContext value={null}>
              <SheetPanel
                {...content}
                onClose={onClose}
                leaving={phase === 'leaving'}
                onLeft={() => send('left')}
              />
            </TvPageContext>
          </SafeAreaProvider>
          {/* Else what is said meanwhile would stand behind the sheet. */}
          {phase === 'shown' && <ToastHost overlay />}
        </AbovePage>
      </GestureHandlerRootView>
    </Modal>
  );
}

export type SheetRowProps = {
  children: ReactNode;
  onPress: () => void;
  /** No separator under the row. */
  last?: boolean;
  accessibilityLabel: string;
  accessibilityRole?: AccessibilityRole;
  checked?: boolean;
  preferredFocus?: boolean;
  /** Holds its place, but can't be pressed yet. */
  still?: boolean;
  onFocus?: () => void;
  ref?: Ref<View>;
};

export function SheetRow({
  children,
  onPress,
  last,
  accessibilityLabel,
  accessibilityRole = 'button',
  checked,
  preferredFocus,
  still,
  onFocus,
  ref,
}: SheetRowProps) {
  const styles = useStyles(makeRowStyles);
  const touch = {
    ref,
    kind: 'row',
    onPress,
    accessibilityRole,
    accessibilityLabel,
    accessibilityState: checked === undefined ? undefined : { checked },
    hasTVPreferredFocus: preferredFocus,
    onFocus,
  } as const;
  const line = (
    <View style={isTvModern ? styles.modernLine : [styles.line, !last && styles.separated]}>{children}</View>
  );
  if (still) return <View style={!isTvModern && styles.row}>{line}</View>;
  if (isTvModern)
    return (
      <Touchable {...touch} style={styles.modernRow}>
        {line}
      </Touchable>
    );
  return (
    <Touchable {...touch} style={(state) => [styles.row, isLit(state) && styles.lit]}>
      {line}
    </Touchable>
  );
}

/** The card of a list in a sheet, and the label of a row. */
export const makeSheetStyles = createStyles(({ c }) => ({
  group: isTvModern ? {} : { backgroundColor: c.surface, borderRadius: radius.lg, overflow: 'hidden' },
  rowText: {
    flex: 1,
    color: c.text,
    ...(isTvModern
      ? { ...tvFont(tvm.type.body), fontSize: u(30), lineHeight: u(36), fontWeight: '500' }
      : font(type.body)),
  },
}));

const makeRowStyles = createStyles(({ c }) => ({
  row: { backgroundColor: c.surface, paddingLeft: spacing.lg },
  lit: { backgroundColor: c.surface3 },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: scaled(sizes.settingsRow + 8),
    paddingVertical: spacing.sm,
    paddingRight: spacing.lg,
  },
  separated: { borderBottomWidth: sizes.hairline, borderBottomColor: c.separator },
  modernRow: { borderRadius: u(tvm.size.listRowRadius) },
  modernLine: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: u(20),
    minHeight: u(tvm.size.listRowHeight),
    paddingHorizontal: u(24),
  },
}));

const styles = StyleSheet.create({ fill: { flex: 1 } });
