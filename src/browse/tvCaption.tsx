import { use } from 'react';
import { PixelRatio, StyleSheet, Text, type TextStyle, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { isTV } from '@/theme/flags';
import { titleLines } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { sizes, spacing, tvCaption, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TouchFocusMark } from '@/ui/touchable';

// The caption under every kind of tile, and how a tile shows a TV's focus: the modern look rings the picture,
// the classic one puts a white plate under the caption. All of it follows the mark of the control around it,
// so that nothing is drawn anew when the focus moves.

type Mark = SharedValue<number>;

/** How far the classic caption stands in from the edges of its plate. */
const TV_CAPTION_PAD = isTV && !isTvModern ? scaled(spacing.sm) : 0;

export const tvTileRadius = (radius: number): number => (isTvModern ? u(tvm.size.tileRadius) : radius);

const MODERN = {
  title: { ...tvFont(tvm.type.tileTitle), marginTop: u(12) },
  meta: { ...tvFont(tvm.type.tileMeta), marginTop: u(2) },
};
const PLAIN = {
  title: { ...font(type.tileTitle), marginTop: scaled(sizes.tileTitleGap) },
  meta: { ...font(type.caption1), marginTop: sizes.tileMetaGap },
};

/** How much room a caption takes at the size that the system's letters have. */
export function captionHeight(): number {
  const letters = PixelRatio.getFontScale();
  const { title, meta } = isTvModern ? MODERN : PLAIN;
  const lines = (title.lineHeight ?? 0) * titleLines() + (meta.lineHeight ?? 0);
  const gaps = isTvModern ? u(12) + u(2) : sizes.tileTitleGap + sizes.tileMetaGap;
  return gaps + letters * lines + TV_CAPTION_PAD;
}

export type TileCaptionProps = {
  title: string;
  sub?: string | null;
  /** Leaves the room of the second line where there is none. */
  keepSubLine?: boolean;
  /** Of the title. */
  lines?: number;
};

export function TileCaption({ title, sub, keepSubLine = false, lines = 1 }: TileCaptionProps) {
  const { c } = useTheme();
  const mark = use(TouchFocusMark);
  const isModern = isTvModern && mark !== null;
  const form = isModern ? MODERN : PLAIN;
  const meta = sub || (keepSubLine ? ' ' : null);
  return (
    <View style={mark && styles.strip}>
      <Line
        text={title}
        lines={lines}
        style={form.title}
        mark={mark}
        rest={isModern ? tvm.color.captionRest : c.text}
        lit={isTvModern ? c.text : tvCaption.focusText}
      />
      {meta && (
        <Line
          text={meta}
          lines={1}
          style={form.meta}
          mark={mark}
          rest={isModern ? c.text3 : c.text2}
          lit={isTvModern ? c.text2 : tvCaption.focusText2}
        />
      )}
    </View>
  );
}

type LineProps = {
  text: string;
  lines: number;
  style: TextStyle;
  mark: Mark | null;
  rest: string;
  lit: string;
};

function Line({ text, lines, style, mark, rest, lit }: LineProps) {
  const script = scriptStyle(text, style);
  if (mark)
    return (
      <CaptionText mark={mark} lines={lines} style={[style, script]} rest={rest} lit={lit}>
        {text}
      </CaptionText>
    );
  return (
    <Text numberOfLines={lines} style={[style, script, { color: rest }]}>
      {text}
    </Text>
  );
}

function CaptionText({
  mark,
  lines,
  style,
  rest,
  lit,
  children,
}: Omit<LineProps, 'text' | 'style' | 'mark'> & {
  mark: Mark;
  style: (TextStyle | null)[];
  children: string;
}) {
  const color = useAnimatedStyle(() => ({ color: mark.get() > 0.5 ? lit : rest }));
  return (
    <Animated.Text numberOfLines={lines} style={[style, color]}>
      {children}
    </Animated.Text>
  );
}

type ArtRingProps = {
  /** Of the picture's corners. */
  radius: number;
  /** The picture's height, for a ring that stands beside the picture and not in it. */
  artHeight?: number;
};

/** The modern look's focus: a ring around the picture. */
export function TvArtRing(props: ArtRingProps) {
  const mark = use(TouchFocusMark);
  return isTvModern && mark ? <Ring {...props} mark={mark} /> : null;
}

const RING_WIDTH = u(tvm.size.ringWidth);
const RING_OUT = u(tvm.size.ringGap) + RING_WIDTH;

function Ring({ radius, artHeight, mark }: ArtRingProps & { mark: Mark }) {
  const opacity = useAnimatedStyle(() => ({ opacity: mark.get() }));
  const end = artHeight === undefined ? { bottom: -RING_OUT } : { height: artHeight + 2 * RING_OUT };
  return <Animated.View style={[styles.ring, { borderRadius: radius + RING_OUT }, end, opacity]} />;
}

type FocusFillProps = { artHeight: number; radius: number };

/** The classic look's focus: a plate that continues the picture down behind the caption. */
export function TileFocusFill(props: FocusFillProps) {
  const mark = use(TouchFocusMark);
  return !isTvModern && mark ? <Fill {...props} mark={mark} /> : null;
}

function Fill({ artHeight, radius, mark }: FocusFillProps & { mark: Mark }) {
  const opacity = useAnimatedStyle(() => ({ opacity: mark.get() }));
  const place = {
    top: artHeight - radius,
    borderBottomLeftRadius: radius,
    borderBottomRightRadius: radius,
  };
  return <Animated.View style={[styles.fill, place, opacity]} />;
}

const styles = StyleSheet.create({
  strip: { paddingHorizontal: TV_CAPTION_PAD, paddingBottom: TV_CAPTION_PAD },
  ring: {
    position: 'absolute',
    top: -RING_OUT,
    left: -RING_OUT,
    right: -RING_OUT,
    borderWidth: RING_WIDTH,
    borderColor: tvm.color.ring,
    pointerEvents: 'none',
  },
  fill: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    backgroundColor: tvCaption.focusFill,
    pointerEvents: 'none',
  },
});
