import { isTV } from '@/theme/flags';
import type { IconName } from '@/ui/icon';
import { closeUpdateCard, installUpdate, laterUpdate, openInstallSettings, retryUpdate } from './appUpdates';
import { currentLabel, offerLabel, type UpdatePhase, type UpdateState } from './machine';
import { closeOtaCard, laterOta, retryOta, snoozeOta } from './ota';
import { shortMessage } from './otaTexts';
import { restartForUpdate } from './restart';

export type CardButton = { label: string; press: () => void };

/** What a card about an update says, and what can be done there. */
export type CardText = {
  icon: IconName;
  title: string;
  subtitle: string;
  notes?: string[];
  /** Of the publisher, or what to do now. */
  text?: string;
  error?: string;
  progress?: { done: number; total: number };
  /** Stands beside a spinner. */
  busy?: string;
  /** The first is the lesser one. */
  buttons: CardButton[];
  /** The user asked for it. Else it comes when they may be pressing something on the page. */
  asked: boolean;
  /** For a card that has no more to say: it closes by itself after a moment. */
  close?: () => void;
};

const ERROR_MAX = 160;

const iconOf = (phase: UpdatePhase, otherwise: IconName): IconName =>
  phase.kind === 'error'
    ? 'exclamationmark.triangle'
    : phase.kind === 'current'
      ? 'checkmark.circle.fill'
      : otherwise;

// A new version of the whole app

const APP_ERRORS = {
  check: 'Cannot check for updates',
  download: 'The download failed',
  install: 'The update did not install',
};

function appTitle({ phase, offer }: UpdateState): string {
  const name = offer ? `Quorvane ${offerLabel(offer)}` : 'Quorvane';
  switch (phase.kind) {
    case 'checking':
      return 'Checking for updates';
    case 'current':
      return 'Quorvane is up to date';
    case 'downloading':
      return `Downloading ${name}`;
    case 'installing':
      return `Installing ${name}`;
    case 'permission':
      return 'Allow Quorvane to install the update';
    case 'error':
      return APP_ERRORS[phase.step];
    default:
      return offer ? `${name} is available` : name;
  }
}

function appSubtitle(state: UpdateState): string {
  const { phase } = state;
  const current = currentLabel(state);
  if (phase.kind === 'current') return `Version ${current} is the newest version.`;
  if (!isTV && (phase.kind === 'downloading' || phase.kind === 'installing'))
    return 'You can continue to use Quorvane.';
  if (phase.kind !== 'error') return `You have version ${current}.`;
  return phase.step === 'check'
    ? `Make sure that this ${isTV ? 'TV' : 'Mac'} is online, then try again.`
    : `You have version ${current}. Nothing changed.`;
}

function appButtons({ phase, offer }: UpdateState): CardButton[] {
  const leave =
    offer && !offer.required
      ? { label: 'Later', press: laterUpdate }
      : { label: 'Close', press: closeUpdateCard };
  switch (phase.kind) {
    case 'available':
      return [leave, { label: isTV ? 'Install' : 'Install and restart', press: () => void installUpdate() }];
    case 'permission':
      return [leave, { label: 'Open Settings', press: openInstallSettings }];
    case 'error':
      return [leave, { label: 'Try again', press: retryUpdate }];
    default:
      return [];
  }
}

export function appCard(state: UpdateState): CardText {
  const { phase, offer } = state;
  const { kind } = phase;
  return {
    icon: iconOf(phase, 'arrow.down.circle'),
    title: appTitle(state),
    subtitle: appSubtitle(state),
    buttons: appButtons(state),
    asked: state.manual,
    ...((kind === 'available' || kind === 'error') && offer && { notes: offer.notes }),
    ...(kind === 'downloading' && { progress: phase }),
    ...(kind === 'error' && { error: phase.message }),
    ...(kind === 'checking' && { busy: 'Checking…' }),
    ...(kind === 'installing' && {
      busy: isTV ? 'The system installer opens. Confirm the update there.' : 'Installing. Quorvane restarts.',
    }),
    ...(kind === 'permission' && {
      text: 'Turn on Install unknown apps for Quorvane in Settings (Fire TV: My Fire TV, Developer options), then come back.',
    }),
    ...(kind === 'current' && { close: closeUpdateCard }),
  };
}

// A new script over the air

type OtaWords = [title: string, subtitle: string, busy?: string];

const OTA_ERRORS: Record<'check' | 'download' | 'install', OtaWords> = {
  check: ['Cannot check for updates', 'Make sure that this device is online, then try again.'],
  download: ['The update did not download', 'Nothing changed. Try again later.'],
  install: ['Quorvane did not restart', 'The update starts the next time you open Quorvane.'],
};

function otaWords({ phase, current }: UpdateState): OtaWords {
  switch (phase.kind) {
    case 'checking':
      return ['Checking for updates', `Current: ${current}.`, 'Checking…'];
    case 'current':
      return ['Quorvane is up to date', 'You have the newest update.'];
    case 'available':
    case 'downloading':
      return ['Downloading an update', 'You can continue to use Quorvane.', 'Downloading…'];
    case 'ready':
      return [
        'An update is ready',
        'Restart to use it now. If you do not, it starts the next time you open Quorvane.',
      ];
    case 'installing':
      return ['Restarting Quorvane', 'Quorvane opens again in a moment.', 'Restarting…'];
    case 'error':
      return OTA_ERRORS[phase.step];
    default:
      return ['Updates', ''];
  }
}

function otaButtons({ phase, offer }: UpdateState): CardButton[] {
  const close = { label: 'Close', press: closeOtaCard };
  switch (phase.kind) {
    case 'checking':
    case 'current':
      return isTV ? [close] : [];
    case 'available':
    case 'downloading':
      return [{ label: 'Hide', press: closeOtaCard }];
    case 'ready':
      return [
        isTV ? { label: 'Snooze', press: () => snoozeOta() } : { label: 'Later', press: laterOta },
        { label: 'Restart now', press: () => void restartForUpdate() },
      ];
    case 'error':
      return [offer ? { label: 'Later', press: laterOta } : close, { label: 'Try again', press: retryOta }];
    default:
      return [];
  }
}

export function otaCard(state: UpdateState): CardText {
  const { phase, offer } = state;
  const { kind } = phase;
  const [title, subtitle, busy] = otaWords(state);
  const isFetched = kind === 'ready' || kind === 'installing';
  return {
    icon: iconOf(phase, isFetched ? 'arrow.clockwise' : 'arrow.down.circle'),
    title,
    subtitle,
    busy,
    buttons: otaButtons(state),
    asked: state.manual,
    ...(isFetched && { text: offer?.notes[0] }),
    ...(kind === 'error' && { error: shortMessage(phase.message, ERROR_MAX) ?? 'Unknown error.' }),
    ...(kind === 'current' && { close: closeOtaCard }),
  };
}
