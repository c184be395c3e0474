import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { RefObject } from 'react';
import { StyleSheet, type View } from 'react-native';
import { useSession } from '@/accounts/session';
import { useLike } from '@/actions/like';
import { audioSession } from '@/audio/session';
import { useAudioStore } from '@/audio/store';
import { useShowsPause } from '@/playback/groupGates';
import { scaled } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { TvButton, TvIconButton } from '@/ui/tvButtons';
import { useUpcoming } from './bottomRow';
import { repeatLook } from './repeat';
import { openSheet, togglePanel, useLyrics, useShownPanel } from './screen';

const OUTER = isTvModern ? { size: 80, glyph: 40, plain: true } : { size: 56, plain: true };
const INNER = isTvModern ? { size: 96, glyph: 52, plain: true } : { size: 64, plain: true };
const PLAY = isTvModern ? { size: 112, glyph: 72 } : { size: 88 };

export function TvTransport() {
  const longForm = useAudioStore((state) => state.longForm);
  const showsPause = useShowsPause();
  const step = (direction: -1 | 1) => () => {
    if (longForm) audioSession().chapterStep(direction);
    else if (direction < 0) audioSession().previous();
    else audioSession().next();
  };
  return (
    <TvButtonRow style={styles.transport}>
      {longForm ? (
        <TvIconButton
          {...OUTER}
          icon="gobackward.15"
          label="Back 15 seconds"
          onPress={() => audioSession().skip(-15)}
        />
      ) : (
        <ShuffleButton />
      )}
      <TvIconButton {...INNER} icon="backward.fill" label="Previous" onPress={step(-1)} />
      <TvIconButton
        {...PLAY}
        icon={showsPause ? 'pause.fill' : 'play.fill'}
        label={showsPause ? 'Pause' : 'Play'}
        firstFocus
        onPress={() => audioSession().togglePlay()}
      />
      <TvIconButton {...INNER} icon="forward.fill" label="Next" onPress={step(1)} />
      {longForm ? (
        <TvIconButton
          {...OUTER}
          icon="goforward.30"
          label="Forward 30 seconds"
          onPress={() => audioSession().skip(30)}
        />
      ) : (
        <RepeatButton />
      )}
    </TvButtonRow>
  );
}

function ShuffleButton() {
  const on = useAudioStore(({ queue }) => queue.shuffle);
  return (
    <TvIconButton
      {...OUTER}
      icon="shuffle"
      label={on ? 'Shuffle on' : 'Shuffle off'}
      active={on}
      onPress={() => audioSession().toggleShuffle()}
    />
  );
}

function RepeatButton() {
  const mode = useAudioStore(({ queue }) => queue.repeat);
  return (
    <TvIconButton
      {...OUTER}
      {...repeatLook(mode)}
      active={mode !== 'off'}
      onPress={() => audioSession().cycleRepeat()}
    />
  );
}

type ActionsProps = { item: BaseItemDto; queueButton: RefObject<View | null> };

export function TvActions({ item, queueButton }: ActionsProps) {
  const panel = useShownPanel();
  const hasLyrics = useLyrics() !== null;
  const upcoming = useUpcoming();
  const hasAccount = useSession() !== null;
  return (
    <TvButtonRow style={styles.actions}>
      <TvButton
        ref={queueButton}
        label={upcoming ? `Up next · ${upcoming}` : 'Up next'}
        icon="list.bullet"
        active={panel === 'queue'}
        onPress={() => togglePanel('queue')}
      />
      {hasLyrics && (
        <TvButton
          label="Lyrics"
          icon="quote.bubble"
          active={panel === 'lyrics'}
          onPress={() => togglePanel('lyrics')}
        />
      )}
      {hasAccount && <LikeButton item={item} />}
      <TvButton label="More" icon="ellipsis" onPress={() => openSheet('more')} />
    </TvButtonRow>
  );
}

function LikeButton({ item }: { item: BaseItemDto }) {
  const { liked, toggle } = useLike(item);
  return (
    <TvButton
      label={liked ? 'Liked' : 'Like'}
      icon={liked ? 'heart.fill' : 'heart'}
      active={liked}
      onPress={toggle}
    />
  );
}

const styles = StyleSheet.create({
  transport: {
    flexDirection: 'row',
    alignItems: 'center',
    // In the modern look the first glyph stands at the column's edge, not its box.
    ...(isTvModern
      ? { gap: u(16), marginTop: u(32), marginLeft: -u(20) }
      : { gap: scaled(spacing.xl), marginTop: scaled(spacing.md) }),
  },
  actions: {
    flexDirection: 'row',
    alignItems: 'center',
    ...(isTvModern
      ? { gap: u(tvm.size.actionGap), marginTop: u(24), marginLeft: -u(tvm.size.actionPadX) }
      : { flexWrap: 'wrap', gap: scaled(spacing.md), marginTop: scaled(spacing.md) }),
  },
});
