import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { confirmDestructive } from '@/actions/confirm';
import { useStyles } from '@/theme/theme';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { formatClock, joined } from '@/ui/format';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { formatSince } from '../formats';
import { Card, CardGrid, ReadingCard } from '../kit/layout';
import { Badge, Bar, LiveNote, SectionHeader } from '../kit/marks';
import { TextSheet } from '../kit/sheets';
import { makeAdminStyles } from '../kit/styles';
import { adminKeys, refreshDelay, SESSION_REFRESH_MS, useLive } from '../live';
import { playingTitles, sessionPlayInfo, sortSessions } from '../sessionRules';
import type { AdminTarget } from '../useAdminAccess';
import { useAdminAction } from '../useAdminAction';

const LONGEST_MESSAGE = 500;

/** Every session that was active lately. */
export function useSessions(target: AdminTarget, live: boolean) {
  // Each attempt counts, also those that the cache makes by itself.
  const [failures] = useState(() => ({ count: 0 }));
  return useQuery({
    queryKey: adminKeys.sessions(target),
    queryFn: async () => {
      try {
        const sessions = await target.api.sessions();
        failures.count = 0;
        return sessions;
      } catch (failure) {
        failures.count += 1;
        throw failure;
      }
    },
    staleTime: 0,
    refetchInterval: () => refreshDelay(live, SESSION_REFRESH_MS, failures.count),
  });
}

const nameOf = ({ UserName, DeviceName }: SessionInfoDto) =>
  `${UserName || 'Someone'} on ${DeviceName || 'a device'}`;

