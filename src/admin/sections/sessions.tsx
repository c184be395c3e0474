import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { View } from 'react-native';
import { useLookedAt } from '@/navigation/lookedAt';
import { useStyles } from '@/theme/theme';
import { FocusCell, useFocusPlace } from '@/tvfocus/place';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { CardGrid } from '../kit/layout';
import { LiveNote, SectionHeader } from '../kit/marks';
import { TextSheet } from '../kit/sheets';
import { makeAdminStyles } from '../kit/styles';
import { adminKeys, refreshDelay, SESSION_REFRESH_MS } from '../live';
import { sortSessions } from '../sessionRules';
import type { AdminTarget } from '../useAdminAccess';
import { useAdminAction } from '../useAdminAction';
import { nameOf, SessionCard } from './sessionCard';

const LONGEST_MESSAGE = 500;

/** Every session that was active lately. */
export function useSessions(target: AdminTarget, live: boolean) {
  // Each attempt counts, also those that the cache makes by itself.
  const failures = useRef(0);
  return useQuery({
    queryKey: adminKeys.sessions(target),
    queryFn: async () => {
      try {
        const sessions = await target.api.sessions();
        failures.current = 0;
        return sessions;
      } catch (failure) {
        failures.current += 1;
        throw failure;
      }
    },
    staleTime: 0,
    refetchInterval: () => refreshDelay(live, SESSION_REFRESH_MS, failures.current),
  });
}

/** Who plays what, and how. */
export function SessionsSection({ target }: { target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const live = useLookedAt();
  const { data, error, isError, dataUpdatedAt, refetch } = useSessions(target, live);
  const [addressee, setAddressee] = useState<SessionInfoDto | null>(null);
  const sessions = sortSessions(data ?? []);
  const playing = sessions.filter(({ NowPlayingItem }) => NowPlayingItem);
  const connected = sessions.filter(({ NowPlayingItem }) => !NowPlayingItem);
  // Whoever is stopped leaves those that play.
  const place = useFocusPlace(playing, ({ Id }) => Id ?? '');
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={4} />;

  const group = (title: string, own: SessionInfoDto[]) =>
    own.length > 0 && (
      <View style={styles.lines}>
        <SectionHeader title={`${title} · ${own.length}`} />
        <CardGrid>
          {own.map((session, at) => {
            const { Id = '', NowPlayingItem } = session;
            const card = <SessionCard key={Id} session={session} target={target} onMessage={setAddressee} />;
            if (!NowPlayingItem) return card;
            return (
              <FocusCell key={Id} place={place} id={Id ?? ''} index={at}>
                {card}
              </FocusCell>
            );
          })}
        </CardGrid>
      </View>
    );
  return (
    <>
      <LiveNote at={dataUpdatedAt} live={live} error={isError} />
      {sessions.length === 0 && (
        <EmptyState icon="play.rectangle" title="No sessions" message="Nobody uses the server now." />
      )}
      {playing.length === 0 && connected.length > 0 && (
        <EmptyState
          icon="play.rectangle"
          title="Nothing plays now"
          message="The sessions below are connected, but they do not play anything."
        />
      )}
      {group('Playing', playing)}
      {group('Connected', connected)}
      <MessageSheet target={target} session={addressee} onClose={() => setAddressee(null)} />
    </>
  );
}

function MessageSheet({
  target,
  session,
  onClose,
}: {
  target: AdminTarget;
  session: SessionInfoDto | null;
  onClose: () => void;
}) {
  const { busy, run } = useAdminAction();
  const send = async (text: string) => {
    if (!session?.Id) return;
    const { Id } = session;
    const success = `Message sent to ${nameOf(session)}`;
    if (await run(Id, () => target.api.sendMessage(Id, text.trim()), { success, icon: 'message' })) onClose();
  };
  return (
    <TextSheet
      visible={session !== null}
      title={`Message to ${session?.UserName || 'session'}`}
      label="Message"
      hint={`The text shows on ${session?.DeviceName || 'the device'} for 15 seconds, if the app there supports messages.`}
      action="Send"
      multiline
      busy={busy(session?.Id ?? '')}
      validate={(text) => (text.length > LONGEST_MESSAGE ? 'Use 500 characters or less.' : null)}
      onSubmit={send}
      onClose={onClose}
    />
  );
}
