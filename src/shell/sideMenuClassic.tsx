import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { Pressable } from '@/platform/tv';
import { font, withAlpha } from '@/theme/text';
import { dark, radius, type } from '@/theme/tokens';
import { tv, u } from '@/theme/tv';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { type MenuEntryProps, type MenuLook, type NowPlayingEntryProps, useFade } from './menuLook';

const RAIL = u(tv.railWidth);
const MENU = u(tv.menuWidth);
const ROW_X = u(tv.railX);
const ROW_RIGHT = 8;
const ROW_HEIGHT = u(tv.railItemHeight);
const ICON = u(tv.railIcon);
/** From the row's edge to its icon, which stands in the middle of what the rail shows of the row. */
const ICON_X = Math.round((RAIL - ROW_X - ROW_RIGHT - ICON) / 2);

function Backdrop({ progress, open }: { progress: SharedValue<number>; open: boolean }) {
  const { width } = useWindowDimensions();
  const fade = useFade(progress);
  const unfade = useAnimatedStyle(() => ({ opacity: 1 - progress.get() }));
  const slide = useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [{ translateX: (progress.get() - 1) * (MENU - RAIL) }],
  }));
  const edge = withAlpha(dark.bg, 0.92);
  return (
    <View aria-hidden style={styles.backdrop}>
      <View style={styles.rail} />
      <Animated.View style={[styles.separator, unfade]} />
      <Animated.View style={[styles.scrim, { width }, fade]}>
        <LinearGradient
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 0 }}
          colors={[edge, edge, withAlpha(dark.bg, 0.55)]}
          locations={[0, MENU / Math.max(1, width), 1]}
          style={StyleSheet.absoluteFill}
        />
      </Animated.View>
      <Animated.View style={[styles.panel, slide]} />
      <View style={styles.glyph}>
        <Icon name="line.horizontal.3" size={ICON} color={open ? dark.text : dark.text2} />
      </View>
    </View>
  );
}

const Entries: MenuLook['Entries'] = ({ children, bottom }) => (
  <View style={styles.column}>
    {children}
    {bottom}
  </View>
);

function MenuEntry({ press, label, icon, open, selected, focused, progress }: MenuEntryProps) {
  const fade = useFade(progress);
  const color = focused ? dark.bg : selected ? dark.text : dark.text2;
  return (
    <Pressable {...press} style={[styles.row, styles.entry, focused && styles.focused]}>
      {selected && !focused && <View style={styles.mark} />}
      <Icon name={icon} size={ICON} color={color} weight={selected ? 'semibold' : undefined} />
      {open && (
        <Animated.Text numberOfLines={1} style={[styles.label, selected && styles.bold, { color }, fade]}>
          {label}
        </Animated.Text>
      )}
    </Pressable>
  );
}

function NowPlayingEntry({
  item,
  playing,
  open,
  cover,
  toggle,
  progress,
  coverPress,
  togglePress,
}: NowPlayingEntryProps) {
  const fade = useFade(progress);
  const onFocused = { color: dark.bg };
  return (
    <View style={styles.row}>
      <Pressable {...coverPress} style={[styles.entry, styles.cover, cover && styles.focused]}>
        <ItemImage
          item={item}
          variant="square"
          width={ICON}
          aspectRatio={1}
          rounded={radius.xs}
          hideArtTitle
        />
        {open && (
          <Animated.View style={[styles.texts, fade]}>
            <Text numberOfLines={1} style={[styles.caption, cover && onFocused]}>
              NOW PLAYING
            </Text>
            <Text numberOfLines={1} style={[styles.title, cover && onFocused]}>
              {item.Name}
            </Text>
          </Animated.View>
        )}
      </Pressable>
      {open && (
        <Animated.View style={fade}>
          <Pressable {...togglePress} style={[styles.toggle, toggle && styles.focused]}>
            <Icon
              name={playing ? 'pause.fill' : 'play.fill'}
              size={ICON}
              color={toggle ? dark.bg : dark.text}
            />
          </Pressable>
        </Animated.View>
      )}
    </View>
  );
}

/** Has a ground of its own: the pages stand beside it. */
export const classicMenu: MenuLook = {
  railWidth: RAIL,
  menuWidth: MENU,
  Backdrop,
  Entries,
  MenuEntry,
  NowPlayingEntry,
};

const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  rail: { ...StyleSheet.absoluteFill, backgroundColor: dark.bg },
  separator: {
    position: 'absolute',
    right: 0,
    top: 0,
    bottom: 0,
    width: 2 * StyleSheet.hairlineWidth,
    backgroundColor: withAlpha(dark.text, 0.16),
  },
  scrim: { position: 'absolute', left: 0, top: 0, bottom: 0 },
  panel: {
    position: 'absolute',
    left: 0,
    top: 0,
    bottom: 0,
    width: MENU,
    backgroundColor: withAlpha(dark.bg, 0.97),
  },
  glyph: { position: 'absolute', left: ROW_X + ICON_X, top: u(tv.safeY) },
  column: { flex: 1, justifyContent: 'center' },
  row: { flexDirection: 'row', marginLeft: ROW_X, marginRight: ROW_RIGHT },
  entry: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: u(28),
    minHeight: ROW_HEIGHT,
    paddingLeft: ICON_X,
    borderRadius: u(radius.lg),
  },
  focused: { backgroundColor: dark.text },
  mark: {
    position: 'absolute',
    left: 0,
    top: ROW_HEIGHT / 4,
    width: 3,
    height: ROW_HEIGHT / 2,
    borderRadius: 2,
    backgroundColor: dark.accent,
  },
  label: { ...font(type.title3), flex: 1 },
  bold: { fontWeight: '700' },
  cover: { flex: 1, paddingRight: ICON_X },
  texts: { flex: 1 },
  caption: { ...font(type.caption1), color: dark.text2 },
  title: { ...font(type.title3), color: dark.text },
  toggle: {
    width: ROW_HEIGHT,
    height: ROW_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: u(radius.lg),
  },
});
