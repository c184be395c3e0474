import { useRef, useState } from 'react';
import type { TextInput } from 'react-native';
import { goHome } from '@/navigation/goTo';
import { ErrorText, WIDE } from '@/signin/formPage';
import { signInErrorText } from '@/signin/login';
import { Button } from '@/ui/button';
import { TextField } from '@/ui/textField';
import type { Invite } from './inviteLink';
import { finishJoining, type JoinedAccount, passwordErrorText, setOwnPassword } from './joining';
import { StepCard, StepHead } from './stepParts';

const PASSWORD_MIN = 8;

function faultOf(password: string, again: string): string | null {
  if (password.length < PASSWORD_MIN) return `Use ${PASSWORD_MIN} or more characters.`;
  return password === again ? null : 'The two passwords are not the same.';
}

/** The one in the invite can be read by whoever gets hold of the message. */
export function PasswordStep({ invite, joined }: { invite: Invite; joined: JoinedAccount }) {
  const [password, setPassword] = useState('');
  const [again, setAgain] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const [isWarned, setWarned] = useState(false);
  const secondField = useRef<TextInput>(null);
  const isBusy = useRef(false);
  /** The old one no longer works then: only what comes after it may be tried again. */
  const isChanged = useRef(false);
  const tried = useRef<string[]>([]);

  const finish = async (change: boolean) => {
    if (isBusy.current) return;
    const mustChange = change && !isChanged.current;
    const fault = mustChange ? faultOf(password, again) : null;
    setError(fault);
    if (fault) return;
    isBusy.current = true;
    setSaving(true);
    let textOf = (failure: unknown) => passwordErrorText(failure, invite);
    try {
      if (mustChange) {
        const before = tried.current;
        tried.current = [password, ...before];
        await setOwnPassword(joined, invite, password, before);
      }
      isChanged.current = change;
      textOf = signInErrorText;
      await finishJoining(invite, joined);
      goHome();
    } catch (failure) {
      setError(textOf(failure));
      setSaving(false);
    }
    isBusy.current = false;
  };

  const field = { secureTextEntry: true, autoComplete: 'new-password', editable: !isSaving } as const;
  return (
    <>
      <StepHead title="Set your password">
        {`You are in ${invite.serverName} as ${invite.userName}. The password in the invite is for one use. Set your own password now.`}
      </StepHead>
      <TextField
        {...field}
        label="New password"
        accessibilityLabel="New password"
        value={password}
        onChangeText={setPassword}
        returnKeyType="next"
        submitBehavior="submit"
        onSubmitEditing={() => secondField.current?.focus()}
      />
      <TextField
        {...field}
        ref={secondField}
        label="New password again"
        accessibilityLabel="New password again"
        value={again}
        onChangeText={setAgain}
        returnKeyType="done"
        onSubmitEditing={() => finish(true)}
      />
      {error && <ErrorText>{error}</ErrorText>}
      <Button
        containerStyle={WIDE}
        title="Save password"
        loading={isSaving}
        disabled={!password || !again}
        onPress={() => finish(true)}
      />
      {isWarned && (
        <StepCard alerts>
          Anyone with the invite link can sign in as you until you set a password. You can set it later in the
          Jellyfin web app, under Profile.
        </StepCard>
      )}
      <Button
        containerStyle={WIDE}
        title={isWarned ? 'Skip for now' : 'Skip'}
        variant="text"
        disabled={isSaving}
        onPress={() => (isWarned ? finish(false) : setWarned(true))}
      />
    </>
  );
}
