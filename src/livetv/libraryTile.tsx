import { router } from 'expo-router';
import { AppTile } from '@/library/appTile';
import type { TilePlace } from '@/registry/faces';
import { useTheme } from '@/theme/theme';
import { mediaColors } from '@/theme/tokens';
import { liveTvHref, useLiveGroup } from './links';

/** Live TV among the libraries: phones and tablets have no tab for it. */
export function LiveTvTile({ subtitle, ...place }: TilePlace & { subtitle?: string }) {
  const { c } = useTheme();
  const group = useLiveGroup() === '(home)' ? '(home)' : '(library)';
  return (
    <AppTile
      {...place}
      title="Live TV"
      sub={subtitle}
      accessibilityLabel={['Live TV', subtitle].filter(Boolean).join(', ')}
      icon="tv"
      iconColor={mediaColors.white}
      fill={[c.accent, c.accentPressed]}
      badge={{ text: 'Live', side: 'left' }}
      onPress={() => router.push(liveTvHref(group))}
    />
  );
}
