import { expect } from '@playwright/test';
import { takeJourney } from '../../monkey/journey';
import { FORMS } from './forms';
import { test } from './test';

test.use(FORMS.phone.context);
test.setTimeout(400_000);

test('random steps with random trouble on the way lose nothing and break nothing', async ({
  page,
  servers,
  aerial,
  timber,
}) => {
  const journey = {
    page,
    form: 'phone',
    servers,
    provider: aerial,
    extensions: timber,
    seed: '3',
    length: 12,
  } as const;
  expect(await takeJourney(journey)).toEqual([]);
});
