import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { memo } from 'react';
import { Text, View } from 'react-native';
import { confirmDestructive } from '@/actions/confirm';
import { useStyles } from '@/theme/theme';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { formatClock, joined } from '@/ui/format';
import { Card, ReadingCard } from '../kit/layout';
import { Badge, Bar } from '../kit/marks';
import { makeAdminStyles } from '../kit/styles';
import { adminKeys } from '../live';
import { playingTitles, powersOver, sessionPlayInfo } from '../sessionRules';
import { useSince } from '../timeTexts';
import type { AdminTarget } from '../useAdminAccess';
import { useAdminAction } from '../useAdminAction';

export const nameOf = ({ UserName, DeviceName }: SessionInfoDto): string =>
  `${UserName || 'Someone'} on ${DeviceName || 'a device'}`;

type CardProps = {
  session: SessionInfoDto;
  target: AdminTarget;
  onMessage: (session: SessionInfoDto) => void;
};

/** Drawn anew only when its own session changed: the list is read every few seconds. */
export const SessionCard = memo(function SessionCard({ session, target, onMessage }: CardProps) {
  const styles = useStyles(makeAdminStyles);
  const { UserName, DeviceName, Client, ApplicationVersion, NowPlayingItem } = session;
  const hasButtons = Object.values(powersOver(session, target.userId)).some(Boolean);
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
      {NowPlayingItem ? <Playing session={session} /> : <Idle since={session.LastActivityDate} />}
      {hasButtons && <SessionButtons session={session} target={target} onMessage={onMessage} />}
    </Frame>
  );
});

function Idle({ since }: { since: string | undefined }) {
  const { text, quiet } = useStyles(makeAdminStyles);
  return <Text style={[text, quiet]}>{`Idle · active ${useSince(since) ?? 'recently'}`}</Text>;
}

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

/** The player obeys, and tells the server. */
const OBEYED_MS = 1000;

function SessionButtons({ session, target, onMessage }: CardProps) {
  const styles = useStyles(makeAdminStyles);
  const { busy, run } = useAdminAction();
  const { UserName, DeviceName, NowPlayingItem } = session;
  const id = session.Id ?? '';
  const { api, userId } = target;
  const can = powersOver(session, userId);
  const { paused } = sessionPlayInfo(session);
  const name = nameOf(session);
  const item = NowPlayingItem?.Name || 'the item';
  const device = `${UserName ?? ''} on ${DeviceName ?? ''}`;
  const reading = { invalidate: [adminKeys.sessions(target)], settlesIn: OBEYED_MS };

  const pause = () =>
    run('pause', () => api.playstate(id, paused ? 'Unpause' : 'Pause'), {
      success: `${paused ? 'Resumed' : 'Paused'} ${name}`,
      icon: paused ? 'play.fill' : 'pause.fill',
      ...reading,
    });
  const stop = async () => {
    if (!(await confirmDestructive('Stop playback?', `${name} stops playing ${item}.`, 'Stop'))) return;
    const success = `Stopped playback for ${name}`;
    await run('stop', () => api.playstate(id, 'Stop'), { success, icon: 'stop.fill', ...reading });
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
      ...reading,
    });
  };
  return (
    <TvButtonRow style={styles.buttons}>
      {can.command && (
        <Button
          variant="smallTonal"
          title={paused ? 'Resume' : 'Pause'}
          icon={paused ? 'play.fill' : 'pause.fill'}
          accessibilityLabel={`${paused ? 'Resume' : 'Pause'} ${device}`}
          loading={busy('pause')}
          onPress={pause}
        />
      )}
      {can.command && (
        <Button
          variant="smallTonal"
          title="Stop"
          icon="stop.fill"
          accessibilityLabel={`Stop playback of ${UserName ?? ''}`}
          loading={busy('stop')}
          onPress={stop}
        />
      )}
      {can.stopTranscode && (
        <Button
          variant="smallTonal"
          title="Stop transcode"
          loading={busy('transcode')}
          onPress={stopTranscode}
        />
      )}
      {can.message && (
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
