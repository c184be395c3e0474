import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { ActivityIndicator, ScrollView, Text, View } from 'react-native';
import { isAudioItem } from '@/api/itemTypes';
import { useWindowFrame } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { QrCode } from '@/ui/qrCode';
import { SettingsSwitch } from '@/ui/settingsRows';
import { Touchable } from '@/ui/touchable';
import type { Press, Row, ScanCode, Section, SheetButton } from './content';
import { Person } from './person';

/** Draws what the sheet is told. */
export function Sections({ sections }: { sections: readonly Section[] }) {
  const styles = useStyles(makeStyles);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={styles.page}
      contentContainerStyle={styles.sections}
    >
      {sections.map(({ key, title, footer, picture, rows = [], code, draw: Own, buttons = [] }) => (
        <View key={key} style={styles.section}>
          {!!title && (
            <Text accessibilityRole="header" style={styles.header}>
              {title.toUpperCase()}
            </Text>
          )}
          {buttons.filter(isBack).map((button) => (
            <SectionButton key="back" {...button} />
          ))}
          {picture && <Picture item={picture} />}
          {rows.length > 0 && (
            <View style={styles.group}>
              {rows.map((row, at) => (
                <SectionRow key={row.key} row={row} last={at === rows.length - 1} />
              ))}
            </View>
          )}
          {code && <Code {...code} />}
          {Own && <Own />}
          {buttons.length > 0 && (
            <View style={styles.buttons}>
              {buttons
                .filter((button) => !isBack(button))
                .map((button) => (
                  <SectionButton key={button.title} {...button} />
                ))}
            </View>
          )}
          {!!footer && <Text style={styles.footer}>{footer}</Text>}
        </View>
      ))}
    </ScrollView>
  );
}

const isBack = ({ look }: SheetButton) => look === 'back';

function SectionButton({ look, half, busy, ...button }: SheetButton) {
  const styles = useStyles(makeStyles);
  return (
    <Button
      {...button}
      variant={look === 'back' ? 'smallTonal' : look}
      loading={busy}
      lines={2}
      style={look === 'primary' && styles.named}
      containerStyle={look === 'back' ? styles.back : half ? styles.half : styles.whole}
    />
  );
}

function SectionRow({ row, last }: { row: Row; last: boolean }) {
  const styles = useStyles(makeStyles);
  const { title, detail, warns, button, choice, answers } = row;
  const isSentence = !detail && !button && !choice;
  const line = (
    <>
      <View style={answers && styles.atTop}>
        <RowIcon {...row} />
      </View>
      <View style={[styles.rowBody, !last && styles.rowLine]}>
        <View style={styles.rowText}>
          <Text numberOfLines={isSentence ? undefined : 2} style={[styles.rowTitle, warns && styles.warning]}>
            {title}
          </Text>
          {!!detail && <Text style={styles.rowDetail}>{detail}</Text>}
          {answers && <Answers to={title} answers={answers} />}
        </View>
        <RowEnd {...row} />
      </View>
    </>
  );
  if (!choice) return <View style={styles.row}>{line}</View>;
  return (
    <Touchable
      kind="row"
      disabled={choice.isOff}
      accessibilityRole="radio"
      accessibilityLabel={detail ? `${title}. ${detail}` : title}
      accessibilityState={{ checked: choice.isChosen }}
      onPress={choice.choose}
      style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && styles.lit]}
    >
      {line}
    </Touchable>
  );
}

function Answers({ to, answers }: { to: string; answers: readonly Press[] }) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.answers}>
      {answers.map((answer, at) => (
        <Button
          key={answer.title}
          {...answer}
          variant={at === answers.length - 1 ? 'small' : 'smallTonal'}
          accessibilityLabel={`${answer.title}: ${to}`}
        />
      ))}
    </View>
  );
}

/** What can be done with a row, or how it stands. */
function RowEnd({ title, button, choice, toggle, mark }: Row) {
  const { c } = useTheme();
  if (button) {
    const { isQuiet, ...press } = button;
    return (
      <Button
        {...press}
        variant={isQuiet ? 'smallTonal' : 'small'}
        accessibilityLabel={`${press.title} ${title}`}
      />
    );
  }
  if (toggle)
    return (
      <SettingsSwitch
        label={title}
        value={toggle.isOn}
        disabled={!toggle.set}
        onChange={(isOn) => toggle.set?.(isOn)}
      />
    );
  if (mark) return <Icon name={mark} size={18} color={c.text2} />;
  if (!choice) return null;
  return choice.isChosen ? (
    <Icon name="checkmark.circle.fill" size={MARK} color={c.accent} />
  ) : (
    <Icon name="circle" size={MARK} color={c.text3} />
  );
}

