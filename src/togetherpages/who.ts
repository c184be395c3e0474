/*
 * Builds the step that asks who can join a session and who can find it, and starts the session
 * from there. `askWho` makes the first step, and `whoSections` draws it. The choices live in the
 * step alone: pressing a row calls `go` with a changed copy. The options are worked out from the
 * facts on each drawing, so they follow the network and the server, while the chosen `who` stays
 * as it was picked.
 */
import { sameServerId } from '@/accounts/addresses';
import { audioState } from '@/audio/store';
import { finishedDownload } from '@/downloads/lookups';
import { whoCanJoin } from '@/together/sessions';
import { syncPlaySupported } from '@/together/support';
import type { Row, Section, SheetButton } from './content';
import { type Facts, MAIN, type Step } from './facts';
import { type Findable, type SessionTarget, startSession, type Who } from './start';

type WhoStep = Extract<Step, { name: 'who' }>;

const IS_ON_SERVER = 'Uses Jellyfin SyncPlay, so other Jellyfin apps can join too.';

/** The step with what is chosen at first. */
export function askWho(facts: Facts, target: SessionTarget | null): WhoStep {
  const { type } = facts.env.network ?? {};
  // On Wi-Fi or a cable, and without a hotspot, the session can be found by anyone at first. Any
  // other network, or an unknown one, starts with 'code'.
  const isHome = !facts.st.hotspot && (type === 'wifi' || type === 'ethernet');
  const { initial: who } = choices(facts, target);
  return { name: 'who', target, who, findable: isHome ? 'anyone' : 'code', busy: false };
}

/** What a target without an item stands for. */
const musicNow = () => {
  // An index outside the queue, such as -1 for an empty one, gives no current song.
  const { entries, index } = audioState().queue;
  return { entries, current: entries[index]?.item };
};

function choices({ server, offline, env }: Facts, target: SessionTarget | null) {
  // Music without an item is judged by the song that plays now. When no server id is known, as for
  // an empty session, the signed-in server is taken to fit.
  const serverId = target && (target.item ? target.item.ServerId : musicNow().current?.ServerId);
  return whoCanJoin({
    nearbyOn: env.nearbyOn,
    signedIn: server !== null && syncPlaySupported,
    offline,
    serverName: server?.name,
    onServer: server !== null && (!serverId || sameServerId(serverId, server.id)),
    downloaded: isDownloaded(target),
    room: !target,
  });
}

function isDownloaded(target: SessionTarget | null): boolean {
  // An empty session has nothing that could be on the device.
  if (!target) return false;
  if (target.item) return finishedDownload(target.item.Id) !== null;
  const { entries } = musicNow();
  // `every` is true for an empty list, so the length has to be checked first. With two of three
  // songs downloaded the music still counts as streamed.
  return entries.length > 0 && entries.every(({ item }) => finishedDownload(item.Id) !== null);
}

/** Before a session starts: who can join it, and who can find it. */
export function whoSections(facts: Facts, step: WhoStep): Section[] {
  const { offline, env } = facts;
  const { target, who } = step;
  const { options } = choices(facts, target);
  const back: SheetButton = {
    look: 'back',
    title: 'Back',
    icon: 'chevron.left',
    onPress: () => facts.go(MAIN),
  };
  const top: Section = target
    ? { key: 'target', buttons: [back], rows: [targetRow(facts, target)] }
    : {
        key: 'target',
        buttons: [back],
        footer:
          'You open the session first. Then pick something to play anywhere in the app, and it plays for everyone.',
      };
  // Without an option there is nothing to choose and nothing to start, so the step ends with the
  // reason and has no start button.
  if (!options.length) {
    const footer = offline
      ? 'You are offline, and this is not downloaded. Download it first.'
      : 'Sign in to a server to start a session here.';
    return [top, { key: 'none', footer }];
  }
  // A press on a row replaces only `who`, so the choice of who can find the session outlasts a
  // switch to the server and back. The question about finding appears for nearby sessions only,
  // since `startSession` uses it only there.
  return [
    top,
    {
      key: 'who',
      title: 'Who can join?',
      footer: options.some(({ id }) => id === 'server') ? serverNote(who, env.nearbyOn) : null,
      rows: options.map(
        ({ id, title, detail }): Row => ({
          key: id,
          icon: id === 'server' ? 'person.2.fill' : 'antenna.radiowaves.left.and.right',
          title,
          detail,
          choice: { isChosen: who === id, choose: () => facts.go({ ...step, who: id }) },
        }),
      ),
    },
    ...(who === 'nearby' ? [findableSection(facts, step)] : []),
    { key: 'go', buttons: [startButton(facts, step)] },
  ];
}

function targetRow({ playing }: Facts, target: SessionTarget): Row {
  const { kind, item } = target;
  // An item without a name and a queue without a source name both get a general title, as `||`
  // skips empty strings too. The picture falls back to what plays when there is no item.
  return {
    key: 'target',
    icon: kind === 'audio' ? 'music.note' : 'film',
    art: item ?? playing,
    title: item ? item.Name || 'This item' : audioState().queue.source?.name || 'The music that plays now',
    detail: isDownloaded(target) ? 'Downloaded on this device' : 'Streams from your server',
  };
}

function serverNote(who: Who | null, nearbyOn: boolean): string {
  // Also the note while nothing is chosen, since `who` can be null.
  if (who !== 'server')
    return 'Anyone on the server uses Jellyfin SyncPlay, so other Jellyfin apps can join too. There everyone controls.';
  const other = nearbyOn ? ' For “Only I control”, pick People near you.' : '';
  return `${IS_ON_SERVER} Everyone in it can play, pause and seek.${other}`;
}

/**
 * The rows appear in this order, and only the footer of the chosen one is shown.
 */
const FINDABLE: readonly { id: Findable; title: string; footer: string }[] = [
  {
    id: 'anyone',
    title: 'Anyone nearby',
    footer: 'People nearby see it and ask to join. You accept each person.',
  },
  {
    id: 'code',
    title: 'Only with my code',
    footer: 'The session does not show nearby. People join with the QR code or the typed code.',
  },
];

const findableSection = ({ go }: Facts, step: WhoStep): Section => ({
  key: 'findable',
  title: 'Who can find it',
  footer: FINDABLE.find(({ id }) => id === step.findable)?.footer,
  rows: FINDABLE.map(({ id, title }) => ({
    key: id,
    icon: id === 'code' ? 'qrcode' : 'person.2.fill',
    title,
    choice: { isChosen: step.findable === id, choose: () => go({ ...step, findable: id }) },
  })),
});

/**
 * Everything the start needs is taken from the step and the sheet as they were drawn, not as they
 * are when the session has opened.
 */
function startButton({ st, go }: Facts, step: WhoStep): SheetButton {
  const { target, who, findable, busy } = step;
  return {
    look: 'primary',
    title: target ? 'Start' : 'Open the session',
    icon: target ? 'play.fill' : 'person.2.fill',
    disabled: !who,
    busy,
    onPress() {
      // The button is disabled then as well; the check also narrows `who` to what `startSession`
      // accepts.
      if (!who) return;
      go({ ...step, busy: true });
      // `finally` runs after a failure or a room that did not open too, so the button does not
      // stay busy and can be pressed again.
      void startSession(target, who, findable, st.sheet.where).finally(() => go({ ...step, busy: false }));
    },
  };
}
