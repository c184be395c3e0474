import { Stack } from 'expo-router';
import type { ReactNode } from 'react';
import { PLAIN_TYPES, type PlainKind } from '@/browse/plainArt';
import { detailScreenOptions } from '@/navigation/screenOptions';
import { isIconName } from '@/ui/icon';
import type { OutsideItem } from '@/ui/imageRules';
import type { HeroKind } from './heroLayout';
import type { DetailTop, PageBelow } from './page';
import { DetailPage } from './scaffold';

export type PlainPrimary = {
  label: string;
  /** How much was seen, from 0 to 1; null when nothing is known of that. */
  progress: number | null;
  disabled?: boolean;
  onPress(): void;
};

export type PlainAction = {
  key?: string;
  /** From outside: it may name no icon of the app. */
  icon: string;
  label: string;
  active?: boolean;
  onPress(): void;
};

export type PlainDetailProps = {
  kind: PlainKind;
  id: string;
  title: string;
  /** A line above the title. */
  eyebrow?: string;
  poster?: string | null;
  /** Undefined while nobody knows whether there is one: its room is kept, with the poster in it. */
  backdrop?: string | null;
  /** Of the main picture. */
  shape?: 'poster' | 'thumb' | 'square';
  /** Short facts, shown in one line. */
  lines: readonly string[];
  overview?: string;
  credits?: readonly string[];
  primary?: PlainPrimary | null;
  actions: readonly PlainAction[];
  /** Tells how far loading has come, or what failed. */
  status?: ReactNode;
};

const DEFAULT_ICON = 'square.grid.2x2';

function heroOf({ shape = 'poster', backdrop }: PlainDetailProps): HeroKind {
  if (shape === 'thumb') return 'wide';
  if (shape === 'square') return 'square';
  return backdrop === null ? 'poster' : 'backdrop';
}

function topOf(props: PlainDetailProps): DetailTop {
  const { kind, id, title, eyebrow, poster, backdrop, lines, overview, credits, primary, status } = props;
  const item: OutsideItem = {
    Id: id,
    Type: PLAIN_TYPES[kind],
    Name: title,
    Overview: overview,
    pictures: { poster, backdrop },
  };
  return {
    item,
    kind: heroOf(props),
    facts: lines,
    eyebrow,
    play: primary
      ? {
          label: primary.label,
          plainLabel: primary.label,
          icon: 'play.fill',
          disabled: !!primary.disabled,
          progress: primary.progress,
          progressWord: 'watched',
          onPress: primary.onPress,
        }
      : null,
    actions: props.actions.map(({ icon, ...action }) => ({
      ...action,
      icon: isIconName(icon) ? icon : DEFAULT_ICON,
    })),
    hasMenu: false,
    status,
    credits,
  };
}

/** The page of something that is not the server's: a provider's film or show, an extension's entry. */
export function PlainDetail<Row>({
  beforeRows,
  rows,
  rowKey,
  renderRow,
  onEndReached,
  footer,
  ...about
}: PlainDetailProps & PageBelow<Row>) {
  return (
    <>
      <Stack.Screen options={{ ...detailScreenOptions, title: '' }} />
      <DetailPage
        top={topOf(about)}
        beforeRows={beforeRows}
        rows={rows}
        rowKey={rowKey}
        renderRow={renderRow}
        onEndReached={onEndReached}
        footer={footer}
      />
    </>
  );
}
