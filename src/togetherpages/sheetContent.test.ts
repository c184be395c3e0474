/*
 * Turns states of the session sheet into one line of text each and compares it with an expected
 * string. The helpers build the input: `at` places the sheet, `seen` and `together` fill in what
 * the server said, and `facts` and `asking` complete it for `sheetContent`. `outline` then
 * flattens the result to titles, rows, check marks and enabled buttons. Icons, details and footers
 * do not reach that text, so a change in them goes unnoticed here.
 */
import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import type { SyncPlayGroup } from '@/together/serverGroups';
import { initialTogether, type SheetPlace, type TogetherState } from '@/together/store';
import type { Press } from './content';
import { type Facts, MAIN } from './facts';
import { samples } from './samples';
import { sheetContent } from './sheetContent';
import { askWho } from './who';

/**
 * `ServerId` equals the id of the default server in `facts`, so this film counts as being on the
 * signed-in server. The case with 'barn' breaks just that match and loses every way to start.
 */
const vanta: BaseItemDto = { Id: 'vanta', Name: 'Vanta', Type: 'Movie', ServerId: 'den' };
const kestrel: BaseItemDto = { ...vanta, Id: 'kestrel', Name: 'Kestrel Hour' };
const song: BaseItemDto = { Id: 'song', Name: 'Oranges', Type: 'Audio', ServerId: 'den' };
const group: SyncPlayGroup = { id: 'g', name: "Ana's group", state: 'Playing', participants: ['Ana', 'Ben'] };

/**
 * `rest` is spread last, so a `sheet` inside it would replace the one made from `where`.
 */
const at = (where: SheetPlace, rest: Partial<TogetherState> = {}): TogetherState => ({
  ...initialTogether,
  sheet: { open: true, where, item: null, seq: 1 },
  ...rest,
});
/**
 * Here `rest` lands inside `syncplay`, next to the groups, which is how a case sets an error of
 * the server.
 */
const seen = (groups: SyncPlayGroup[], rest = {}) => ({
  syncplay: { ...initialTogether.syncplay, groups, ...rest },
});
/**
 * A null item stays null, for a group that has picked nothing yet. `state` overrides the one in
 * `group`, so 'Idle' stands for a film that has stopped for all.
 */
const together = (item: BaseItemDto | null, state = 'Playing') => ({
  mode: 'syncplay' as const,
  item: item && { id: item.Id ?? '', name: item.Name ?? '', type: item.Type ?? '' },
  syncplay: { ...initialTogether.syncplay, group: { ...group, state } },
});

/**
 * Signed in, online, without nearby sessions and on the main step, unless `rest` says otherwise.
 */
const facts = (st: TogetherState, rest: Partial<Facts> = {}): Facts => ({
  st,
  item: null,
  playing: null,
  server: { id: 'den', name: 'Den' },
  offline: false,
  env: { nearbyOn: false, network: null },
  step: MAIN,
  // Buttons are only read for their titles and never pressed, so this and `unfold` can do nothing.
  go() {},
  unfolded: null,
  unfold() {},
  ...rest,
});
/**
 * The step is made by `askWho` from the same facts that are shown later, so the first choice fits
 * the network and the server of the case. Without an item the target is null, which asks about an
 * empty session.
 */
const asking = (rest: Partial<Facts>, target = rest.item ?? null) => {
  const now = facts(at('item'), rest);
  return { ...now, step: askWho(now, target && { kind: 'video', item: target }) };
};

/**
 * Rows may have no button, so undefined adds nothing. The leading space sets each title off from
 * the row's own text.
 */
const pressed = (presses: readonly (Press | undefined)[]) =>
  presses.map((press) => (press ? ` [${press.title}]` : '')).join('');

/** What can be read and, in brackets, pressed. */
function outline(of: Facts): string {
  const { title, sections } = sheetContent(of);
  // Rows come before buttons within a section, whatever order the section lists them in. Disabled
  // buttons are left out, so a button in the expected text is also one that can be pressed.
  const lines = sections.map(({ rows = [], buttons = [] }) =>
    [
      ...rows.map(
        (row) =>
          row.title + (row.choice?.isChosen ? ' ✓' : '') + pressed([row.button, ...(row.answers ?? [])]),
      ),
      ...buttons.filter(({ disabled }) => !disabled).map((button) => `[${button.title}]`),
    ].join(', '),
  );
  // A section with only a footer gives an empty string and drops out. That is why the film of
  // another server ends after '[Back]', though a section with an explanation follows.
  return [title, ...lines].filter(Boolean).join(' / ');
}

