import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { type SharedValue } from 'react-native-reanimated';
import { Pressable } from '@/platform/tv';
import { withAlpha } from '@/theme/text';
import { dark } from '@/theme/tokens';
import { startScale, tv, tvFont, tvm, u } from '@/theme/tv';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { LogoMark } from '@/ui/logoMark';
import { type MenuEntryProps, type MenuLook, type NowPlayingEntryProps, useFade } from './menuLook';

const { size, color, type } = tvm;
const LEFT_TO_RIGHT = { start: { x: 0, y: 0 }, end: { x: 1, y: 0 } };
const BOX = u(size.railItem);
const ENTRY_X = u(32);
const ENTRY_INSET = u(size.railX) - ENTRY_X;
const ENTRY_WIDE = u(396);

function Backdrop({ progress }: { progress: SharedValue<number> }) {
  const fade = useFade(progress);
  return (
    <View aria-hidden style={styles.backdrop}>
      <LinearGradient
        {...LEFT_TO_RIGHT}
        colors={[withAlpha(dark.bg, 0.8), withAlpha(dark.bg, 0.35), withAlpha(dark.bg, 0)]}
        // Clear where the pages begin.
        locations={[0, 0.45, 0.76]}
        style={styles.railScrim}
      />
      <Animated.View style={[StyleSheet.absoluteFill, fade]}>
        <LinearGradient
          {...LEFT_TO_RIGHT}
          // Nothing of the page shines through the menu's words.
          colors={[dark.bg, dark.bg, withAlpha(dark.bg, 0)]}
          locations={[0, size.menuWidth / size.menuScrimWidth, 1]}
          style={StyleSheet.absoluteFill}
        />
      </Animated.View>
      <View style={styles.logo}>
        <LogoMark size={u(44)} color={dark.accent} />
      </View>
      <Animated.Text numberOfLines={1} style={[styles.name, fade]}>
        quorvane
      </Animated.Text>
    </View>
  );
}

const Entries: MenuLook['Entries'] = ({ children, bottom }) => (
  <>
    <View style={styles.main}>{children}</View>
    <View style={styles.bottom}>{bottom}</View>
  </>
);

const Plate = () => <View style={styles.plate} />;

function MenuEntry({ press, label, icon, open, selected, focused, progress }: MenuEntryProps) {
  const fade = useFade(progress);
  const iconColor = focused ? color.plateText : selected ? dark.text : dark.text2;
  const labelColor = focused ? color.plateText : selected ? dark.text : color.captionRest;
  const labelWeight = focused ? '600' : selected ? '700' : type.menu.fontWeight;
  return (
    <Pressable {...press} style={[styles.entry, open && styles.entryWide]}>
      {focused && <Plate />}
      {selected && !focused && <View style={styles.mark} />}
      <View style={[styles.box, !selected && !focused && styles.resting]}>
        <Icon
          name={icon}
          size={u(size.railIcon)}
          color={iconColor}
          weight={selected || focused ? 'semibold' : undefined}
        />
      </View>
      {open && (
        <Animated.Text
          numberOfLines={1}
          style={[styles.label, { color: labelColor, fontWeight: labelWeight }, fade]}
        >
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
  return (
    <View style={[styles.nowPlaying, open && styles.entryWide]}>
      <Pressable {...coverPress} style={styles.cover}>
        {cover && <Plate />}
        <View style={styles.box}>
          <ItemImage
            item={item}
            variant="square"
            width={BOX}
            aspectRatio={1}
            rounded={u(size.plateRadius)}
            hideArtTitle
          />
        </View>
        {open && (
          <Animated.View style={[styles.texts, fade]}>
            <Text numberOfLines={1} style={[styles.caption, cover && { color: color.plateText2 }]}>
              NOW PLAYING
            </Text>
            <Text numberOfLines={1} style={[styles.title, cover && { color: color.plateText }]}>
              {item.Name}
            </Text>
          </Animated.View>
        )}
      </Pressable>
      {open && (
        <Animated.View style={fade}>
          <Pressable {...togglePress} style={styles.box}>
            {toggle && <Plate />}
            <Icon
              name={playing ? 'pause.fill' : 'play.fill'}
              size={u(size.railIcon)}
              color={toggle ? color.plateText : dark.text}
            />
          </Pressable>
        </Animated.View>
      )}
    </View>
  );
}

/** Lies over the pages' left edge, without a ground of its own. */
export const modernMenu: MenuLook = {
  railWidth: u(size.rail),
  menuWidth: u(size.menuWidth),
  Backdrop,
  Entries,
  MenuEntry,
  NowPlayingEntry,
};

const styles = StyleSheet.create({
  backdrop: {
    position: 'absolute',
    left: 0,
    top: 0,
    bottom: 0,
    width: Math.min(u(size.menuScrimWidth), Math.round(tv.baseWidth * startScale)),
    pointerEvents: 'none',
  },
  railScrim: { position: 'absolute', left: 0, top: 0, bottom: 0, width: u(size.railScrimWidth) },
  logo: { position: 'absolute', left: u(42), top: u(54) },
  name: {
    position: 'absolute',
    left: u(102),
    top: u(58),
    fontSize: u(30),
    lineHeight: u(36),
    fontWeight: '700',
    color: dark.text,
  },
  main: { flex: 1, justifyContent: 'center', gap: u(size.menuItemGap) },
  bottom: { position: 'absolute', left: 0, right: 0, bottom: u(54) },
  entry: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: u(22),
    marginLeft: ENTRY_X,
    paddingLeft: ENTRY_INSET,
    width: BOX + ENTRY_INSET,
    height: u(size.menuItemHeight),
  },
  entryWide: { width: ENTRY_WIDE },
  plate: {
    ...StyleSheet.absoluteFill,
    borderRadius: u(size.plateRadius),
    backgroundColor: color.plate,
  },
  mark: {
    position: 'absolute',
    left: ENTRY_INSET - u(12) - u(size.railMark.width),
    top: (u(size.menuItemHeight) - u(size.railMark.height)) / 2,
    width: u(size.railMark.width),
    height: u(size.railMark.height),
    borderRadius: u(2),
    backgroundColor: dark.accent,
  },
  box: { width: BOX, height: BOX, alignItems: 'center', justifyContent: 'center' },
  resting: { opacity: 0.85 },
  label: { ...tvFont(type.menu), flex: 1 },
  nowPlaying: {
    flexDirection: 'row',
    alignItems: 'center',
    marginLeft: ENTRY_X,
    marginBottom: u(size.railItemGap),
    width: BOX + ENTRY_INSET,
    height: u(size.menuItemHeight),
  },
  cover: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: u(22),
    height: '100%',
    paddingLeft: ENTRY_INSET,
  },
  texts: { flex: 1 },
  caption: { ...tvFont(type.eyebrow), color: dark.text2 },
  title: { ...tvFont(type.menu), fontSize: u(30), lineHeight: u(36), fontWeight: '600', color: dark.text },
});
