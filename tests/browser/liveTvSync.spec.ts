import { type Browser, type Page, expect as quickExpect } from '@playwright/test';
import { FORMS, type Form, startAddress } from './forms';
import { signIn } from './signIn';
import { placeNear, test } from './test';

const expect = quickExpect.configure({ timeout: 60_000 });
test.describe.configure({ timeout: 240_000 });
test.use(FORMS.phone.context);

/** A device with the app, signed in as one of the family. */
class Device {
  constructor(
    readonly page: Page,
    readonly form: Form,
  ) {}

  static async startedBy(browser: Browser, servers: Record<string, string>, form: Form, user: string) {
    const page = await (await browser.newContext({ ...FORMS[form].context })).newPage();
    await placeNear(page, servers);
    await signIn(page, form, user);
    return new Device(page, form);
  }

  button = (name: string | RegExp) => this.page.getByRole('button', { name }).filter({ visible: true });
  channel = (name: string) => this.button(new RegExp(`^\\d+ ${name}(\\.|$)`));
  open = (path = '') => this.page.goto(startAddress(this.form, `/(tabs)/(home)/live-tv${path}`));

  async add(server: string) {
    await this.open('/provider?kind=xtream');
    await this.page.getByLabel('Server address').fill(server);
    await this.page.getByLabel('User name').fill('aerial');
    await this.page.getByLabel('Password').fill('aerial');
    await this.button('Add provider').click();
    await expect(this.channel('Kestrel')).toBeVisible();
  }
  /** What was done here has reached the server. */
  sent = (act: () => Promise<unknown>) =>
    Promise.all([
      this.page.waitForResponse(
        (response) => response.request().method() === 'POST' && /quorvane-iptv\?/.test(response.url()),
      ),
      act(),
    ]);
}

test('what one device adds, hearts and removes is on the other', async ({
  page,
  browser,
  servers,
  aerial,
}) => {
  await signIn(page, 'phone', 'family');
  const phone = new Device(page, 'phone');
  await phone.sent(() => phone.add(aerial));
  const tv = await Device.startedBy(browser, servers, 'tv', 'family');
  // The provider is down at first.
  await tv.page.route(/player_api/, (route) => route.fulfill({ status: 502 }));
  await tv.open();
  await expect(tv.button('Try again')).toBeFocused();
  await tv.page.unroute(/player_api/);
  await tv.page.keyboard.press('Enter');
  await expect(tv.channel('Kestrel')).toBeVisible();
  await expect(tv.button('All channels, 104 channels')).toBeFocused();

  // Both at the same time.
  await Promise.all([
    phone.sent(() => phone.button('Add Kestrel to Favourites').click()),
    tv.sent(async () => {
      await tv.channel('Northlight One').focus();
      await tv.page.keyboard.press('m');
    }),
  ]);
  for (const { page, form } of [phone, tv, phone]) await page.goto(startAddress(form, '/live-tv'));
  await expect(phone.button(/^\d+ Kestrel\..* Favourite$/)).toBeVisible();
  await expect(phone.button(/^\d+ Northlight One\..* Favourite$/)).toBeVisible();

  await phone.open('/providers');
  await phone.button(/^Xtream: /).click();
  await phone.button('Remove provider').click();
  await phone.sent(() => phone.button('Remove').last().click());
  await tv.open();
  await expect(tv.page.getByText('Add an IPTV provider').filter({ visible: true })).toBeVisible();
  await tv.page.context().close();
});

test('an administrator shares a provider with everyone, and takes it from one', async ({
  page,
  browser,
  servers,
  aerial,
}) => {
  await signIn(page, 'phone');
  const phone = new Device(page, 'phone');
  await phone.add(aerial);
  await phone.open('/providers');
  await phone.button(/^Xtream: /).click();
  await phone.button('Share with…').click();
  const choice = (name: string) => page.getByRole('checkbox', { name });
  await choice('Everyone').click();
  for (const name of ['Everyone', 'family', 'guest']) await expect(choice(name)).toBeChecked();

  const tv = await Device.startedBy(browser, servers, 'tv', 'family');
  await tv.open('/providers');
  await tv.button(/^Xtream: Shared by admin/).click();
  await expect(tv.page.getByText('Only admin can change or remove this provider')).toBeVisible();

  // Without everyone, the others stay chosen. What can't be stored isn't shown as if it were.
  await fetch(`${servers.Den}/sandbox/faults`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ method: 'POST', path: 'iptv-shared', status: 403, times: 1 }),
  });
  await choice('family').click();
  const toast = page.getByText('The sharing was not saved.');
  await expect(toast).toBeVisible();
  await expect(choice('Everyone')).toBeChecked();
  // A row takes no second press at once.
  await expect(toast).toBeHidden();
  await choice('family').click();
  await expect(choice('guest')).toBeChecked();
  for (const name of ['Everyone', 'family']) await expect(choice(name)).not.toBeChecked();
  await tv.open('/providers');
  await expect(tv.button(/^Xtream: /)).toHaveCount(0);
  await tv.page.context().close();
});
