import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { DownloadStatus } from '@/downloads/status';
import { sizes } from '@/theme/tokens';
import type { IconName } from '@/ui/icon';
import type { ImageVariant } from '@/ui/imageRules';

/** Art beside the text, or a large picture across the top of the page. */
export type HeroKind = 'square' | 'circle' | 'poster' | 'wide' | 'backdrop';

/** The picture beside the text. */
export const ART: Record<HeroKind, { variant: ImageVariant; aspect: number }> = {
  square: { variant: 'square', aspect: 1 },
  circle: { variant: 'square', aspect: 1 },
  poster: { variant: 'poster', aspect: 2 / 3 },
  wide: { variant: 'landscape', aspect: 16 / 9 },
  backdrop: { variant: 'poster', aspect: 2 / 3 },
};

/** One button among those under the title. */
export type HeroAction = {
  key?: string;
  icon: IconName;
  label: string;
  /** Spoken in place of the label. */
  a11y?: string;
  onPress: () => void;
  /** Whether a toggle is on; left out for a plain command. */
  active?: boolean;
  tint?: string;
  /** A ring around the icon, from 0 to 1. */
  ring?: number;
  /** Lets the icon pop when the download arrives. */
  download?: DownloadStatus['state'];
  /** The item's menu offers it too, so it leaves first when room is short. */
  spare?: boolean;
};

/** The play button of a TV page. */
export type HeroPrimary = {
  label: string;
  icon: IconName;
  /** From 0 to 1. */
  progress: number | null;
  onPress: () => void;
};

/** The same on a TV, where a poster is narrower than a square and higher. */
export function sideArt(kind: HeroKind, side: number) {
  const { variant, aspect } = ART[kind];
  return { variant, aspectRatio: aspect, width: aspect < 1 ? Math.round(side * 0.8) : side };
}

const SQUARE = ['MusicAlbum', 'Playlist', 'Audio', 'AudioBook', 'MusicGenre', 'Genre'];
const ROUND = ['MusicArtist', 'Person'];
const CLIPS = ['Video', 'MusicVideo'];
/** A picture wider than this is no poster. */
const WIDE_RATIO = 1.2;

export const isBig = (kind: HeroKind): boolean => kind === 'wide' || kind === 'backdrop';

export function heroLayout(item: BaseItemDto): HeroKind {
  const type = item.Type ?? '';
  if (SQUARE.includes(type)) return 'square';
  if (ROUND.includes(type)) return 'circle';
  if (type === 'Episode') return 'wide';
  if (item.BackdropImageTags?.length) return 'backdrop';
  if (item.ParentBackdropItemId && item.ParentBackdropImageTags?.length) return 'backdrop';
  const { Primary, Thumb } = item.ImageTags ?? {};
  if (Primary) return (item.PrimaryImageAspectRatio ?? 0) > WIDE_RATIO ? 'wide' : 'backdrop';
  return Thumb || CLIPS.includes(type) ? 'wide' : 'backdrop';
}

export function heroHeight(kind: HeroKind, width: number, windowHeight: number, twoColumns: boolean): number {
  if (!isBig(kind)) return 0;
  const { heroHeightFactor, heroMaxHeight, heroWideMaxHeight } = sizes;
  const half = windowHeight * 0.5;
  if (kind === 'wide') return Math.round(Math.min((width * 9) / 16, twoColumns ? heroMaxHeight : half));
  return Math.round(
    twoColumns ? Math.min(heroWideMaxHeight, half) : Math.min(windowHeight * heroHeightFactor, heroMaxHeight),
  );
}

/** How far a page scrolls before its header needs a ground of its own. */
export const solidHeaderAfter = (big: boolean, height: number, headerEnd: number): number =>
  big ? Math.max(0, height - headerEnd) : 1;

/** Brings the round buttons closer together, then leaves out spare ones from the end. */
export function fitRoundActions(
  actions: readonly HeroAction[],
  rowWidth: number,
  buttonWidth: number,
  gaps: readonly number[],
): { items: HeroAction[]; gap: number } {
  const items = [...actions];
  const [widest = 0] = gaps;
  if (rowWidth <= 0) return { items, gap: widest };
  const fits = (gap: number) => items.length * buttonWidth + Math.max(0, items.length - 1) * gap <= rowWidth;
  const roomy = gaps.find(fits);
  if (roomy !== undefined) return { items, gap: roomy };
  const gap = gaps.at(-1) ?? 0;
  for (let at = items.length - 1; at >= 0 && !fits(gap); at--) if (items[at]?.spare) items.splice(at, 1);
  return { items, gap };
}

/** Which labelled buttons of a TV row show. Spare ones leave first, each time from the end. */
export function fitTvActions(
  widths: readonly (number | null)[],
  spare: readonly boolean[],
  available: number,
  gap: number,
): { shown: number[]; hidden: number[] } {
  const all = widths.map((_, at) => at);
  if (available <= 0 || widths.includes(null)) return { shown: all, hidden: [] };
  const kept = new Set(all);
  const size = () => [...kept].reduce((sum, at) => sum + (widths[at] ?? 0) + gap, 0);
  for (const leaving of [true, false])
    for (const at of [...kept].reverse()) {
      if (size() <= available) break;
      if (!!spare[at] === leaving) kept.delete(at);
    }
  return { shown: all.filter((at) => kept.has(at)), hidden: all.filter((at) => !kept.has(at)) };
}
