import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { deviceKind, sessionDetail, sessionName } from '@/remote/sessions';
import { titleLines } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon } from '@/ui/icon';
import { ROW_ICON } from '@/ui/settingsStyles';
import { makeSheetStyles, SheetRow, type SheetRowProps } from '@/ui/sheet';

type DeviceRowProps = Omit<SheetRowProps, 'accessibilityLabel' | 'children'> & {
  session: SessionInfoDto;
  /** Read out before the name. */
  verb?: string;
  /** Its icon is in colour. */
  lit?: boolean;
  /** At the row's end. */
  mark?: ReactNode;
};

/** A player with what it does now. */
export function DeviceRow({ session, verb = '', lit = true, mark, ...row }: DeviceRowProps) {
  const { c } = useTheme();
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  const name = sessionName(session);
  const detail = sessionDetail(session);
  return (
    <SheetRow {...row} accessibilityLabel={`${verb}${name}, ${detail}`}>
      <Icon
        name={deviceKind(session) === 'tv' ? 'tv' : 'iphone'}
        size={ROW_ICON}
        color={lit ? c.accent : c.text3}
      />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[sheetStyles.rowText, styles.name]}>
          {name}
        </Text>
        <Text numberOfLines={titleLines()} style={styles.detail}>
          {detail}
        </Text>
      </View>
      {mark}
    </SheetRow>
  );
}

const makeStyles = createStyles(({ c }) => ({
  texts: { flex: 1 },
  name: { flex: 0 },
  detail: { ...(isTvModern ? tvFont(tvm.type.meta) : font(type.footnote)), color: c.text2 },
}));
