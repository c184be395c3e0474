import { memo, type ReactNode, useEffect, useRef } from 'react';
import { StyleSheet, type View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';
import { iconSize, radius, sizes } from '@/theme/tokens';
import { focusView } from '@/tvfocus/engine';
import type { Drag } from './drag';
import { DragRow } from './dragRow';
import { Icon } from './icon';
import { Touchable } from './touchable';
import { TV_ROW_BUTTON, TvIconButton } from './tvButtons';

type HandleProps = {
  position: number;
  total: number;
  drag: Drag;
  name: string;
  /** On a TV each new one brings the focus to this row's handle. */
  focus: object | null;
  onMenu(position: number): void;
};

type ReorderRowProps = HandleProps & { draw(position: number, handle: ReactNode): ReactNode };

/** A row with a handle: to be dragged by, and for the menu of its moves. */
export const ReorderRow = memo(function ReorderRow({ draw, ...handle }: ReorderRowProps) {
  const { position, drag } = handle;
  return (
    <DragRow position={position} drag={drag}>
      {(grip) => draw(position, isTV ? <MoveButton {...handle} /> : grip(<Handle {...handle} />))}
    </DragRow>
  );
});

function Handle({ position, total, drag, name, onMenu }: HandleProps) {
  const { c } = useTheme();
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      accessibilityRole="button"
      accessibilityLabel={`Move ${name}`}
      accessibilityActions={[
        { name: 'moveUp', label: `Move ${name} up` },
        { name: 'moveDown', label: `Move ${name} down` },
      ]}
      onAccessibilityAction={({ nativeEvent: { actionName } }) => {
        if (actionName === 'moveUp' && position > 0) drag.move(position, position - 1);
        if (actionName === 'moveDown' && position < total - 1) drag.move(position, position + 1);
      }}
      style={styles.handle}
      // The end of a drag is no press.
      onPress={() => !drag.dropping.get() && onMenu(position)}
    >
      <Icon name="line.3.horizontal" size={iconSize.md} color={c.text3} />
    </Touchable>
  );
}

const FOCUS_MS = 50;

function MoveButton({ name, position, focus, onMenu }: HandleProps) {
  const button = useRef<View>(null);
  useEffect(() => {
    if (!focus) return;
    const timer = setTimeout(() => focusView(button.current), FOCUS_MS);
    return () => clearTimeout(timer);
  }, [focus]);
  return (
    <TvIconButton
      ref={button}
      icon="arrow.up.arrow.down"
      label={`Move ${name}`}
      size={TV_ROW_BUTTON}
      plain
      onPress={() => onMenu(position)}
    />
  );
}

const styles = StyleSheet.create({
  handle: {
    width: sizes.iconButton,
    height: sizes.iconButton,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
