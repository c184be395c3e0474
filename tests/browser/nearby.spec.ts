import type { TogetherHandle } from '../../src/gallery/togetherBench';
import { startAddress } from './forms';
import { expect, type Guest, inStep, test, trouble } from './nearGuests';
import { ServerAccess } from './serverAccess';

declare const together: TogetherHandle;

test.setTimeout(240_000);

const SESSION = /Open the session\.$/;

test('a film from their own server: found, asked, let in, in step, and left', async ({ come, servers }) => {
  const both = (await Promise.all([come('admin'), come('family')])) as [Guest, Guest];
  const [ana, ben] = both;
  const server = await ServerAccess.signIn(servers.Den);
  const film = await server.findFilm('Night Ferry to Oslund');
  // Home goes on looking after the sheet has.
  await ben.press('Together');
  await ben.press('Done');
  await ana.page.goto(startAddress('phone', `/item/${film}`));
  await ana.host();

  await ben.press(/^Join admin.* is watching Night Ferry/);
  await ben.sees(/Waiting for admin.* to let you in/);
  await ana.letIn('family');
  await inStep(both);

  // Whoever pauses pauses for all; another film comes for all.
  await ben.pressInPlayer('Pause');
  await inStep(both, false);
  await ben.page.keyboard.press('Space');
  await inStep(both);
  const { time } = await ben.look();
  await ben.page.keyboard.press('ArrowRight');
  await expect.poll(async () => (await ana.look()).time).toBeGreaterThan(time + 5);
  await inStep(both);
  await ben.page.keyboard.press('Escape');
  await ben.sees(/You are still in the session/);
  await inStep([ana]);
  await ben.press(/^Together · Night Ferry/);
  await ben.press(/^Watch Night Ferry/);
  await inStep(both);

  await ben.page.keyboard.press('Escape');
  await ben.page.getByText('A Lantern for Ivo').first().tap();
  await ben.press(/^Play for everyone/);
  await ana.sees(/family picked A Lantern for Ivo/);
  await inStep(both);

  await ana.pressInPlayer(SESSION);
  await ana.press('End session');
  await ben.sees(/ended the session/);
  await expect
    .poll(async () => [(await ana.look()).isPlaying, (await ben.look()).isPlaying])
    .toEqual([true, false]);
});

