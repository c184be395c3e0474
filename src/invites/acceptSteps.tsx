import { useState } from 'react';
import { readClipboard } from '@/platform/clipboard';
import { ErrorText, WIDE } from '@/signin/formPage';
import { Button } from '@/ui/button';
import { TextField } from '@/ui/textField';
import { INVITE_SITE, type Invite, needsTunnel } from './inviteLink';
import { inviteDate } from './inviteTexts';
import { StepCard, StepHead } from './stepParts';

export function PasteStep({
  error,
  onOpen,
  onCancel,
}: {
  error?: string;
  onOpen: (text: string) => void;
  onCancel: () => void;
}) {
  const [text, setText] = useState('');
  return (
    <>
      <StepHead title="Join with an invite">
        {`Paste the invite link from the message. It starts with ${INVITE_SITE}. Paste invite reads the link that the invite page copied.`}
      </StepHead>
      <TextField
        label="Invite link"
        accessibilityLabel="Invite link"
        placeholder={`${INVITE_SITE}#…`}
        value={text}
        onChangeText={setText}
        autoCapitalize="none"
        autoCorrect={false}
        keyboardType="url"
        returnKeyType="go"
        onSubmitEditing={() => onOpen(text)}
      />
      {error && <ErrorText>{error}</ErrorText>}
      <Button
        containerStyle={WIDE}
        title="Open invite"
        disabled={!text.trim()}
        onPress={() => onOpen(text)}
      />
      <Button
        containerStyle={WIDE}
        title="Paste invite"
        variant="tonal"
        onPress={async () => onOpen((await readClipboard()) ?? '')}
      />
      <Button containerStyle={WIDE} title="Cancel" variant="text" onPress={onCancel} />
    </>
  );
}

const TUNNELS = { tailscale: 'Tailscale', vpn: 'VPN' };

export function ConfirmStep({
  invite,
  isJoining,
  onJoin,
  onLater,
}: {
  invite: Invite;
  isJoining: boolean;
  onJoin: () => void;
  onLater: () => void;
}) {
  const { serverName, inviter, userName, expiresAt, addresses } = invite;
  const tunnel = needsTunnel(addresses);
  const until = expiresAt === undefined ? '' : ` This link works until ${inviteDate(expiresAt)}.`;
  return (
    <>
      <StepHead title={`Join ${serverName}?`}>
        {`${inviter && `${inviter} invited you. `}You join as ${userName}. Next, you set your own password.${until}`}
      </StepHead>
      {tunnel && <StepCard>{`Connect to ${serverName}'s ${TUNNELS[tunnel]} first, then tap Join.`}</StepCard>}
      <Button
        containerStyle={WIDE}
        title={isJoining ? 'Joining' : 'Join'}
        loading={isJoining}
        preferredFocus
        onPress={onJoin}
      />
      <Button containerStyle={WIDE} title="Not now" variant="text" disabled={isJoining} onPress={onLater} />
    </>
  );
}

const ADVICE = {
  tailscale: 'Connect to its Tailscale',
  vpn: 'Connect to its VPN',
  home: 'Connect to its home network',
  none: 'Connect to its Tailscale or VPN, or check your internet connection,',
};

export function UnreachableStep({
  invite: { serverName, addresses },
  onRetry,
  onLater,
}: {
  invite: Invite;
  onRetry: () => void;
  onLater: () => void;
}) {
  const isAtHome = addresses.every(({ label }) => label === 'home');
  const way = isAtHome ? 'home' : (needsTunnel(addresses) ?? 'none');
  return (
    <>
      <StepHead title={`Cannot reach ${serverName} yet`}>
        {`${ADVICE[way]} and tap Try again. The invite stays on this device, and ${serverName} is in your servers.`}
      </StepHead>
      <Button containerStyle={WIDE} title="Try again" preferredFocus onPress={onRetry} />
      <Button containerStyle={WIDE} title="Later" variant="text" onPress={onLater} />
    </>
  );
}

export function FailedStep({ title, text, onClose }: { title?: string; text: string; onClose: () => void }) {
  return (
    <>
      <StepHead title={title ?? 'Could not join'} />
      <StepCard alerts>{text}</StepCard>
      <Button containerStyle={WIDE} title="Close" variant="tonal" preferredFocus onPress={onClose} />
    </>
  );
}
