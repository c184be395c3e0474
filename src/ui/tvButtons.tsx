import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { dark, radius, sizes } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import type { IconName } from './icon';
import { Touchable, type TouchableProps } from './touchable';
import { ClassicButtonBody, ClassicIconButtonBody } from './tvButtonsClassic';
import { actionFont, PlateIcon, TvActionBody, TvFocusPlate, TvPlateText, useActionScale } from './tvPlates';

const { color, size, type } = tvm;

/** Draws no focus of its own: the body does. */
const TvControl = (props: TouchableProps) => <Touchable accessibilityRole="button" ring={false} {...props} />;

const selectedState = (active?: boolean) => (active === undefined ? undefined : { selected: active });

type TvControlProps = Pick<TouchableProps, 'ref' | 'firstFocus' | 'onFocus' | 'onBlur'> & {
  onPress: () => void;
};

export function TvButton({
  label,
  icon,
  progress,
  active,
  isState = false,
  variant,
  accessibilityLabel = label,
  ...control
}: TvControlProps & {
  label: string;
  icon?: IconName;
  /** How much of it was seen, from 0 to 1. */
  progress?: number | null;
  active?: boolean;
  /** The label names a state, which isn't so while the button isn't active: it is grey then. */
  isState?: boolean;
  /** The classic look draws all alike. */
  variant?: 'primary' | 'text';
  accessibilityLabel?: string;
}) {
  const isOff = isState && active === false;
  return (
    <TvControl
      {...control}
      accessibilityLabel={accessibilityLabel}
      accessibilityState={selectedState(active)}
    >
      {isTvModern ? (
        <TvActionBody
          variant={variant}
          label={label}
          icon={icon}
          progress={progress}
          active={active}
          rest={isOff ? dark.text2 : dark.text}
        />
      ) : (
        <ClassicButtonBody label={label} icon={icon} progress={progress} off={isOff} />
      )}
    </TvControl>
  );
}

/** Size of a button on or beside a row of a list. */
export const TV_ROW_BUTTON = isTvModern ? size.railItem : sizes.iconButton;

export function TvIconButton({
  icon,
  label,
  size,
  active,
  plain,
  glyph,
  ...control
}: TvControlProps & {
  icon: IconName;
  label: string;
  /** Of the button; callers give each look its own. */
  size: number;
  /** Whether a toggle is on; leave it out for a plain command. */
  active?: boolean;
  /** Classic look: no fill until it has the focus. */
  plain?: boolean;
  /** Modern look: size of the icon; half the button's by default. */
  glyph?: number;
}) {
  return (
    <TvControl {...control} accessibilityLabel={label} accessibilityState={selectedState(active)}>
      {isTvModern ? (
        <Glyph icon={icon} box={u(size)} glyph={u(glyph ?? Math.round(size * 0.5))} active={active} />
      ) : (
        <ClassicIconButtonBody icon={icon} size={size} active={active} plain={plain} />
      )}
    </TvControl>
  );
}

function Glyph({
  icon,
  box,
  glyph,
  active,
}: {
  icon: IconName;
  box: number;
  glyph: number;
  active?: boolean;
}) {
  const scaling = useActionScale();
  return (
    <Animated.View style={[styles.glyph, { width: box, height: box }, scaling]}>
      <TvFocusPlate />
      <PlateIcon name={icon} size={glyph} rest={active === false ? dark.text2 : dark.text} />
      {active && <View style={[styles.activeLine, { bottom: Math.round((box - glyph) / 4) }]} />}
    </Animated.View>
  );
}

/** With a label it shows a choice and its value; without one it is a toggle or a command. */
export function TvToolbarItem({
  label,
  value,
  on,
  accessibilityLabel,
  ...control
}: TvControlProps & { label?: string; value: string; on?: boolean; accessibilityLabel?: string }) {
  const isToggle = !label;
  const isDim = isToggle && !on;
  return (
    <TvControl
      {...control}
      accessibilityLabel={accessibilityLabel ?? (label ? `${label}, ${value}` : value)}
      accessibilityState={isToggle && on !== undefined ? { checked: on } : undefined}
    >
      <View style={styles.toolbarItem}>
        <TvFocusPlate />
        {!isToggle && (
          <TvPlateText style={[toolbarFont, styles.medium]} rest={dark.text3} focus={color.plateText2}>
            {label}
          </TvPlateText>
        )}
        {isToggle && on && <PlateIcon name="checkmark" size={u(24)} rest={dark.text} />}
        <TvPlateText style={[toolbarFont, isDim && styles.medium]} rest={isDim ? dark.text2 : dark.text}>
          {value}
        </TvPlateText>
      </View>
    </TvControl>
  );
}

export function TvTab({
  label,
  selected,
  ...control
}: TvControlProps & { label: string; selected: boolean }) {
  return (
    <TvControl
      {...control}
      accessibilityRole="tab"
      accessibilityLabel={label}
      accessibilityState={{ selected }}
    >
      <View style={styles.tab}>
        <TvFocusPlate />
        <TvPlateText style={[actionFont, selected && styles.bold]} rest={selected ? dark.text : dark.text2}>
          {label}
        </TvPlateText>
        {selected && <View style={styles.underline} />}
      </View>
    </TvControl>
  );
}

const toolbarFont = tvFont(type.toolbar);

const styles = StyleSheet.create({
  glyph: { alignItems: 'center', justifyContent: 'center' },
  activeLine: {
    position: 'absolute',
    alignSelf: 'center',
    width: u(24),
    height: u(4),
    borderRadius: u(2),
    backgroundColor: dark.accent,
  },
  toolbarItem: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: u(14),
    height: u(size.toolbarItemHeight),
    paddingHorizontal: u(size.toolbarPadX),
  },
  medium: { fontWeight: '500' },
  bold: { fontWeight: '700' },
  tab: {
    justifyContent: 'center',
    height: u(size.toolbarItemHeight),
    paddingHorizontal: u(size.toolbarPadX),
  },
  underline: {
    position: 'absolute',
    left: u(size.toolbarPadX),
    right: u(size.toolbarPadX),
    top: '100%',
    marginTop: u(size.underlineGap),
    height: u(size.underline),
    borderRadius: radius.pill,
    backgroundColor: dark.accent,
  },
});
