import { memo } from 'react';
import { View } from 'react-native';
import { useSessionStore } from '@/accounts/session';
import { confirmDestructive } from '@/actions/confirm';
import { SwipeRow } from '@/browse/swipeRow';
import { downloads } from '@/downloader/downloads';
import { isOwned } from '@/downloader/origins';
import { type DownloadRecord, fraction, isExtensionRecord, isFileMissing } from '@/downloads/records';
import { titleLines, useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { useOpenDetails } from './openDetails';
import { DownloadRow, RoundControl, RowStatus, Thumb } from './rowParts';
import { SoftRow } from './softRow';
import { cancelQuestion, statusLine, unbroken } from './texts';

type ProgressRowProps = { record: DownloadRecord; last: boolean; moves: boolean };

async function cancel(record: DownloadRecord): Promise<boolean> {
  const confirmed = await confirmDestructive(...cancelQuestion(record));
  if (confirmed) await downloads.remove(record.itemId);
  return confirmed;
}

// Of a long queue two are under way: the others must not be drawn with each of their bytes.
export const ProgressRow = memo(function ProgressRow({ record, last, moves }: ProgressRowProps) {
  const { c } = useTheme();
  const openDetails = useOpenDetails();
  const { item } = record;
  const failed = record.state === 'failed';
  const isLeft = useSessionStore(() => !isExtensionRecord(record) && !isOwned(record));
  const status = statusLine(record, isLeft);
  const remove = () => cancel(record);
  // Beside the reason of a failure a phone has no room for its button.
  const isNarrow = useLayout().bp === 'compact';
  const stateControl = <StateControl record={record} />;
  return (
    <SoftRow moves={moves}>
      <SwipeRow label="Cancel" onSwipe={remove} ground={c.surface}>
        <DownloadRow
          title={item.Name ?? ''}
          label={`${item.Name || 'Download'}. ${status}`}
          actions={[{ name: 'cancel', label: 'Cancel download', run: remove }]}
          onPress={openDetails && !isExtensionRecord(record) ? () => openDetails(item) : undefined}
          lead={<Thumb item={item} video={record.kind === 'video'} />}
          last={last}
          below={failed && isNarrow && stateControl}
          controls={
            <>
              {!(failed && isNarrow) && stateControl}
              <RoundControl icon="xmark" label="Cancel download" onPress={() => void remove()} />
            </>
          }
        >
          <RowStatus
            icon={failed ? 'exclamationmark.triangle' : undefined}
            text={record.state === 'downloading' ? unbroken(status) : status}
            failed={failed}
            lines={2 * titleLines()}
          />
          {!failed && <Track record={record} />}
        </DownloadRow>
      </SwipeRow>
    </SoftRow>
  );
});

function StateControl({ record }: { record: DownloadRecord }) {
  const { itemId, state } = record;
  if (state === 'failed')
    return (
      <Button
        variant="small"
        title={isFileMissing(record) ? 'Download again' : 'Retry'}
        onPress={() => downloads.retry(itemId)}
      />
    );
  return state === 'paused' ? (
    <RoundControl icon="play.fill" label="Resume" onPress={() => void downloads.resume(itemId)} />
  ) : (
    <RoundControl icon="pause.fill" label="Pause" onPress={() => void downloads.pause(itemId)} />
  );
}

function Track({ record }: { record: DownloadRecord }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const done = record.state === 'preparing' ? (record.prepare?.progress ?? 0) : fraction(record);
  const backgroundColor = record.state === 'downloading' ? c.accent : c.text3;
  return (
    <View style={styles.track}>
      <View style={[styles.done, { width: `${Math.round(done * 100)}%`, backgroundColor }]} />
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  track: {
    height: scaled(sizes.progress),
    marginTop: 3,
    borderRadius: radius.pill,
    backgroundColor: c.surface3,
    overflow: 'hidden',
  },
  done: { height: '100%', borderRadius: radius.pill },
}));
