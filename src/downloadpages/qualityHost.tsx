import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Text, View } from 'react-native';
import { downloads } from '@/downloader/downloads';
import { downloadQualityChoices } from '@/downloader/quality';
import { closeDownloadQuality, useQualitySheet } from '@/downloader/qualitySheet';
import { usePlaybackSettings } from '@/settings/playback';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, spacing, type } from '@/theme/tokens';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon } from '@/ui/icon';
import { makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';

/** Asks how large the copy of a video may be. */
export function DownloadQualityHost() {
  const item = useQualitySheet((sheet) => sheet.item);
  return (
    <Sheet visible={!!item} title="Download quality" doneLabel="Cancel" onClose={closeDownloadQuality}>
      {item && <Choices item={item} />}
    </Sheet>
  );
}

/** The sheet takes a moment to leave: a second press must not start a second download. */
function pick(quality: number): void {
  const { item } = useQualitySheet.getState();
  closeDownloadQuality();
  if (item) void downloads.download(item, { quality });
}

function Choices({ item }: { item: BaseItemDto }) {
  const { c } = useTheme();
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  const preferred = usePlaybackSettings(({ downloadQuality }) => downloadQuality);
  const { choices, selected } = downloadQualityChoices(item, preferred);
  return (
    <TvScrollView style={styles.list}>
      <View style={sheetStyles.group}>
        {choices.map(({ value, label, detail }, at) => {
          const checked = value === selected;
          return (
            <SheetRow
              key={value}
              accessibilityLabel={detail ? `${label}, ${detail}` : label}
              last={at === choices.length - 1}
              onPress={() => pick(value)}
            >
              <View style={styles.texts}>
                <Text style={[styles.label, checked && { color: c.accent }]}>{label}</Text>
                {!!detail && <Text style={styles.detail}>{detail}</Text>}
              </View>
              {checked && <Icon name="checkmark" size={iconSize.sm} color={c.accent} weight="semibold" />}
            </SheetRow>
          );
        })}
      </View>
      <Text style={styles.footer}>
        The server makes the smaller copies. If the connection drops, a smaller copy starts again from the
        beginning. The original continues where it stopped.
      </Text>
    </TvScrollView>
  );
}

const makeStyles = createStyles(({ c }) => ({
  list: { flexGrow: 0 },
  texts: { flex: 1, gap: spacing.xxs },
  label: { ...font(type.body), color: c.text },
  detail: { ...font(type.footnote, { tabular: true }), color: c.text2 },
  footer: { ...font(type.footnote), color: c.text2, marginTop: spacing.sm, marginHorizontal: spacing.lg },
}));