test('the phone of a guest without an account streams the file that the host has downloaded', async ({
  come,
  servers,
  meadow,
}) => {
  const [ana, ben] = (await Promise.all([come('admin'), come(null)])) as [Guest, Guest];
  const both = [ana, ben];
  const film = await (await ServerAccess.signIn(servers.Den)).find('Movie', 'Umbra');
  await ana.page.goto(startAddress('phone', `/dev/downloads?ids=${film}`));
  await ana.press('Download Umbra');
  await expect(ana.page.getByTestId('facts')).toContainText('completed', { timeout: 60_000 });
  await ana.page.goto(startAddress('phone', `/item/${film}`));
  await ana.host();
  await ben.press('Join a nearby session');
  await ben.press(/^Join admin/);
  await ana.letIn('Phone');
  await inStep(both);
  expect((await ben.look()).from).toMatch(/\/files\//);

  // Nobody but the host has the film. It comes again when he does.
  const device = await ana.address();
  await trouble(meadow, { device, networks: ['street'], cut: true });
  await ben.sees('The stream from the host broke off.');
  await trouble(meadow, { device, networks: ['home'] });
  await inStep(both);
});

test('by code: refused, asked again, let in, and only the host controls', async ({ come, servers }) => {
  const [ana, ben] = (await Promise.all([come('admin'), come('family')])) as [Guest, Guest];
  const server = await ServerAccess.signIn(servers.Den);
  await ana.page.goto(startAddress('phone', `/item/${await server.findFilm('Night Ferry to Oslund')}`));
  await ana.host('Only with my code');
  await ana.pressInPlayer(SESSION);
  const code = (await ana.page.getByLabel(/^Code: /).textContent()) ?? '';

  const join = async (typed: string) => {
    await ben.page.getByPlaceholder('Code').fill(typed);
    await ben.press('Join');
  };
  await ben.press(/^Together/);
  await join('0000-0000-0000-0000-1');
  await ben.sees('This code is not correct.');
  await join(code.toLowerCase());
  await ana.sees('Streams it from the server · Has your code');
  await ana.press('Decline: family');
  await ben.sees('The host did not let you join.');
  await join(code);
  await ana.press('Accept: family');
  await inStep([ana, ben]);

  await ana.page.getByRole('switch', { name: 'Only I control' }).tap();
  await expect(async () => {
    await ben.page.keyboard.press('Space');
    await ben.sees('Only the host controls playback.');
  }).toPass();
  await inStep([ana, ben]);
});

test('by link, without an account: nothing to play there, then removed and blocked', async ({
  come,
  servers,
}) => {
  const [ana, ben] = (await Promise.all([come('admin'), come(null)])) as [Guest, Guest];
  await ana.page.goto(startAddress('phone', '/dev/together'));
  await ana.page.waitForFunction('globalThis.together');
  const link = await ana.page.evaluate(async () => {
    await together.nearby.openRoom({ adopt: false });
    return together.state().joinCode?.link ?? '';
  });
  const follow = () => ben.page.goto(startAddress('phone', link.replace('quorvane:/', '')));
  await follow();
  await ana.letIn('Phone');
  await ben.sees('Waiting for admin to pick something');

  const film = await (await ServerAccess.signIn(servers.Den)).findFilm('Night Ferry to Oslund');
  await ana.page.evaluate((id) => together.play(id), film);
  await ben.sees(/streams this from a server you are not signed in to/);
  await inStep([ana]);

  await ana.pressInPlayer(SESSION);
  await ana.press('Remove Phone');
  await ana.press('Remove and block this device: Phone');
  await ben.sees('The host removed you and blocked this device for this session.');
  await follow();
  await ben.sees('The host does not allow this device in this session.');
});

test('music: from the host’s files and from the server, song after song', async ({ come, servers }) => {
  const [ana, ben, lea] = (await Promise.all([come('admin'), come(null), come('family')])) as [
    Guest,
    Guest,
    Guest,
  ];
  const all = [ana, ben, lea];
  const server = await ServerAccess.signIn(servers.Den);
  const album = await server.find('MusicAlbum', 'Blue Kitchen');
  await ana.page.goto(startAddress('phone', `/dev/downloads?ids=${album}`));
  await ana.press('Download Blue Kitchen');
  const facts = ana.page.getByTestId('facts');
  await expect(facts).toContainText('completed');
  await expect(facts).not.toContainText(/queued|downloading/, { timeout: 60_000 });

  for (const { page } of all) {
    await page.goto(startAddress('phone', '/dev/together'));
    await page.waitForFunction('globalThis.together');
  }
  await ana.page.evaluate(async (id) => {
    await together.play(id);
    await together.nearby.setFindable('anyone');
  }, album);
  const hears = (guest: Guest) =>
    guest.page.evaluate(() => {
      const { now, playing } = together.player();
      return playing ? now?.item.Name : null;
    });
  await expect.poll(() => hears(ana)).toBeTruthy();
  await ana.page.evaluate(() => together.nearby.openRoom({ adopt: true }));
  for (const [name, guest] of Object.entries({ Phone: ben, 'family · Phone': lea })) {
    await guest.page.evaluate(() => together.nearby.browse());
    await expect.poll(() => guest.page.evaluate(() => together.state().hosts.length)).toBe(1);
    await guest.page.evaluate(() => together.nearby.join(together.state().hosts[0]?.peerId ?? ''));
    await expect.poll(() => ana.page.evaluate(() => together.state().requests[0]?.name)).toBe(name);
    await ana.page.evaluate(() =>
      together.nearby.respond(together.state().requests[0]?.inviteId ?? '', true),
    );
  }
  const inTime = async () => {
    await expect(async () => {
      const heard = await Promise.all(all.map(hears));
      expect(heard).toEqual(heard.map(() => heard[0] ?? 'nothing'));
    }).toPass({ timeout: 30_000 });
    for (const { page } of [ben, lea])
      await expect
        .poll(() => page.evaluate(() => Math.abs(together.state().sync?.drift ?? 9999)))
        .toBeLessThan(150);
  };
  await inTime();
  const source = ({ page }: Guest) => page.evaluate(() => together.state().source);
  expect([await source(ben), await source(lea)]).toEqual(['stream', 'server']);
  await expect(ben.page.locator('img[src*="/files/"]').first()).toBeVisible();

  // To the next song by its end, and by a guest.
  const goesOn = (guest: Guest, from: string | null | undefined) =>
    expect.poll(async () => [from, null].includes(await hears(guest))).toBe(false);
  const first = await hears(ana);
  await ana.page.evaluate(() => together.seek(together.player().duration - 4));
  await goesOn(ana, first);
  await inTime();
  const second = await hears(ana);
  await lea.page.evaluate(() => together.next());
  await goesOn(ben, second);
  await inTime();

  const other = await server.find('MusicAlbum', 'Departures');
  // The words show for a moment only.
  await Promise.all([
    ben.sees(/streams this from a server/),
    lea.page.evaluate((id) => together.play(id), other),
  ]);
  await expect.poll(() => ana.page.evaluate(() => together.player().now?.item.Album)).toBe('Departures');

  // A film, and music again.
  const film = await server.findFilm('Night Ferry to Oslund');
  await lea.page.evaluate((id) => together.play(id), film);
  await inStep([ana, lea]);
  await lea.page.evaluate((id) => together.play(id), album);
  await inTime();
});

test('the host goes: who has the film takes over, the others follow, and the old host comes back as a guest', async ({
  come,
  servers,
  meadow,
}) => {
  const [ana, ben, lea] = (await Promise.all([come('admin'), come('family'), come(null)])) as [
    Guest,
    Guest,
    Guest,
  ];
  const film = await (await ServerAccess.signIn(servers.Den)).find('Movie', 'Umbra');
  const save = async ({ page }: Guest) => {
    await page.goto(startAddress('phone', `/dev/downloads?ids=${film}`));
    await page.getByRole('button', { name: 'Download Umbra' }).tap();
    await expect(page.getByTestId('facts')).toContainText('completed', { timeout: 60_000 });
  };
  await Promise.all([ana, ben].map(save));
  await ana.page.goto(startAddress('phone', `/item/${film}`));
  await ben.page.goto(startAddress('phone'));
  await ana.host();
  await ben.press(/^Join admin/);
  await ana.letIn('family');
  await lea.press('Join a nearby session');
  await lea.press(/^Join admin/);
  await ana.letIn('Phone');
  await inStep([ana, ben, lea]);

  // The host walks out of the Wi-Fi.
  const host = await ana.address();
  await trouble(meadow, { device: host, networks: ['street'], cut: true });
  await ben.sees(/Lost the link to admin/);
  await ben.sees('You are the host now.');
  await lea.sees('Back in the session.');
  await inStep([ben, lea]);
  expect((await lea.look()).from).toContain(await ben.address());

  await trouble(meadow, { device: host, networks: ['home'] });
  await ana.sees(/family.* is the host now. You join as a member./);
  await inStep([ana, ben, lea]);
});

test('apps that were ended in the middle find back, the guest’s and the host’s', async ({
  come,
  servers,
}) => {
  const [ana, ben] = (await Promise.all([come('admin'), come('family')])) as [Guest, Guest];
  const film = await (await ServerAccess.signIn(servers.Den)).findFilm('Night Ferry to Oslund');
  await ana.page.goto(startAddress('phone', `/item/${film}`));
  await ana.host();
  await ben.press(/^Join admin/);
  await ana.letIn('family');
  await inStep([ana, ben]);

  await ben.page.goto(startAddress('phone'));
  await ben.press(/^Together/);
  await ben.press(/^Rejoin/);
  await inStep([ana, ben]);

  await ana.page.goto(startAddress('phone'));
  await ana.press(/^Together/);
  await ana.press(/^Resume/);
  await ben.sees('Back in the session.');
  await inStep([ana, ben]);
});

test('without a common Wi-Fi: found by Bluetooth, let in, and a hotspot for the film', async ({
  come,
  servers,
  meadow,
}) => {
  const [ana, ben] = (await Promise.all([come('admin'), come('family')])) as [Guest, Guest];
  for (const [guest, networks] of [
    [ana, ['cabin', 'air']],
    [ben, ['hut', 'air']],
  ] as const)
    await trouble(meadow, { device: await guest.address(), networks });
  const film = await (await ServerAccess.signIn(servers.Den)).findFilm('Night Ferry to Oslund');
  await ana.page.goto(startAddress('phone', `/item/${film}`));
  await trouble(meadow, { device: await ana.address(), networks: ['cabin', 'air'] });
  await ana.host();
  await ben.press(/^Together/);
  await ben.sees(/Needs a quick Wi-Fi link/);
  await ben.press(/^Join admin/);
  await ben.sees(/Making a Wi-Fi link with admin/);
  await ana.press('View');
  await ana.sees('Streams it from the server · Over Bluetooth');
  await ana.press('Accept: family');
  await inStep([ana, ben]);
  await ana.sees(/Devices that join the Wi-Fi “Meadow_/);
  await expect(ana.page.getByText('Connecting…')).toHaveCount(0);
});
