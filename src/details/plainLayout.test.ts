import { expect, test } from 'vitest';
import { plainLayout } from './plainLayout';

const phone = { tv: false, contentWidth: 390, height: 844, gutter: 16 };
const tablet = { tv: false, contentWidth: 1000, height: 800, gutter: 32 };
const [poster, backdrop] = ['https://a/p.jpg', 'https://a/b.jpg'];

test('a poster stands over the wide picture', () => {
  expect(plainLayout(phone, { poster, backdrop })).toMatchObject({
    hero: backdrop,
    heroHeight: 234,
    artWidth: 164,
    marginTop: -90,
  });
  expect(plainLayout(tablet, { poster, backdrop })).toMatchObject({
    wide: true,
    heroHeight: 440,
    columnWidth: 300,
    artWidth: 260,
    marginTop: -220,
  });
});

test('no picture shows twice', () => {
  const shape = 'thumb';
  expect(plainLayout(phone, { shape, poster, backdrop })).toMatchObject({ hero: null, picture: poster });
  expect(plainLayout(phone, { shape, backdrop })).toMatchObject({ hero: null, picture: backdrop });
  expect(plainLayout(tablet, { shape, poster, backdrop })).toMatchObject({ hero: backdrop });
  expect(plainLayout(tablet, { shape, poster, backdrop: poster })).toMatchObject({ hero: null });
});
