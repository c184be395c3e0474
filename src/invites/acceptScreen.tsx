import { useEffect, useRef, useState } from 'react';
import { goBack } from '@/navigation/goTo';
import { createGate } from '@/net/gates';
import { FormPage } from '@/signin/formPage';
import { TvLonePage } from '@/tvfocus/page';
import { ConfirmStep, FailedStep, PasteStep, UnreachableStep } from './acceptSteps';
import { payloadFromText } from './inviteLink';
import { type AcceptStep, type InviteView, joinInvite, viewFor } from './joining';
import { PasswordStep } from './passwordStep';
import { clearPendingInvite, loadPendingInvite, takeIncomingInvite, useIncomingInvite } from './pending';

/** One join at a time; a newer invite ends it. */
function useAcceptance() {
  const [view, setView] = useState<InviteView>(() =>
    viewFor(useIncomingInvite.getState().payload ?? loadPendingInvite()),
  );
  const [gate] = useState(createGate);
  const isBusy = useRef(false);
  const [show] = useState(() => (next: InviteView) => {
    gate.cancel();
    isBusy.current = false;
    setView(next);
  });
  useEffect(() => {
    takeIncomingInvite();
    const stop = useIncomingInvite.subscribe(({ payload }) => {
      if (payload) show(viewFor(takeIncomingInvite()));
    });
    return () => {
      stop();
      gate.cancel();
    };
  }, [gate, show]);

  const step = (next: AcceptStep) => setView((now) => ({ ...now, step: next }));
  return {
    view,
    open: (text: string) => show(viewFor(payloadFromText(text), true)),
    async join() {
      if (!view.invite || isBusy.current) return;
      const token = gate.begin();
      isBusy.current = true;
      step({ name: 'joining' });
      const next = await joinInvite(view.invite, view.payload);
      if (!gate.current(token)) return;
      isBusy.current = false;
      step(next);
    },
  };
}

/** Takes somebody who was invited to their new account. */
export function AcceptInviteScreen() {
  const { view, open, join } = useAcceptance();
  return (
    <TvLonePage>
      <FormPage>
        <Step view={view} open={open} join={join} />
      </FormPage>
    </TvLonePage>
  );
}

function Step({ view, open, join }: ReturnType<typeof useAcceptance>) {
  const { invite, step } = view;
  if (step.name === 'failed')
    return (
      <FailedStep
        title={step.title}
        text={step.text}
        onClose={() => {
          if (!step.keep) clearPendingInvite();
          goBack();
        }}
      />
    );
  if (!invite)
    return (
      <PasteStep error={step.name === 'paste' ? step.error : undefined} onOpen={open} onCancel={goBack} />
    );
  if (step.name === 'password') return <PasswordStep invite={invite} joined={step.joined} />;
  if (step.name === 'unreachable') return <UnreachableStep invite={invite} onRetry={join} onLater={goBack} />;
  return <ConfirmStep invite={invite} isJoining={step.name === 'joining'} onJoin={join} onLater={goBack} />;
}
