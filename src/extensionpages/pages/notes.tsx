import { useRef } from 'react';
import { Text, View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import type { FeedPage } from '@/extensions/entries';
import { features, isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { usePageRow } from '@/tvfocus/scroll';
import { Button } from '@/ui/button';
import { openPanel } from '../links';

type PanelAction = { extId: string; action?: FeedPage['action'] };

/** Leads on from an empty list, where panels can open. */
export function PanelButton({ extId, action }: PanelAction) {
  if (!action || !features.extensionPanels) return null;
  return <Button variant="small" title={action.title} onPress={() => openPanel(extId, action.panel)} />;
}

type SectionNoteProps = PanelAction & {
  title: string;
  text: string;
  retry?: { title: string; onPress(): unknown };
  /** On a TV the page's focus begins on the button. */
  firstFocus?: boolean;
};

/** In place of a section's entries. */
export function SectionNote({ extId, title, text, action, retry, firstFocus }: SectionNoteProps) {
  const styles = useStyles(makeStyles);
  const { gutter, sectionGap } = useLayout();
  const row = useRef<View>(null);
  const hasButton = !!retry || (!!action && features.extensionPanels);
  usePageRow(row, undefined, hasButton);
  return (
    <View ref={row} collapsable={false} style={{ marginTop: sectionGap }}>
      <RowHeader title={title} />
      <View style={[styles.body, { marginHorizontal: gutter }]}>
        <Text style={styles.note}>{text}</Text>
        {hasButton && (
          <TvButtonRow style={styles.buttons}>
            <PanelButton extId={extId} action={action} />
            {retry && (
              <Button
                variant="smallTonal"
                icon="arrow.clockwise"
                title={retry.title}
                preferredFocus={isTV && firstFocus}
                onPress={() => void retry.onPress()}
              />
            )}
          </TvButtonRow>
        )}
      </View>
    </View>
  );
}

/** Below the last entry of a list. */
export function EndNote({ text }: { text: string }) {
  const styles = useStyles(makeStyles);
  return <Text style={[styles.note, styles.end]}>{text}</Text>;
}

const makeStyles = createStyles(({ c }) => ({
  body: { gap: spacing.md },
  note: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.text2 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  end: { textAlign: 'center', marginVertical: spacing.xl },
}));
