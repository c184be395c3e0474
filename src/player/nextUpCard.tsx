import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { StyleSheet, Text, View } from 'react-native';
import { radius, spacing, type } from '@/theme/tokens';
import { episodeLabel } from '@/ui/format';
import { Glass } from '@/ui/glass';
import { PlayerAction } from './roundButton';
import { c } from './tokens';

export type NextUpCardProps = {
  next: BaseItemDto;
  onPlay: () => void;
  onCancel: () => void;
  /** The next title starts by itself: the card counts down to it. */
  autoplay: boolean;
  paused: boolean;
  /** The length of the title that plays, when the next one waits for its very end. */
  endsAt?: number;
  preferredFocus?: boolean;
  onFocusChange?: (focused: boolean) => void;
};

/** Offers the next title while the credits run. */
export function NextUpCard({ next, onPlay, onCancel, preferredFocus, onFocusChange }: NextUpCardProps) {
  const title = [episodeLabel(next), next.Name].filter(Boolean).join(' · ') || 'Next episode';
  return (
    <Glass style={styles.card}>
      <Text numberOfLines={2} style={styles.title}>
        {title}
      </Text>
      <View style={styles.buttons}>
        <PlayerAction
          variant="primary"
          label="Play Now"
          onPress={onPlay}
          preferredFocus={preferredFocus}
          onFocusChange={onFocusChange}
        />
        <PlayerAction label="Cancel" onPress={onCancel} onFocusChange={onFocusChange} />
      </View>
    </Glass>
  );
}

const styles = StyleSheet.create({
  card: { padding: spacing.md, gap: spacing.md, borderRadius: radius.lg, maxWidth: 440 },
  title: { ...type.subheadline, fontWeight: '600', color: c.textOnMedia },
  buttons: { flexDirection: 'row', gap: spacing.md },
});
