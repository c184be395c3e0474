import { useEffect, useState } from 'react';
import { AccessibilityInfo, ActivityIndicator, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import type { CardText } from './cardText';
import { NOTES_INLINE_MAX, progressFraction, progressLabel } from './versions';

const CLOSES_AFTER_MS = 4000;
const LEAST_BAR = 0.02;
/** A press that comes sooner was meant for the page below. */
const SEEN_AFTER_MS = 700;

/** What is to be said of an update, and the buttons for it. */
export function Card({ card }: { card: CardText }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { icon, title, subtitle, notes = [], text, error, progress, busy, buttons, asked, close } = card;
  const [shownAt] = useState(() => performance.now());
  useEffect(() => AccessibilityInfo.announceForAccessibility(title), [title]);
  useEffect(() => {
    if (!close) return;
    const timer = setTimeout(close, CLOSES_AFTER_MS);
    return () => clearTimeout(timer);
  }, [close]);
  return (
    <View role="dialog" accessibilityLabel={title} accessibilityLiveRegion="polite" style={styles.card}>
      <View style={styles.head}>
        <View style={[styles.badge, { backgroundColor: error ? c.surface2 : c.accentSoft }]}>
          <Icon name={icon} size={scaled(iconSize.md)} color={error ? c.danger : c.accent} />
        </View>
        <View style={styles.titles}>
          <Text numberOfLines={2} style={styles.title}>
            {title}
          </Text>
          {subtitle !== '' && (
            <Text numberOfLines={3} style={styles.text}>
              {subtitle}
            </Text>
          )}
        </View>
        {close && !buttons.length && (
          <Touchable
            hitSlop={8}
            radius={radius.pill}
            onPress={close}
            accessibilityRole="button"
            accessibilityLabel="Close"
          >
            <Icon name="xmark.circle.fill" size={scaled(iconSize.md)} color={c.text3} />
          </Touchable>
        )}
      </View>
      {notes.length > 0 && <Notes notes={notes} />}
      {progress && <Progress {...progress} />}
      {text && <Text style={styles.text}>{text}</Text>}
      {error && (
        <Text selectable numberOfLines={3} style={[styles.text, { color: c.danger }]}>
          {error}
        </Text>
      )}
      {busy && (
        <View style={styles.busy}>
          <ActivityIndicator size="small" color={c.text3} />
          <Text style={[styles.text, styles.busyText]}>{busy}</Text>
        </View>
      )}
      {buttons.length > 0 && (
        <View style={styles.buttons}>
          {buttons.map(({ label, press }, at) => (
            <Button
              key={label}
              title={label}
              variant={at < buttons.length - 1 || label === 'Hide' ? 'smallTonal' : 'small'}
              preferredFocus={isTV && at === buttons.length - 1}
              onPress={() => {
                const isPutOff = at < buttons.length - 1;
                if (asked || isPutOff || performance.now() - shownAt >= SEEN_AFTER_MS) press();
              }}
            />
          ))}
        </View>
      )}
    </View>
  );
}

function Notes({ notes }: { notes: string[] }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const [all, setAll] = useState(false);
  return (
    <View accessibilityLabel={`What is new: ${notes.join('. ')}`} style={styles.notes}>
      {notes.slice(0, all ? undefined : NOTES_INLINE_MAX).map((note) => (
        <View key={note} style={styles.note}>
          <Text style={styles.text}>•</Text>
          <Text style={[styles.text, styles.noteText]}>{note}</Text>
        </View>
      ))}
      {notes.length > NOTES_INLINE_MAX && (
        <Touchable
          hitSlop={8}
          radius={radius.sm}
          accessibilityRole="button"
          onPress={() => setAll(!all)}
          containerStyle={styles.more}
          style={isTV && styles.framed}
        >
          <Text style={[styles.text, { color: c.accent }]}>
            {all ? 'Show less' : `Show all (${notes.length})`}
          </Text>
        </Touchable>
      )}
    </View>
  );
}

function Progress({ done, total }: { done: number; total: number }) {
  const styles = useStyles(makeStyles);
  const fraction = progressFraction(done, total);
  return (
    <View style={styles.notes}>
      <View
        accessibilityRole="progressbar"
        accessibilityValue={{ min: 0, max: 100, now: Math.round(fraction * 100) }}
        style={styles.bar}
      >
        <View style={[styles.filled, { width: `${Math.max(LEAST_BAR, fraction) * 100}%` }]} />
      </View>
      <Text style={[styles.text, styles.figures]}>{progressLabel(done, total)}</Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: { gap: scaled(spacing.md) },
  head: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.md) },
  badge: {
    width: scaled(40),
    height: scaled(40),
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
  titles: { flex: 1, gap: spacing.xxs },
  title: { ...font(type.headline), color: c.text },
  text: { ...font(type.subheadline), color: c.text2 },
  notes: { gap: scaled(spacing.xs) },
  note: { flexDirection: 'row', gap: scaled(spacing.sm) },
  noteText: { flex: 1 },
  more: { alignSelf: 'flex-start', marginLeft: isTV ? -scaled(spacing.sm) : 0 },
  framed: { paddingHorizontal: scaled(spacing.sm), paddingVertical: scaled(spacing.xs) },
  bar: { height: scaled(6), borderRadius: radius.pill, backgroundColor: c.surface3, overflow: 'hidden' },
  filled: { height: '100%', borderRadius: radius.pill, backgroundColor: c.accent },
  figures: { fontVariant: ['tabular-nums'] },
  busy: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  busyText: { flex: 1 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: spacing.sm },
}));
