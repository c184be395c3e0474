import { isDeepStrictEqual } from 'node:util';
import type { UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { Monkey } from './monkey';

// A feature adds its steps here. A step takes what it finds on the screen; where there is nothing for it, it ends.

export type Step = {
  name: string;
  /** How often it comes, beside the others. */
  weight: number;
  take(monkey: Monkey): Promise<void>;
};

/** Pressed at random, these would end the run, lock somebody out or leave the app. */
const NEVER =
  /delete|remove|sign .*out|clear|reset|add server|share|report|scan|disable|save changes|set password|restart|shut down/i;
const ARROWS = ['ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight'];

export const steps: readonly Step[] = [
  {
    name: 'press anything',
    weight: 10,
    async take(monkey) {
      const controls = (await monkey.controls()).filter(({ label }) => !NEVER.test(label));
      if (!controls.length) return;
      const control = monkey.luck.pick(controls);
      monkey.tell(`     ${control.label}`);
      await monkey.pressAny(control);
    },
  },
  {
    name: 'wander',
    weight: 6,
    async take({ page, isTv, luck }) {
      if (!isTv) return page.mouse.wheel(0, luck.whole(-800, 1200));
      for (let i = luck.whole(1, 8); i > 0; i--) await page.keyboard.press(luck.pick(ARROWS));
    },
  },
  {
    name: 'go back',
    weight: 4,
    async take({ page, isTv, open }) {
      if (isTv) await page.keyboard.press('Escape');
      else await page.goBack({ timeout: 3000 }).catch(() => {});
      // It may lead out of the app.
      if (page.url() === 'about:blank') await open('/');
    },
  },
  { name: 'start the app again', weight: 1, take: (monkey) => monkey.open('/') },
  {
    name: 'turn the device',
    weight: 1,
    async take({ page, isTv }) {
      const size = page.viewportSize();
      if (size && !isTv) await page.setViewportSize({ width: size.height, height: size.width });
    },
  },
  {
    name: 'mark a film as played or not',
    weight: 3,
    async take(monkey) {
      const film = await monkey.openTitle();
      if (!film || !(await monkey.press('Played'))) return;
      const said = await monkey.hears(/^Marked as (un)?played$/);
      const played = said === 'Marked as played';
      if (said) monkey.expectOf(film, 'played', said, (data) => data.Played === played);
    },
  },
  {
    name: 'choose a favourite',
    weight: 3,
    async take(monkey) {
      const film = await monkey.openTitle();
      if (!film || !(await monkey.press('Favourite'))) return;
      const said = await monkey.hears(/^(Added to|Removed from) favourites$/);
      const chosen = said === 'Added to favourites';
      if (said) monkey.expectOf(film, 'favourite', said, (data) => data.IsFavorite === chosen);
    },
  },
  {
    name: 'watch a film',
    weight: 4,
    async take(monkey) {
      const { page, luck, isTv } = monkey;
      const film = await monkey.openTitle();
      if (!film || !(await monkey.press(/^(Play|Resume)$/))) return;
      const picture = page.locator('video').last();
      await picture.waitFor({ timeout: 10_000 });
      if (!isTv) for (let i = luck.whole(0, 40); i > 0; i--) await page.keyboard.press('Shift+ArrowRight');
      await page.waitForTimeout(luck.whole(1000, 6000));
      const place = await picture.evaluate((video: HTMLVideoElement) =>
        video.readyState > 2 && !video.seeking ? video.currentTime : null,
      );
      for (let i = 0; i < 4 && page.url().includes('/player'); i++) await page.keyboard.press('Escape');
      // Nearer to either end, and in short films, the server keeps no place.
      if (place === null || film.seconds < 300 || place < film.seconds * 0.06 || place > film.seconds * 0.88)
        return;
      monkey.expectOf(
        film,
        'place',
        `left at ${Math.round(place)} s`,
        ({ PlaybackPositionTicks }) => Math.abs(PlaybackPositionTicks / 1e7 - place) < 15,
      );
    },
  },
  {
    name: 'share the sofa, or leave it',
    weight: 2,
    async take(monkey) {
      if (await monkey.press(/Open the session\.$/)) {
        await monkey.press(monkey.luck.pick(['Leave session', 'Next', 'Done']));
        return;
      }
      if (!(await monkey.openTitle()) || !(await monkey.press('Watch together'))) return;
      if (await monkey.press(/^Start a session with/)) await monkey.press('Start');
    },
  },
  {
    name: 'put a film into a new playlist',
    weight: 2,
    async take(monkey) {
      const { page, luck } = monkey;
      const film = await monkey.openTitle();
      if (!film || !(await monkey.press('More')) || !(await monkey.press('Add to playlist…'))) return;
      if (!(await monkey.press('New playlist'))) return;
      const name = `Evening ${luck.whole(1, 1_000_000)}`;
      await page.getByLabel('Playlist name').fill(name, { timeout: 3000 });
      await page.keyboard.press('Enter');
      if (!(await monkey.hears(new RegExp(`^Added to ${name}`)))) return;
      monkey.expect(name, `${film.name} in playlist ${name}`, async () => {
        const id = await film.access.find('Playlist', name).catch(() => null);
        if (!id) return false;
        const { Items } = await film.access.ask<{ Items: { Id: string }[] }>(`/Playlists/${id}/Items`);
        return Items.some(({ Id }) => Id === film.id);
      });
    },
  },
  {
    name: 'play an album',
    weight: 3,
    async take(monkey) {
      const { page, luck } = monkey;
      const album = await monkey.openTitle('MusicAlbum');
      const since = Date.now();
      if (!album || !(await monkey.press(/^(Play|Resume)$/))) return;
      type Songs = { Items: { Id: string; Name: string }[] };
      const { Items } = await album.access.ask<Songs>(`/Items?parentId=${album.id}`);
      // Where the server didn't hear of its start, a song counts from the next report on.
      const isLong = luck.next() < 0.5;
      await page.waitForTimeout(isLong ? 14_000 : 2000);
      if (!isLong) return;
      const heard = await page.evaluate(() =>
        navigator.mediaSession.playbackState === 'playing' ? navigator.mediaSession.metadata?.title : null,
      );
      const song = Items.find(({ Name }) => Name === heard);
      if (!song) return;
      monkey.expectOf(
        { ...album, id: song.Id, name: song.Name },
        'heard',
        'heard',
        ({ Played, LastPlayedDate = '' }) => Played && Date.parse(LastPlayedDate) >= since,
      );
    },
  },
  {
    name: 'take an album along, or leave it here',
    weight: 2,
    async take(monkey) {
      const album = await monkey.openTitle('MusicAlbum');
      if (!album || !(await monkey.press(/^Download$|Remove the download$/))) return;
      const remove = monkey.page.getByRole('alertdialog').getByRole('button', { name: 'Remove' });
      const said = await Promise.race([
        monkey.hears(/^Downloading \d+ songs?$/),
        remove.click({ timeout: 4000 }).then(() => monkey.hears(/^Download removed$/)),
      ]);
      if (!said) return;
      const states = async () => {
        const records = JSON.parse((await monkey.saved())['downloads.records.v3'] ?? '{}').records ?? {};
        type Saved = { group: { id: string }; state: string };
        return Object.values<Saved>(records).flatMap((it) => (it.group.id === album.id ? it.state : []));
      };
      const count = Number(/\d+/.exec(said)?.[0] ?? 0);
      monkey.expect(`download ${album.id}`, `${album.name}: ${said}`, async () => {
        const all = await states();
        return all.length >= count && (count ? all.every((it) => it === 'completed') : !all.length);
      });
    },
  },
  {
    name: 'zap',
    weight: 3,
    async take(monkey) {
      const { page, luck } = monkey;
      await monkey.openLiveTv();
      await monkey.press(/^\d+ /);
      await page.locator('video').last().waitFor({ timeout: 10_000 });
      for (let i = luck.whole(0, 5); i > 0; i--) {
        await page.keyboard.press(luck.pick(['PageUp', 'PageDown']));
        await page.waitForTimeout(luck.whole(100, 3000));
      }
      for (let i = 0; i < 4 && page.url().includes('/player'); i++) await page.keyboard.press('Escape');
      const watched = async () =>
        Object.entries(await monkey.saved()).flatMap(([key, text]) =>
          key.startsWith('iptv.lists.') ? (JSON.parse(text).recents as { id: string }[]) : [],
        );
      const [last] = await watched();
      if (!last) return;
      monkey.expect('channel', `channel ${last.id} among those watched last`, async () =>
        (await watched()).some(({ id }) => id === last.id),
      );
    },
  },
  {
    name: 'hold the remote, or do what a phone says',
    weight: 3,
    async take(monkey) {
      const { page, luck, isTv } = monkey;
      if (!isTv) return monkey.open('/remote');
      const film = await monkey.openTitle();
      const sessions = await film?.access.ask<{ Id: string; SupportsRemoteControl: boolean }[]>('/Sessions');
      const tv = sessions?.find(({ SupportsRemoteControl }) => SupportsRemoteControl);
      if (!film || !tv) return;
      const orders = [
        'Pause',
        'Unpause',
        'NextTrack',
        'FastForward',
        'Seek?seekPositionTicks=9000000000',
        'Stop',
      ];
      for (let i = luck.whole(1, 8); i > 0; i--) {
        const order = luck.next() < 0.4 ? `?playCommand=PlayNow&itemIds=${film.id}` : `/${luck.pick(orders)}`;
        await film.access.ask(`/Sessions/${tv.Id}/Playing${order}`, { method: 'POST' });
        await page.waitForTimeout(luck.whole(50, 3000));
      }
    },
  },
  {
    name: 'send a film to an extension',
    weight: 2,
    async take(monkey) {
      const film = await monkey.openTitle();
      if (!film || !(await monkey.press('More')) || !(await monkey.press('Pin to the noticeboard'))) return;
      if (!(await monkey.hears(/^Pin to the noticeboard: sent to Noticeboard$/))) return;
      monkey.expect(`pin ${film.id}`, `${film.name} on the noticeboard`, async () =>
        (await monkey.pinned()).includes(film.name),
      );
    },
  },
  {
    name: "change a guest's rights",
    weight: 2,
    async take(monkey) {
      const access = (await monkey.openTitle())?.access;
      const guestNow = async () =>
        (await access?.ask<UserDto[]>('/Users'))?.find(({ Name }) => Name === 'guest');
      const before = await guestNow();
      const server = await access?.ask<{ Id: string }>('/System/Info/Public');
      if (!before || !server) return;
      await monkey.open(`/admin/${server.Id}/user/${before.Id}`);
      await monkey.page.getByRole('switch', { name: 'Remote access' }).first().click({ timeout: 4000 });
      if (!(await monkey.press('Save changes'))) return;
      const said = await monkey.hears(/^Saved remote access for guest$/);
      const changed = { EnableRemoteAccess: !before.Policy?.EnableRemoteAccess };
      if (said)
        monkey.expect('rights of guest', said, async () =>
          isDeepStrictEqual((await guestNow())?.Policy, { ...before.Policy, ...changed }),
        );
    },
  },
  {
    name: 'change the account',
    weight: 2,
    async take(monkey) {
      await monkey.openServer();
      await monkey.press(/^Switch to /);
    },
  },
  { name: "start in a stranger's home", weight: 1, take: (monkey) => monkey.visitStranger() },
];
