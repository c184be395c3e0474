import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { ArtBackground } from '@/nowplaying/artBackground';
import { remoteCommands } from '@/remote/controls';
import { deviceKind, sessionName } from '@/remote/sessions';
import { font, scaled } from '@/theme/text';
import { createStyles, darkTheme, ThemeContext, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Icon, type IconName } from '@/ui/icon';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { Playing } from './playing';
import { useTold } from './told';
import { Volume } from './volume';

type NowPlayingCardProps = {
  session: SessionInfoDto;
  /** When the server told of it, in milliseconds. */
  fetchedAt: number;
  /** How high its picture may be. */
  artHeight: number;
};

/** What the chosen player plays, and all that it can be told. */
export function NowPlayingCard({ session, fetchedAt, artHeight }: NowPlayingCardProps) {
  const theme = useTheme();
  const styles = useStyles(makeStyles);
  const told = useTold(session, fetchedAt);
  const { volume, mute } = remoteCommands(session);
  const item = told.player.NowPlayingItem;
  return (
    <Device session={session}>
      {/* Over a picture all is light on dark, also in the light theme. */}
      <ThemeContext value={item ? darkTheme : theme}>
        <Card>
          {item && <ArtBackground item={item} />}
          {item && <View style={styles.dim} />}
          {item ? <Playing item={item} told={told} artHeight={artHeight} pageTheme={theme} /> : <Idle />}
          {(volume || mute) && <Volume told={told} />}
        </Card>
      </ThemeContext>
    </Device>
  );
}

/** Stands for a player that dropped out. */
export const GoneCard = ({ session }: { session: SessionInfoDto }) => (
  <Device session={session}>
    <Card>
      <Note
        icon={deviceKind(session) === 'tv' ? 'tv' : 'iphone'}
        title="This device isn’t there"
        text="It shows here again when it can be controlled."
      />
    </Card>
  </Device>
);

function Device({ session, children }: { session: SessionInfoDto; children: ReactNode }) {
  const settings = useStyles(makeSettingsStyles);
  return (
    <View style={settings.section}>
      <Text accessibilityRole="header" numberOfLines={1} style={settings.sectionTitle}>
        {`On ${sessionName(session)}`.toUpperCase()}
      </Text>
      {children}
    </View>
  );
}

function Card({ children }: { children: ReactNode }) {
  return <View style={useStyles(makeStyles).card}>{children}</View>;
}

const Idle = () => (
  <Note
    icon="play.rectangle"
    title="Nothing playing"
    text="To start something here, open an item’s menu and choose Play on."
  />
);

function Note({ icon, title, text }: { icon: IconName; title: string; text: string }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.note}>
      <Icon name={icon} size={scaled(sizes.stateIcon)} color={c.text3} />
      <Text style={styles.title}>{title}</Text>
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: {
    alignItems: 'center',
    gap: scaled(spacing.lg),
    padding: scaled(spacing.lg),
    borderRadius: scaled(radius.xl),
    borderCurve: 'continuous',
    overflow: 'hidden',
    backgroundColor: c.surface,
  },
  /** Small letters stand on it. */
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.25)' },
  note: { alignItems: 'center', gap: spacing.sm, paddingVertical: scaled(spacing.xl) },
  title: { ...font(type.headline), color: c.text, marginTop: spacing.sm },
  text: {
    ...font(type.subheadline),
    color: c.text2,
    textAlign: 'center',
    maxWidth: scaled(sizes.stateMessageMaxWidth),
  },
}));