const MARK = 22;

const CODE_SIZE = 180;

function Code({ value, label, lines }: ScanCode) {
  const styles = useStyles(makeStyles);
  return (
    <View style={[styles.group, styles.code]}>
      <View style={styles.scanned}>
        <QrCode value={value} size={CODE_SIZE} label={label} />
      </View>
      {lines.map(({ name, text, spoken }) => (
        <View key={text} style={styles.codeLine}>
          {!!name && <Text style={styles.rowDetail}>{name}</Text>}
          <Text selectable accessibilityLabel={spoken} style={name ? styles.rowTitle : styles.shortCode}>
            {text}
          </Text>
        </View>
      ))}
    </View>
  );
}

/** Lower windows need the room for what can be pressed. */
const ROOM_FOR_PICTURE = 640;
const COVER = 176;

function Picture({ item }: { item: BaseItemDto }) {
  const styles = useStyles(makeStyles);
  const frame = useWindowFrame();
  if (frame.height < ROOM_FOR_PICTURE) return null;
  const sides = 2 * (spacing.lg + sizes.hairline);
  const width = Math.min(frame.width - 2 * spacing.sm, sizes.sheetMaxWidth) - sides;
  const shape = isAudioItem(item)
    ? ({ variant: 'square', width: COVER, aspectRatio: 1 } as const)
    : ({ variant: 'landscape', width, aspectRatio: 16 / 9 } as const);
  return <ItemImage item={item} {...shape} rounded={radius.lg} style={styles.picture} />;
}

const ART_HEIGHT = 40;

function RowIcon({ icon, person, art, warns }: Row) {
  const styles = useStyles(makeStyles);
  const { c } = useTheme();
  if (art) {
    const isMusic = isAudioItem(art);
    const aspectRatio = isMusic ? 1 : 16 / 9;
    return (
      <ItemImage
        item={art}
        variant={isMusic ? 'square' : 'landscape'}
        width={Math.round(ART_HEIGHT * aspectRatio)}
        aspectRatio={aspectRatio}
        rounded={radius.sm}
        hideArtTitle
      />
    );
  }
  if (person) return <Person name={person} size={sizes.settingsIcon} />;
  return (
    <View style={styles.icon}>
      {icon === 'spinner' ? (
        <ActivityIndicator size="small" color={c.text3} />
      ) : (
        <Icon name={icon} size={16} color={warns ? c.warning : c.text} />
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  // Reaches the edges of the sheet, where it scrolls out of sight.
  page: { flex: 1, marginHorizontal: -spacing.lg, marginBottom: -spacing.lg },
  sections: {
    gap: spacing.xxl,
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.xs,
    paddingBottom: spacing.lg + spacing.xl,
  },
  section: { gap: spacing.sm },
  header: { ...font(type.footnote), letterSpacing: 0.4, color: c.text2, marginLeft: spacing.lg },
  footer: { ...font(type.footnote), color: c.text2, marginHorizontal: spacing.lg },
  picture: { alignSelf: 'center' },
  group: { backgroundColor: c.surface, borderRadius: radius.lg, overflow: 'hidden' },
  code: { alignItems: 'center', gap: spacing.md, padding: spacing.lg },
  // In a dark sheet the code's white edge would be a hard one.
  scanned: { borderRadius: radius.md, overflow: 'hidden' },
  codeLine: { alignItems: 'center' },
  shortCode: { ...font(type.title2), fontFamily: 'monospace', color: c.text, textAlign: 'center' },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.md, paddingLeft: spacing.lg },
  lit: { backgroundColor: c.surface2 },
  // Beside the texts, not the buttons below them.
  atTop: { alignSelf: 'flex-start', marginTop: spacing.md },
  rowBody: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: scaled(sizes.settingsRow + 6),
    paddingVertical: spacing.sm,
    paddingRight: spacing.lg,
  },
  rowLine: { borderBottomWidth: sizes.hairline, borderBottomColor: c.separator },
  rowText: { flex: 1, minWidth: 0, gap: spacing.xxs },
  rowTitle: { ...font(type.body), color: c.text },
  rowDetail: { ...font(type.footnote), color: c.text2 },
  warning: { color: c.warning },
  icon: {
    width: sizes.settingsIcon,
    height: sizes.settingsIcon,
    borderRadius: sizes.settingsIconRadius,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.surface3,
  },
  answers: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: spacing.sm,
    marginTop: spacing.sm,
  },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  // Room around a second line.
  named: { paddingVertical: spacing.md },
  back: { alignSelf: 'flex-start' },
  half: { flexGrow: 1, flexBasis: '40%' },
  whole: { flexBasis: '100%' },
}));
