import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { mediaColors, motion, sizes, type } from '@/theme/tokens';
import { tv, tvFocusBleed, tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import type { TouchState } from '@/ui/touchable';

// Round tiles show the focus around the circle, not around the whole tile.

const RING = isTvModern
  ? { width: u(tvm.size.ringWidth), gap: u(tvm.size.ringGap) }
  : isTV
    ? { width: tv.focusRingWidth, gap: tv.focusRingGap }
    : { width: 2, gap: 2 };

function scaleOf({ hovered, focused }: TouchState): number {
  if (isTV) return focused ? (isTvModern ? tvm.size.focusScale : tv.focusScale) : 1;
  return hovered || focused ? motion.press.hoverScale : 1;
}

/** A round picture with what a press, the pointer and the focus do to it. */
export function CircleFocus({
  state,
  width,
  children,
}: {
  state: TouchState;
  width: number;
  children: ReactNode;
}) {
  const { c } = useTheme();
  const { pressed, hovered, focused } = state;
  const shade = pressed ? mediaColors.pressOverlay : hovered && !isTV ? mediaColors.hoverOverlay : null;
  const out = RING.width + RING.gap;
  return (
    <View style={{ transform: [{ scale: scaleOf(state) }] }}>
      {children}
      {shade && <View style={[styles.fill, { borderRadius: width / 2, backgroundColor: shade }]} />}
      {focused && (
        <View
          style={[
            styles.ring,
            {
              top: -out,
              right: -out,
              bottom: -out,
              left: -out,
              borderRadius: width / 2 + out,
              borderWidth: RING.width,
              borderColor: isTV ? mediaColors.white : c.focusRing,
            },
          ]}
        />
      )}
    </View>
  );
}

/** How far a name grows with the system's letters: it must fit beneath its circle. */
const NAME_GROWTH = 1.5;

export function CircleCaption({
  title,
  meta,
  lines,
  width,
  focused,
}: {
  title: string;
  meta?: string | null;
  lines: number;
  width: number;
  focused: boolean;
}) {
  const { c } = useTheme();
  const rest = isTvModern ? tvm.color.captionRest : isTV ? c.text2 : c.text;
  const metaRest = isTvModern ? c.text3 : c.text2;
  const metaLit = isTvModern ? c.text2 : c.text;
  return (
    <>
      <Text
        numberOfLines={lines}
        maxFontSizeMultiplier={NAME_GROWTH}
        style={[
          styles.title,
          scriptStyle(title, styles.title),
          isTV && { marginTop: tvFocusBleed(width) },
          { color: focused ? c.text : rest },
        ]}
      >
        {title}
      </Text>
      {!!meta && (
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={NAME_GROWTH}
          style={[styles.meta, scriptStyle(meta, styles.meta), { color: focused ? metaLit : metaRest }]}
        >
          {meta}
        </Text>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  fill: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  ring: { position: 'absolute', pointerEvents: 'none' },
  title: {
    ...(isTvModern ? tvFont(tvm.type.tileTitle) : font(type.tileTitle)),
    marginTop: scaled(sizes.tileTitleGap),
    textAlign: 'center',
  },
  meta: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.caption1)),
    marginTop: isTvModern ? u(2) : sizes.tileMetaGap,
    textAlign: 'center',
  },
});
