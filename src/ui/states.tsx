import { useRef } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View, type ViewStyle } from 'react-native';
import { describeError } from '@/accounts/errors';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { dark, iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { useLoadingFocus } from '@/tvfocus/place';
import { Button } from './button';
import { Icon, type IconName } from './icon';

/** For screens of the modern TV look that draw a state of their own. */
export const tvModernState = {
  iconSize: u(72),
  ...StyleSheet.create({
    title: {
      ...tvFont(tvm.type.pageTitle),
      fontSize: u(40),
      lineHeight: u(48),
      color: dark.text,
      textAlign: 'center',
      marginTop: u(24),
    },
    message: { ...tvFont(tvm.type.body), color: dark.text2, textAlign: 'center', maxWidth: u(900) },
    actions: {
      flexDirection: 'row',
      flexWrap: 'nowrap',
      alignItems: 'center',
      justifyContent: 'center',
      gap: u(tvm.size.actionGap),
      marginTop: u(32),
    },
  }),
};

type StateProps = {
  icon: IconName;
  title: string;
  message?: string;
  alert?: boolean;
  style?: StyleProp<ViewStyle>;
  action?: React.ReactNode;
};

function State({ icon, title, message, alert, style, action }: StateProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const titleStyle: TextStyle = isTvModern ? tvModernState.title : styles.title;
  const messageStyle: TextStyle = isTvModern ? tvModernState.message : styles.message;
  return (
    <View accessibilityRole={alert ? 'alert' : undefined} style={[styles.center, style]}>
      <Icon
        name={icon}
        size={isTvModern ? tvModernState.iconSize : scaled(sizes.stateIcon)}
        color={c.text3}
      />
      <Text style={titleStyle}>{title}</Text>
      {!!message && <Text style={messageStyle}>{message}</Text>}
      {action}
    </View>
  );
}

export type ErrorStateProps = {
  error: unknown;
  onRetry: () => void;
  compact?: boolean;
  /** On a TV the page's focus begins here. */
  firstFocus?: boolean;
  style?: StyleProp<ViewStyle>;
};

/** What went wrong, and a way to try again. */
export function ErrorState({ error, onRetry, compact, firstFocus, style }: ErrorStateProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const retry = useRef<View>(null);
  const keepFocus = useLoadingFocus(retry);
  const { kind, title, message } = describeError(error);
  const icon = kind === 'timeout' || kind === 'offline' ? 'wifi.exclamationmark' : 'exclamationmark.triangle';
  if (compact) {
    return (
      <TvButtonRow accessibilityRole="alert" style={[styles.compact, style]}>
        <Icon name={icon} size={scaled(iconSize.sm)} color={c.danger} />
        <Text numberOfLines={2} style={styles.compactText}>
          {`${title}. ${message}`}
        </Text>
        <Button title="Retry" variant="text" onPress={onRetry} firstFocus={firstFocus} />
      </TvButtonRow>
    );
  }
  return (
    <State
      alert
      icon={icon}
      title={title}
      message={message}
      style={style}
      action={
        // On a TV what comes in its place takes over the focus.
        <View ref={retry} collapsable={false} onFocus={keepFocus}>
          <Button
            title="Retry"
            icon="arrow.clockwise"
            onPress={onRetry}
            preferredFocus={isTV}
            containerStyle={styles.action}
          />
        </View>
      }
    />
  );
}

export type EmptyStateProps = {
  icon: IconName;
  title: string;
  message?: string;
  action?: { title: string; onPress: () => void };
  style?: StyleProp<ViewStyle>;
};

/** A screen that has nothing to show. */
export function EmptyState({ icon, title, message, action, style }: EmptyStateProps) {
  const styles = useStyles(makeStyles);
  return (
    <State
      icon={icon}
      title={title}
      message={message}
      style={style}
      action={
        action && (
          <Button
            title={action.title}
            onPress={action.onPress}
            variant={isTvModern ? 'primary' : 'tonal'}
            containerStyle={styles.action}
          />
        )
      }
    />
  );
}

const makeStyles = createStyles(({ c }) => ({
  center: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.xxl,
    gap: spacing.sm,
    minHeight: 260,
  },
  title: { ...font(type.headline), color: c.text, textAlign: 'center', marginTop: spacing.md },
  message: {
    ...font(type.subheadline),
    color: c.text2,
    textAlign: 'center',
    maxWidth: scaled(sizes.stateMessageMaxWidth),
  },
  action: isTvModern ? { marginTop: u(32), alignSelf: 'center' } : { marginTop: spacing.lg, minWidth: 160 },
  compact: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingLeft: 14,
    paddingRight: 14 - spacing.sm,
    marginHorizontal: spacing.lg,
    borderRadius: radius.lg,
    backgroundColor: c.surface,
    minHeight: sizes.rowMin,
  },
  compactText: { ...font(type.footnote), color: c.text2, flex: 1 },
}));
