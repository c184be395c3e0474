import type { ReactNode, Ref } from 'react';
import { ScrollView, Text, type View } from 'react-native';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { dark, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';

const TV_TITLE_GAP = u(28);
/** What pages leave below a toolbar. */
export const TV_TOOLBAR_GAP = u(28);
/** Items have a padding of their own: the row begins this much earlier, so that the first label meets the margin. */
const TV_TOOLBAR_SHIFT = u(tvm.size.toolbarPadX);

const titleStyle = { ...tvFont(tvm.type.pageTitle), color: dark.text, marginBottom: TV_TITLE_GAP };

const inLine = { ...(isTvModern ? tvFont(tvm.type.pageTitle) : font(type.title1)), flexShrink: 1 };

/** A TV's pages have no bar that would name them. */
export function TvPageTitle({ title, top = u(20) }: { title: string; top?: number }) {
  return (
    <Text accessibilityRole="header" numberOfLines={1} style={[titleStyle, { marginTop: top }]}>
      {title}
    </Text>
  );
}

/** The same for both looks, in a line with other controls. */
export function TvTitle({ title }: { title: string }) {
  const { c } = useTheme();
  return (
    <Text accessibilityRole="header" numberOfLines={1} style={[inLine, { color: c.text }]}>
      {title}
    </Text>
  );
}

/** A row of toolbar items or tabs from edge to edge of the page. */
export function TvToolbarRow({
  children,
  inset,
  tabs = false,
  chosen,
  ref,
}: {
  children: ReactNode;
  /** The page's side margin. */
  inset: number;
  /** Leaves room for the lines under tabs. */
  tabs?: boolean;
  /** Where the focus comes in, instead of where it was last. */
  chosen?: View | null;
  ref?: Ref<ScrollView>;
}) {
  return (
    <TvButtonRow
      destinations={chosen ? [chosen] : undefined}
      style={{ flexGrow: 0, marginHorizontal: -inset }}
    >
      <ScrollView
        ref={ref}
        horizontal
        showsHorizontalScrollIndicator={false}
        style={{ flexGrow: 0 }}
        contentContainerStyle={{
          flexDirection: 'row',
          alignItems: 'center',
          gap: u(tvm.size.toolbarGap),
          paddingLeft: inset - TV_TOOLBAR_SHIFT,
          paddingRight: inset,
          paddingBottom: tabs ? u(tvm.size.underlineGap + tvm.size.underline) : 0,
        }}
      >
        {children}
      </ScrollView>
    </TvButtonRow>
  );
}
