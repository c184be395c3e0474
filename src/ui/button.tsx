import { ActivityIndicator, type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { titleLines } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { type ColorPalette, dark, iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon, type IconName } from './icon';
import { Touchable } from './touchable';
import { actionFont, PlateIcon, TvActionBox, TvPlateText } from './tvPlates';

type ButtonVariant = 'primary' | 'tonal' | 'tonalAccent' | 'small' | 'smallTonal' | 'text';

type ButtonProps = {
  title: string;
  onPress: () => void;
  variant?: ButtonVariant;
  icon?: IconName;
  /** Shows a spinner and takes no presses. */
  loading?: boolean;
  disabled?: boolean;
  style?: StyleProp<ViewStyle>;
  containerStyle?: StyleProp<ViewStyle>;
  accessibilityLabel?: string;
  /** On a TV the platform's focus begins here. */
  preferredFocus?: boolean;
  /** On a TV the page's focus begins here. */
  firstFocus?: boolean;
  /** For a title that names something: how many lines it may take. */
  lines?: number;
};

type BodyProps = Required<Pick<ButtonProps, 'title' | 'variant' | 'loading'>> &
  Pick<ButtonProps, 'icon' | 'style' | 'lines'>;

export function Button({
  title,
  onPress,
  variant = 'primary',
  icon,
  loading = false,
  disabled = false,
  style,
  containerStyle,
  accessibilityLabel = title,
  preferredFocus = false,
  firstFocus,
  lines,
}: ButtonProps) {
  const { c } = useTheme();
  const control = {
    onPress: loading ? undefined : onPress,
    // On a TV the focus waits here: it would leave a button that is off, and not come back.
    disabled: disabled || (loading && !isTV),
    hasTVPreferredFocus: preferredFocus,
    firstFocus,
    accessibilityRole: 'button',
    accessibilityLabel,
    accessibilityState: { disabled: disabled || loading, busy: loading },
  } as const;
  if (isTvModern) {
    return (
      <Touchable {...control} ring={false} containerStyle={[styles.start, containerStyle]}>
        <ModernBody title={title} variant={variant} icon={icon} loading={loading} style={style} />
      </Touchable>
    );
  }
  const { size, fill, pressedFill, corner } = LOOKS[variant];
  return (
    <Touchable
      {...control}
      kind={variant === 'text' ? 'plain' : 'button'}
      radius={corner}
      hitSlop={size === 'small' ? SMALL_REACH : undefined}
      containerStyle={containerStyle}
      style={({ pressed }) => [
        styles.body,
        SIZES[size].box,
        { borderRadius: corner },
        fill && pressedFill && { backgroundColor: c[pressed ? pressedFill : fill] },
        style,
      ]}
    >
      <Content title={title} variant={variant} icon={icon} loading={loading} lines={lines} />
    </Touchable>
  );
}

function Content({ title, variant, icon, loading, lines = titleLines() }: BodyProps) {
  const { c } = useTheme();
  const { size, ink } = LOOKS[variant];
  const color = loading ? UNSEEN : c[ink];
  return (
    <>
      {loading && <Spinner size={SIZES[size].spinner} color={c[ink]} />}
      {icon && <Icon name={icon} size={SIZES[size].icon} color={color} weight="semibold" grows />}
      <Text
        numberOfLines={lines}
        style={[SIZES[size].label, styles.label, icon && styles.besideIcon, { color }]}
      >
        {title}
      </Text>
    </>
  );
}

function ModernBody({ title, variant, icon, loading, style }: BodyProps) {
  const primary = variant === 'primary' || variant === 'small';
  const rest = primary ? dark.onAccent : dark.text;
  const colors = loading ? { rest: UNSEEN, focus: UNSEEN } : { rest };
  return (
    <TvActionBox primary={primary} style={style}>
      {/* Also seen on the white of the focus. */}
      {loading && <Spinner size={u(32)} color={primary ? rest : dark.text3} />}
      {icon && <PlateIcon name={icon} size={u(tvm.size.actionIcon)} {...colors} />}
      <TvPlateText style={[actionFont, primary && styles.bold]} {...colors}>
        {title}
      </TvPlateText>
    </TvActionBox>
  );
}

/** The title keeps its room below the spinner: the next button would come under the finger. */
const UNSEEN = 'transparent';
const Spinner = (look: { size: number; color: string }) => (
  <ActivityIndicator {...look} style={StyleSheet.absoluteFill} />
);

type Look = {
  size: 'large' | 'small' | 'text';
  fill?: keyof ColorPalette;
  pressedFill?: keyof ColorPalette;
  ink: keyof ColorPalette;
  corner: number;
};

const accent = { fill: 'accent', pressedFill: 'accentPressed' } as const;
const tonal = { fill: 'surface2', pressedFill: 'surface3' } as const;
const LOOKS: Record<ButtonVariant, Look> = {
  primary: { ...accent, size: 'large', ink: 'onAccent', corner: radius.lg },
  small: { ...accent, size: 'small', ink: 'onAccent', corner: radius.pill },
  tonal: { ...tonal, size: 'large', ink: 'text', corner: radius.lg },
  tonalAccent: { ...tonal, size: 'large', ink: 'accent', corner: radius.lg },
  smallTonal: { ...tonal, size: 'small', ink: 'text', corner: radius.pill },
  text: { size: 'text', ink: 'accent', corner: radius.lg },
};

const SIZES = {
  large: {
    box: { minHeight: scaled(sizes.buttonHeight), paddingHorizontal: scaled(spacing.xl) },
    label: font(type.headline),
    icon: scaled(iconSize.sm),
    spinner: scaled(20),
  },
  small: {
    box: { minHeight: scaled(sizes.buttonSmall), paddingHorizontal: scaled(spacing.lg) },
    label: font({ ...type.subheadline, fontWeight: '600' }),
    icon: scaled(iconSize.sm - 2),
    spinner: scaled(16),
  },
  text: {
    box: { minHeight: scaled(sizes.iconButton), paddingHorizontal: spacing.sm },
    label: font(type.body),
    icon: scaled(iconSize.sm),
    spinner: scaled(20),
  },
};

const SMALL_REACH = { top: 6, bottom: 6 };

const styles = StyleSheet.create({
  start: { alignSelf: 'flex-start' },
  body: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    paddingVertical: spacing.xs,
  },
  label: { flexShrink: 1, textAlign: 'center' },
  // In two lines it takes the button's whole width, and centred words would stand far from the icon.
  besideIcon: { textAlign: 'left' },
  bold: { fontWeight: '700' },
});