/**
 * Wi-Fi without a hotspot makes `askWho` choose 'anyone', hence the check mark at 'Anyone nearby'
 * in the case that uses this for asking.
 */
const NEARBY: Facts['env'] = {
  nearbyOn: true,
  network: { type: 'wifi', ssid: null, ipAddress: null, subnet: null },
};
const SESSION = 'Ana, Ben / Only I control';
/**
 * Two sections, with the slash between them. The case that can move nearby writes them out, since
 * its extra section stands in between.
 */
const STEPS = '[Previous], [Next] / [Leave session]';

// Each row holds a name, the facts and the outline. For the film that is to start, nearby is off,
// so the server is the one option and is chosen at first; no section about finding follows, and
// the button reads 'Start' because there is a target.
test.each<[string, Facts, string]>([
  [
    'nobody is there yet',
    facts(at('item'), { item: vanta }),
    'Watch together / No sessions yet / [Start a session with “Vanta”], [Start an empty session]',
  ],
  ['friends are there', facts(at('hub', seen([group]))), "Together / Ana's group [Join] / [Start a session]"],
  [
    'the server refused to tell',
    facts(at('hub', seen([], { error: 'No access' }))),
    'Together / No access / [Start a session]',
  ],
  [
    'the server is away: what it said before counts no more',
    facts(at('hub', seen([group])), { offline: true }),
    'Together / No sessions yet / [Start a session]',
  ],
  [
    'music plays',
    facts(at('music'), { item: song, playing: song }),
    'Listen together / No sessions yet / [Start a session with this music], [Start an empty session]',
  ],
  [
    'rooms nearby are found, and the last one is still open',
    facts(at('hub', { mode: 'nearby', ...samples.guest?.st }), { env: NEARBY }),
    'Together / Rejoin “Kestrel Hour” [Not now] [Rejoin] / Ana · Pixel 9 [Join], Noor · Fairphone [Join] / [Start a session]',
  ],
  [
    'people nearby can come, too',
    asking({ env: NEARBY }),
    'Watch together / [Back] / People near you ✓, Anyone on Den / Anyone nearby ✓, Only with my code / [Open the session]',
  ],
  ['nobody is signed in', facts(at('join'), { server: null }), 'Watch together / No sessions yet'],
  [
    'a film is to start',
    asking({ item: vanta }),
    'Watch together / Vanta, [Back] / Anyone on Den ✓ / [Start]',
  ],
  ['a film to come', asking({}), 'Watch together / [Back] / Anyone on Den ✓ / [Open the session]'],
  [
    'a film of another server',
    asking({ item: { ...vanta, ServerId: 'barn' } }),
    'Watch together / Vanta, [Back]',
  ],
  [
    'nothing was picked yet',
    facts(at('room', together(null, 'Idle'))),
    `Ana's group / Nothing yet, [Pick something] / ${SESSION} / [Leave session]`,
  ],
  [
    'the film plays here',
    facts(at('player', together(vanta)), { item: vanta, playing: vanta }),
    `Ana's group / Vanta / ${SESSION} / ${STEPS}`,
  ],
  [
    'the film has stopped for all',
    facts(at('player', together(vanta, 'Idle')), { item: vanta, playing: vanta }),
    `Ana's group / Vanta / ${SESSION} / [Play this for everyone], ${STEPS}`,
  ],
  [
    'the player was closed here',
    facts(at('room', together(vanta))),
    `Ana's group / Vanta [Watch] / ${SESSION} / ${STEPS}`,
  ],
  [
    'the film could go on nearby',
    facts(at('player', together(vanta)), { item: vanta, playing: vanta, env: NEARBY }),
    `Ana's group / Vanta / ${SESSION} / [Previous], [Next] / [Move to a nearby session with a code] / [Leave session]`,
  ],
  [
    'another film is looked at',
    facts(at('item', together(vanta)), { item: kestrel, playing: vanta }),
    `Ana's group / Vanta / ${SESSION} / [Play “Kestrel Hour” for everyone], ${STEPS}`,
  ],
])('%s', (_, now, expected) => {
  // The whole string has to match, so an added row, a changed order or a button that became
  // enabled fails the case.
  expect(outline(now)).toBe(expected);
});
