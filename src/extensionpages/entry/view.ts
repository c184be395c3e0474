import type { PlainDetailProps } from '@/details/plainDetail';
import type { DetailPage } from '@/extensions/entries';
import type { DetailAction } from '@/extensions/format/entries';
import { type IconName, isIconName } from '@/ui/icon';
import type { Playable } from '../media';
import { hasProgress } from '../pages/rules';
import { type Toggles, toggleOn } from './toggles';

const DEFAULT_ICON: IconName = 'square.grid.2x2';
const iconOrDefault = (name: string | undefined): IconName =>
  name && isIconName(name) ? name : DEFAULT_ICON;

type OwnButton = 'startOver' | 'download' | 'share';
export type DetailButton = {
  key: string;
  label: string;
  icon: IconName;
  /** One of the app's own, or an action of the extension: such may have any id. */
  does: { own: OwnButton } | { action: DetailAction; next?: boolean };
  /** Of a switch. */
  active?: boolean;
};

const own = (key: OwnButton, label: string, icon: IconName): DetailButton => ({
  key,
  label,
  icon,
  does: { own: key },
});

function actionButton(action: DetailAction, toggles: Toggles): DetailButton {
  const { id, title, icon, state } = action;
  // Buttons of the app are known by their keys.
  const button = { key: `ext:${id}`, label: title, icon: iconOrDefault(icon) };
  if (!state) return { ...button, does: { action } };
  const active = toggleOn(toggles, action);
  return {
    ...button,
    ...(active && { label: state.onTitle ?? title, icon: iconOrDefault(state.onIcon ?? icon) }),
    active,
    does: { action, next: !active },
  };
}

export function detailButtons(
  page: DetailPage,
  toggles: Toggles,
  may: { canDownload: boolean; canShare: boolean },
): DetailButton[] {
  const { media, shareUrl, actions } = page;
  return [
    ...(media?.playback && hasProgress(page)
      ? [own('startOver', 'Start over', 'arrow.counterclockwise')]
      : []),
    ...(media?.download && may.canDownload ? [own('download', 'Download', 'arrow.down.circle')] : []),
    ...(shareUrl && may.canShare ? [own('share', 'Share', 'square.and.arrow.up')] : []),
    ...actions.map((action) => actionButton(action, toggles)),
  ];
}

function detailShape({ shape, media }: DetailPage): NonNullable<PlainDetailProps['shape']> {
  if (shape) return shape;
  if (!media) return 'poster';
  return media.kind === 'audio' ? 'square' : 'thumb';
}

/** What stands beside the picture. */
export const detailFacts = (page: DetailPage) => ({
  kind: page.media?.kind ?? ('video' as const),
  id: page.media?.id ?? page.title,
  title: page.title,
  eyebrow: page.eyebrow,
  poster: page.imageUrl ?? null,
  backdrop: page.backdropUrl ?? null,
  shape: detailShape(page),
  lines: page.lines,
  overview: page.description,
});

export const primaryLabel = (page: DetailPage): { label: string; progress: number | null } | null => {
  if (!page.media?.playback) return null;
  return hasProgress(page)
    ? { label: 'Resume', progress: page.progress ?? null }
    : { label: 'Play', progress: null };
};

export const detailPlayable = ({ title, eyebrow, imageUrl, backdropUrl, media }: DetailPage): Playable => ({
  title,
  subtitle: eyebrow,
  imageUrl: imageUrl ?? backdropUrl,
  media,
});
