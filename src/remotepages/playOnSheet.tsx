import type { BaseItemDto, SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { ActivityIndicator, Text, View } from 'react-native';
import { describeError } from '@/accounts/errors';
import { useApi } from '@/accounts/session';
import { sessionName, sessionsFor } from '@/remote/sessions';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { sizes, spacing, type } from '@/theme/tokens';
import { TvScrollView } from '@/tvfocus/scroll';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { makeSheetStyles, Sheet } from '@/ui/sheet';
import { ErrorState } from '@/ui/states';
import { toast, toastWarning } from '@/ui/toast';
import { DeviceRow } from './deviceRow';
import { useControllableSessions, useRemoteActions } from './hooks';
import { NO_DEVICES } from './noDevices';
import { beginPlayOn, closePlayOn, endPlayOn, openRemote, usePlayOn } from './playOn';
import { leaveHere, startTicksFor, whatToSend } from './sending';

/** Sends an item to another player. */
export function PlayOnHost() {
  const phase = usePlayOn((state) => state.phase);
  const item = phase.name === 'closed' ? null : phase.item;
  return (
    <Sheet
      visible={item !== null}
      title={item?.Name ? `Play “${item.Name}” on` : 'Play on'}
      doneLabel="Cancel"
      onClose={closePlayOn}
    >
      {item && <Devices item={item} target={phase.name === 'starting' ? phase.target : null} />}
    </Sheet>
  );
}

/** Brings the item of the sheet to a player. The sheet may be closed before it has begun. */
function usePlayOnSession() {
  const account = useApi();
  const { play } = useRemoteActions();

  const send = async (item: BaseItemDto, sessionId: string): Promise<boolean> => {
    try {
      const items = await whatToSend(item, account);
      const ids = items.flatMap(({ Id }) => Id ?? []);
      if (items[0]) {
        const ok = await play(sessionId, ids, startTicksFor(items[0]));
        if (ok) leaveHere(ids);
        return ok;
      }
      toast('Nothing to play here yet.');
    } catch (error) {
      toastWarning(describeError(error).title);
    }
    return false;
  };

  return async (session: SessionInfoDto) => {
    const id = session.Id ?? '';
    const begun = beginPlayOn(id);
    if (!begun) return;
    const ok = await send(begun.item, id);
    endPlayOn(begun.token, ok);
    if (!ok) return;
    const action = { label: 'Control', onPress: () => openRemote(id) };
    toast(`Playing on ${sessionName(session)}`, { icon: 'checkmark', action });
  };
}

function Devices({ item, target }: { item: BaseItemDto; target: string | null }) {
  const { c } = useTheme();
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  const { sessions, isPending, isError, error, isFetching, refetch } = useControllableSessions();
  const playOn = usePlayOnSession();
  const fitting = sessionsFor(sessions, item);
  if (isPending) return <ActivityIndicator color={c.text3} style={styles.spinner} />;
  if (isError) return <ErrorState compact error={error} onRetry={refetch} style={styles.error} />;
  if (!fitting.length)
    return (
      <View style={styles.none}>
        <Icon name="iphone" size={scaled(sizes.stateIcon)} color={c.text3} />
        <Text style={styles.noneTitle}>{NO_DEVICES.title}</Text>
        <Text style={styles.noneText}>{NO_DEVICES.message}</Text>
        <Button
          title="Check again"
          icon="arrow.clockwise"
          variant="smallTonal"
          loading={isFetching}
          onPress={refetch}
          containerStyle={styles.again}
        />
      </View>
    );
  return (
    <TvScrollView style={styles.list}>
      <View style={sheetStyles.group}>
        {fitting.map((session, at) => (
          <DeviceRow
            key={session.Id}
            session={session}
            verb="Play on "
            last={at === fitting.length - 1}
            onPress={() => playOn(session)}
            mark={session.Id === target && <ActivityIndicator color={c.text2} />}
          />
        ))}
      </View>
    </TvScrollView>
  );
}

const makeStyles = createStyles(({ c }) => ({
  list: { flexGrow: 0 },
  spinner: { padding: spacing.xl },
  error: { marginHorizontal: 0 },
  none: { alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.xl },
  noneTitle: { ...font(type.headline), color: c.text, textAlign: 'center', marginTop: spacing.sm },
  noneText: {
    ...font(type.subheadline),
    color: c.text2,
    textAlign: 'center',
    maxWidth: scaled(sizes.stateMessageMaxWidth),
  },
  again: { marginTop: spacing.md },
}));
