import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { createContext, type ReactNode, use } from 'react';
import { player } from '@/playback/player';
import { usePlayForEveryone } from '@/together/labels';
import type { IconName } from '@/ui/icon';
import { useHeroActions } from './heroActions';
import { type HeroAction, type HeroKind, heroLayout } from './heroLayout';
import { resumeOf } from './resume';

/** What stands under the top of a page. */
export type PageBelow<Row> = {
  beforeRows?: ReactNode;
  rows?: readonly Row[];
  rowKey?(row: Row, index: number): string;
  renderRow?(row: Row, index: number): ReactNode;
  /** The last of the rows is near. */
  onEndReached?(): void;
  footer?: ReactNode;
};

/** What the page of one kind of item gives to the frame that all pages share. */
export type DetailProps<Row> = PageBelow<Row> & {
  item: BaseItemDto;
  /** Short facts; empty ones are left out. */
  meta: readonly (string | null | undefined)[];
  /** A line beside the title: the show, the artist. */
  eyebrow?: string | null;
  /** Makes a link of that line. */
  onEyebrowPress?: () => void;
  playable?: boolean;
  playLabel?: string;
  onPlay?: () => void;
  onShuffle?: () => void;
  extraActions?: readonly HeroAction[];
  sheets?: ReactNode;
  onRefresh?(): Promise<unknown>;
};

export type PlayControl = {
  /** As it reads without a shuffle button beside it. */
  label: string;
  /** Beside a shuffle button. */
  plainLabel: string;
  icon: IconName;
  disabled: boolean;
  /** How much was seen, from 0 to 1. */
  progress: number | null;
  /** What is said of that. */
  progressWord: 'played' | 'watched';
  onPress: () => void;
};

/** What the top of a page draws. */
export type DetailTop = {
  item: BaseItemDto;
  kind: HeroKind;
  facts: readonly string[];
  eyebrow?: string | null;
  onEyebrowPress?: () => void;
  play: PlayControl | null;
  onShuffle?: () => void;
  actions: readonly HeroAction[];
  /** The item is a server's, and has the menu of such items. */
  hasMenu: boolean;
  /** Tells how far loading has come, or what failed. */
  status?: ReactNode;
  credits?: readonly string[];
};

export type PageProps<Row> = PageBelow<Row> & {
  top: DetailTop;
  sheets?: ReactNode;
  onRefresh?(): Promise<unknown>;
};

export function useDetailTop<Row>(props: DetailProps<Row>): DetailTop {
  const { item, playable = false, playLabel, onPlay, onShuffle, extraActions } = props;
  const group = usePlayForEveryone();
  const resume = resumeOf(item);
  const play: PlayControl = {
    label: group?.label ?? playLabel ?? resume?.label ?? 'Play',
    plainLabel: group?.label ?? 'Play',
    // Only the host of a group may pick.
    icon: group?.locked ? 'lock.fill' : 'play.fill',
    disabled: !!group?.locked,
    progress: resume?.progress ?? null,
    progressWord: 'played',
    onPress: onPlay ?? (() => player.play({ item })),
  };
  return {
    item,
    kind: heroLayout(item),
    facts: props.meta.filter((fact) => !!fact) as string[],
    eyebrow: props.eyebrow,
    onEyebrowPress: props.onEyebrowPress,
    play: playable ? play : null,
    onShuffle,
    actions: useHeroActions(item, playable && resume !== null, extraActions),
    hasMenu: true,
  };
}

/** True while a page has only what the tile knew of its item. */
export const PartialItem = createContext(false);

/** Why there is no more on a page than that. */
export const PageProblem = createContext<{ error: unknown; onRetry(): unknown } | null>(null);

const DESCRIBED: (string | undefined)[] = ['Movie', 'Series', 'Episode'];

/** Room is kept for a description that most items of the kind have, so that nothing moves when it comes. */
export const useAwaitsOverview = ({ Type, Overview }: BaseItemDto): boolean =>
  use(PartialItem) && !Overview && DESCRIBED.includes(Type);

const ADVERTISED: (string | undefined)[] = ['Movie', 'Series'];

/** The same for the button of the trailer. */
export const useAwaitsTrailer = ({ Type }: BaseItemDto): boolean =>
  use(PartialItem) && ADVERTISED.includes(Type);