/** Who plays what, and how. */
export function SessionsSection({ target }: { target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const live = useLive();
  const { data, error, isError, dataUpdatedAt, refetch } = useSessions(target, live);
  const [addressee, setAddressee] = useState<SessionInfoDto | null>(null);
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={4} />;

  const sessions = sortSessions(data);
  const playing = sessions.filter(({ NowPlayingItem }) => NowPlayingItem);
  const connected = sessions.filter(({ NowPlayingItem }) => !NowPlayingItem);
  const group = (title: string, own: SessionInfoDto[]) =>
    own.length > 0 && (
      <View style={styles.lines}>
        <SectionHeader title={`${title} · ${own.length}`} />
        <CardGrid>
          {own.map((session) => (
            <SessionCard
              key={session.Id}
              session={session}
              target={target}
              lastActive={session.NowPlayingItem ? null : formatSince(session.LastActivityDate)}
              onMessage={setAddressee}
            />
          ))}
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

const takesCommands = ({ NowPlayingItem, SupportsMediaControl }: SessionInfoDto) =>
  !!NowPlayingItem && SupportsMediaControl !== false;
const takesMessages = ({ SupportsRemoteControl }: SessionInfoDto) => SupportsRemoteControl !== false;

type CardProps = {
  session: SessionInfoDto;
  target: AdminTarget;
  lastActive: string | null;
  onMessage: (session: SessionInfoDto) => void;
};

/** Drawn anew only when its own session changed: the list is read every few seconds. */
const SessionCard = memo(function SessionCard({ session, target, lastActive, onMessage }: CardProps) {
  const styles = useStyles(makeAdminStyles);
  const { UserName, DeviceName, Client, ApplicationVersion, NowPlayingItem } = session;
  const hasButtons = takesCommands(session) || takesMessages(session) || sessionPlayInfo(session).isTranscode;
  const Frame = hasButtons ? Card : ReadingCard;
  return (
    <Frame>
      <View>
        <Text numberOfLines={1} style={styles.name}>
          {UserName || 'No user'}
        </Text>
        <Text numberOfLines={2} style={styles.note}>
          {joined(DeviceName, [Client, ApplicationVersion].filter(Boolean).join(' '))}
        </Text>
      </View>
      {NowPlayingItem ? (
        <Playing session={session} />
      ) : (
        <Text style={[styles.text, styles.quiet]}>{`Idle · active ${lastActive ?? 'recently'}`}</Text>
      )}
      {hasButtons && <SessionButtons session={session} target={target} onMessage={onMessage} />}
    </Frame>
  );
});

function Playing({ session }: { session: SessionInfoDto }) {
  const styles = useStyles(makeAdminStyles);
  const item = session.NowPlayingItem ?? {};
  const { title, subtitle } = playingTitles(item);
  const info = sessionPlayInfo(session);
  return (
    <>
      <View>
        <Text numberOfLines={2} style={styles.text}>
          {title}
        </Text>
        {subtitle && (
          <Text numberOfLines={1} style={styles.note}>
            {subtitle}
          </Text>
        )}
      </View>
      {info.progress !== null && (
        <View style={styles.lines}>
          <Bar value={info.progress} label="Playback position" />
          <View style={styles.ends}>
            <Text style={styles.note}>{formatClock(session.PlayState?.PositionTicks) ?? '0:00'}</Text>
            <Text style={styles.note}>{formatClock(item.RunTimeTicks)}</Text>
          </View>
        </View>
      )}
      <View style={styles.wrap}>
        {info.method && <Badge label={info.method} tone={info.isTranscode ? 'warning' : 'success'} />}
        {info.paused && <Badge label="Paused" icon="pause.fill" />}
        {info.bitrate && <Badge label={info.bitrate} />}
        {info.transcodePercent !== null && <Badge label={`Converted ${info.transcodePercent} %`} />}
      </View>
      {info.reasons && <Text style={[styles.note, styles.warning]}>{`Why: ${info.reasons}`}</Text>}
      {info.detail && <Text style={styles.note}>{info.detail}</Text>}
    </>
  );
}

function SessionButtons({ session, target, onMessage }: Omit<CardProps, 'lastActive'>) {
  const styles = useStyles(makeAdminStyles);
  const { busy, run } = useAdminAction();
  const { UserName, DeviceName, NowPlayingItem } = session;
  const id = session.Id ?? '';
  const { api } = target;
  const { paused, isTranscode } = sessionPlayInfo(session);
  const name = nameOf(session);
  const item = NowPlayingItem?.Name || 'the item';
  const device = `${UserName ?? ''} on ${DeviceName ?? ''}`;
  const invalidate = [adminKeys.sessions(target)];

  const pause = () =>
    run('pause', () => api.playstate(id, paused ? 'Unpause' : 'Pause'), {
      success: `${paused ? 'Resumed' : 'Paused'} ${name}`,
      icon: paused ? 'play.fill' : 'pause.fill',
      invalidate,
    });
  const stop = async () => {
    if (!(await confirmDestructive('Stop playback?', `${name} stops playing ${item}.`, 'Stop'))) return;
    const success = `Stopped playback for ${name}`;
    await run('stop', () => api.playstate(id, 'Stop'), { success, icon: 'stop.fill', invalidate });
  };
  const stopTranscode = async () => {
    const message = `The server stops converting ${item} for ${name}. Playback on that device stops.`;
    if (!(await confirmDestructive('Stop the transcode?', message, 'Stop transcode'))) return;
    await run('transcode', () => api.stopTranscode(session), {
      success: (outcome) =>
        outcome === 'killed'
          ? `Stopped the transcode for ${name}`
          : `Stopped playback and its transcode for ${name}`,
      icon: 'stop.fill',
      invalidate,
    });
  };
  return (
    <TvButtonRow style={styles.buttons}>
      {takesCommands(session) && (
        <Button
          variant="smallTonal"
          title={paused ? 'Resume' : 'Pause'}
          icon={paused ? 'play.fill' : 'pause.fill'}
          accessibilityLabel={`${paused ? 'Resume' : 'Pause'} ${device}`}
          loading={busy('pause')}
          onPress={pause}
        />
      )}
      {takesCommands(session) && (
        <Button
          variant="smallTonal"
          title="Stop"
          icon="stop.fill"
          accessibilityLabel={`Stop playback of ${UserName ?? ''}`}
          loading={busy('stop')}
          onPress={stop}
        />
      )}
      {isTranscode && (
        <Button
          variant="smallTonal"
          title="Stop transcode"
          loading={busy('transcode')}
          onPress={stopTranscode}
        />
      )}
      {takesMessages(session) && (
        <Button
          variant="smallTonal"
          title="Message"
          icon="message"
          accessibilityLabel={`Send a message to ${device}`}
          onPress={() => onMessage(session)}
        />
      )}
    </TvButtonRow>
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
