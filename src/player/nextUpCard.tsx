import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { StyleSheet, Text, View } from 'react-native';
import { useWindowFrame } from '@/theme/layout';
import { font } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { episodeLabel, joined } from '@/ui/format';
import { Glass } from '@/ui/glass';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';
import { CountdownRing, useCountdown } from './countdown';
import { FadingPrompt } from './fadingPrompt';
import { PlayerAction } from './roundButton';
import { c, player, playerTvModern, pt } from './tokens';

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

const { card } = playerTvModern;

/** A narrow phone leaves the picture what the buttons beside it don't need. */
const pictureWidth = (windowWidth: number) =>
  isTvModern ? u(card.image) : Math.max(64, Math.min(pt(128), windowWidth - 320));

/** Offers the next title while the credits run. */
export function NextUpCard(props: NextUpCardProps) {
  if (isTvModern) return <Card {...props} />;
  return (
    <FadingPrompt>
      <Card {...props} />
    </FadingPrompt>
  );
}

function Card({ next, autoplay, paused, endsAt, ...actions }: NextUpCardProps) {
  const countdown = useCountdown({ running: autoplay, paused, endsAt, onPlay: actions.onPlay });
  const title = joined(episodeLabel(next), next.Name) || 'Next episode';
  const playLabel = autoplay ? `Play now. Starts in ${countdown.seconds} seconds` : 'Play now';
  const Actions = isTvModern ? TvActions : TouchActions;
  return (
    <Glass style={styles.card}>
      <ItemImage
        item={next}
        variant="landscape"
        width={pictureWidth(useWindowFrame().width)}
        aspectRatio={16 / 9}
        rounded={isTvModern ? u(tvm.size.plateRadius) : pt(radius.sm)}
        hideArtTitle
      />
      <View style={styles.column}>
        <Text style={styles.eyebrow}>Up Next</Text>
        <Text numberOfLines={2} style={styles.title}>
          {title}
        </Text>
        <View style={styles.actions}>
          <Actions {...actions} playLabel={playLabel} />
        </View>
      </View>
      {autoplay && <CountdownRing {...countdown} />}
    </Glass>
  );
}

type ActionsProps = Pick<NextUpCardProps, 'onPlay' | 'onCancel' | 'preferredFocus' | 'onFocusChange'> & {
  playLabel: string;
};

function TvActions({ onPlay, onCancel, playLabel, preferredFocus, onFocusChange }: ActionsProps) {
  return (
    <>
      <PlayerAction
        variant="primary"
        label="Play Now"
        accessibilityLabel={playLabel}
        preferredFocus={preferredFocus}
        onFocusChange={onFocusChange}
        onPress={onPlay}
      />
      <PlayerAction label="Cancel" onFocusChange={onFocusChange} onPress={onCancel} />
    </>
  );
}

function TouchActions({ onPlay, onCancel, playLabel, preferredFocus, onFocusChange }: ActionsProps) {
  const focus = { onFocus: () => onFocusChange?.(true), onBlur: () => onFocusChange?.(false) };
  return (
    <>
      <Touchable
        {...focus}
        kind="button"
        radius={radius.pill}
        accessibilityRole="button"
        accessibilityLabel={playLabel}
        hitSlop={{ top: spacing.xs, bottom: spacing.xs }}
        hasTVPreferredFocus={preferredFocus}
        onPress={onPlay}
        style={[styles.button, styles.play]}
      >
        <Text style={[styles.buttonText, styles.playText]}>Play Now</Text>
      </Touchable>
      <Touchable
        {...focus}
        kind="button"
        radius={radius.sm}
        hitSlop={spacing.sm}
        accessibilityRole="button"
        accessibilityLabel="Cancel"
        onPress={onCancel}
        style={styles.button}
      >
        <Text style={styles.buttonText}>Cancel</Text>
      </Touchable>
    </>
  );
}

const strong = { ...font(type.subheadline), fontWeight: '600', color: c.textOnMedia } as const;

const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    ...(isTvModern
      ? { gap: u(card.gap), padding: u(card.pad), borderRadius: u(card.radius), maxWidth: u(card.width) }
      : { gap: pt(spacing.md), padding: pt(spacing.md), borderRadius: pt(radius.lg), maxWidth: pt(440) }),
  },
  column: { flexShrink: 1, gap: isTvModern ? u(8) : pt(spacing.xs) },
  eyebrow: {
    textTransform: 'uppercase',
    ...(isTvModern
      ? { ...tvFont(tvm.type.eyebrow), color: tvm.color.onArt }
      : { ...font(type.caption2), color: c.textOnMediaSecondary }),
  },
  title: isTvModern ? { ...tvFont(tvm.type.rowTitle), color: c.textOnMedia } : strong,
  actions: {
    flexDirection: 'row',
    alignItems: 'center',
    ...(isTvModern
      ? { gap: u(24), marginTop: u(8) }
      : { gap: pt(spacing.md), marginTop: pt(spacing.xs), flexWrap: 'wrap' }),
  },
  button: { minHeight: pt(36), justifyContent: 'center', paddingHorizontal: pt(spacing.sm) },
  buttonText: strong,
  play: {
    borderRadius: radius.pill,
    paddingHorizontal: pt(spacing.lg),
    backgroundColor: player.playedColor,
  },
  playText: { color: player.skipPillText },
});
