import { useState } from 'react';
import { ActivityIndicator, PixelRatio, StyleSheet, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { Sheet } from '@/ui/sheet';
import { TextField } from '@/ui/textField';
import { Touchable } from '@/ui/touchable';
import { actionFont, TvFocusPlate, TvPlateText } from '@/ui/tvPlates';
import { gap, length, makeAdminStyles } from './styles';

/** Half a narrow phone is too little for "Set password". */
const TITLE_LINES = 2;

/** Buttons are equally wide, or below each other where letters are large. */
const share = () => (isTvModern ? {} : { flexGrow: 1, flexBasis: scaled(112) * PixelRatio.getFontScale() });

type DangerButtonProps = { title: string; onPress: () => void; disabled?: boolean; loading?: boolean };

function DangerButton({ title, onPress, disabled = false, loading = false }: DangerButtonProps) {
  const { c } = useTheme();
  return (
    <Touchable
      kind="button"
      ring={!isTvModern}
      radius={radius.lg}
      onPress={loading ? undefined : onPress}
      // On a TV the focus waits here: it would leave a button that is off.
      disabled={disabled || (loading && !isTV)}
      accessibilityRole="button"
      accessibilityLabel={title}
      accessibilityState={{ disabled: disabled || loading, busy: loading }}
      containerStyle={share()}
      style={({ pressed }) => [styles.danger, { backgroundColor: c.danger, opacity: pressed ? 0.85 : 1 }]}
    >
      <TvFocusPlate />
      {loading ? (
        <ActivityIndicator color={c.onAccent} />
      ) : isTvModern ? (
        <TvPlateText style={actionFont} rest={c.onAccent}>
          {title}
        </TvPlateText>
      ) : (
        <Text numberOfLines={TITLE_LINES} style={[font(type.headline), { color: c.onAccent }]}>
          {title}
        </Text>
      )}
    </Touchable>
  );
}

type ConfirmProps = {
  visible: boolean;
  title: string;
  message: string;
  action: string;
  /** Must be typed before the action can be pressed. */
  typed?: string;
  busy: boolean;
  onConfirm: () => void;
  onClose: () => void;
};

/** Asks before something that can't be undone. The caller closes it. */
export function ConfirmSheet({ visible, title, ...body }: ConfirmProps) {
  return (
    <Sheet visible={visible} title={title} onClose={body.onClose}>
      {/* Whoever taps twice has not answered a second question. */}
      <ConfirmBody key={body.action} {...body} />
    </Sheet>
  );
}

function ConfirmBody({
  message,
  action,
  typed = '',
  busy,
  onConfirm,
  onClose,
}: Omit<ConfirmProps, 'visible' | 'title'>) {
  const { c } = useTheme();
  const { text, quiet, line, fill } = useStyles(makeAdminStyles);
  const [entry, setEntry] = useState('');
  const holds = entry.trim() === typed.trim();
  return (
    <View style={styles.body}>
      <View style={line}>
        <Icon name="exclamationmark.triangle" size={length(iconSize.md, 36)} color={c.danger} />
        <Text style={[text, quiet, fill]}>{message}</Text>
      </View>
      {!!typed.trim() && (
        <TextField
          label={`Type "${typed}" to confirm`}
          accessibilityLabel={`Type ${typed} to confirm`}
          value={entry}
          onChangeText={setEntry}
          autoCapitalize="none"
          autoCorrect={false}
          autoFocus
          onSubmitEditing={() => {
            if (holds && !busy) onConfirm();
          }}
        />
      )}
      <TvButtonRow style={styles.buttons}>
        <Button
          title="Cancel"
          variant="tonal"
          onPress={onClose}
          containerStyle={share()}
          preferredFocus={isTV && !typed.trim()}
        />
        <DangerButton title={action} disabled={!holds} loading={busy} onPress={onConfirm} />
      </TvButtonRow>
    </View>
  );
}

type TextSheetProps = {
  visible: boolean;
  title: string;
  label: string;
  hint?: string;
  action: string;
  /** A new password, which is typed twice. */
  secure?: boolean;
  multiline?: boolean;
  busy: boolean;
  /** What is wrong with the text. */
  validate?: (text: string) => string | null;
  onSubmit: (text: string) => void;
  onClose: () => void;
};

/** Asks for a text. It stays open until the caller closes it, and forgets what was typed. */
export function TextSheet({ visible, title, ...body }: TextSheetProps) {
  return (
    <Sheet visible={visible} title={title} onClose={body.onClose}>
      <TextBody {...body} />
    </Sheet>
  );
}

const HIDDEN = {
  secureTextEntry: true,
  autoCapitalize: 'none',
  autoCorrect: false,
  autoComplete: 'new-password',
  textContentType: 'newPassword',
} as const;

function TextBody({
  label,
  hint,
  action,
  secure = false,
  multiline,
  busy,
  validate,
  onSubmit,
  onClose,
}: Omit<TextSheetProps, 'visible' | 'title'>) {
  const admin = useStyles(makeAdminStyles);
  const [entry, setEntry] = useState('');
  const [again, setAgain] = useState('');
  const differs = secure && !!again && again !== entry;
  const error =
    (entry && validate?.(entry)) || (entry && differs && 'The two passwords are not the same.') || null;
  const isReady = !!entry.trim() && !error && (!secure || again === entry);
  return (
    <View style={styles.body}>
      {!!hint && <Text style={[admin.text, admin.quiet]}>{hint}</Text>}
      <TextField
        label={label}
        value={entry}
        onChangeText={setEntry}
        autoFocus
        multiline={multiline}
        style={multiline && styles.multiline}
        {...(secure && HIDDEN)}
      />
      {secure && <TextField label="New password again" value={again} onChangeText={setAgain} {...HIDDEN} />}
      {error && (
        <Text accessibilityRole="alert" style={[admin.note, admin.danger]}>
          {error}
        </Text>
      )}
      <TvButtonRow style={styles.buttons}>
        <Button title="Cancel" variant="tonal" onPress={onClose} containerStyle={share()} />
        <Button
          title={action}
          lines={TITLE_LINES}
          disabled={!isReady}
          loading={busy}
          onPress={() => onSubmit(entry)}
          containerStyle={share()}
        />
      </TvButtonRow>
    </View>
  );
}

const styles = StyleSheet.create({
  /** In line with the title. */
  body: { gap: gap.cards, paddingHorizontal: isTvModern ? u(24) : spacing.lg },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: gap.items },
  danger: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: isTvModern ? u(tvm.size.actionHeight) : scaled(sizes.buttonHeight),
    paddingHorizontal: length(spacing.lg, tvm.size.primaryPadX),
    borderRadius: isTvModern ? u(tvm.size.plateRadius) : radius.lg,
  },
  multiline: { minHeight: scaled(96), textAlignVertical: 'top', paddingVertical: spacing.md },
});
