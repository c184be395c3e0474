import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { PlayButtons } from '@/browse/playButtons';
import { player } from '@/playback/player';
import { isTV } from '@/theme/flags';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { counted } from '@/ui/format';

type SongsHeaderProps = {
  count: number;
  /** All of them, however many the screen has so far. */
  songs(): Promise<BaseItemDto[]>;
  /** Names what plays. */
  context: BaseItemDto;
};

/** Above a list of songs: how many there are, and what plays them all. */
export function SongsHeader({ count, songs, context }: SongsHeaderProps) {
  const { c } = useTheme();
  const [busy, setBusy] = useState(false);
  // A second press can come before the screen is drawn again.
  const running = useRef(false);
  const start = async (shuffle: boolean) => {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    const list = await songs().catch(() => []);
    running.current = false;
    setBusy(false);
    const index = shuffle ? Math.floor(Math.random() * list.length) : 0;
    const item = list[index];
    if (item) player.play({ item, list, index, context, shuffle });
  };
  return (
    <View style={styles.header}>
      <Text style={[styles.count, { color: c.text2 }]}>{counted(count, 'song')}</Text>
      <PlayButtons
        disabled={busy || count === 0}
        buttons={[
          { label: 'Play', icon: 'play.fill', onPress: () => void start(false) },
          { label: 'Shuffle', icon: 'shuffle', onPress: () => void start(true) },
        ]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  header: isTvModern
    ? { gap: u(16), marginBottom: u(28) }
    : {
        gap: isTV ? spacing.xl : spacing.sm,
        marginTop: isTV ? 0 : spacing.sm,
        marginBottom: isTV ? spacing.xl : spacing.md,
      },
  count: isTvModern ? tvFont(tvm.type.meta) : font(type.footnote),
});
