import { expect, test } from 'vitest';
import { siteName, trailerChoices, youtubeId } from './trailerRules';

test.each([
  ['https://youtu.be/abc_-123?t=4', 'abc_-123', 'YouTube'],
  ['HTTPS://WWW.YouTube.com/watch?list=x&v=abc_-123&t=4', 'abc_-123', 'YouTube'],
  ['https://m.youtube.com/embed/abc_-123', 'abc_-123', 'YouTube'],
  ['https://www.youtube.com/watch?v=abc', null, 'YouTube'],
  ['https://notyoutube.com/watch?v=abc_-123', null, 'notyoutube.com'],
  ['https://player.vimeo.com/video/1', null, 'Vimeo'],
  ['http://www.example.org:8080/a.mp4', null, 'example.org'],
  ['youtube.com/watch?v=abc_-123', null, 'Web'],
])('%s is video %s at %s', (link, id, site) => {
  expect(youtubeId(link)).toBe(id);
  expect(siteName(link)).toBe(site);
});

test('every video is offered once, under its name or a number', () => {
  const labels = (links: [url: string, name?: string][], local: string[] = []) =>
    trailerChoices(
      { RemoteTrailers: links.map(([Url, Name]) => ({ Url, Name })) },
      local.map((Name, at) => ({ Id: `${at}`, Name })),
    ).map(({ label }) => label);
  expect(labels([['https://youtu.be/abcdef']])).toEqual(['Trailer · YouTube']);
  expect(labels([], [''])).toEqual(['Trailer']);
  expect(labels([['https://youtu.be/abcdef'], ['https://vimeo.com/1']], ['Teaser'])).toEqual([
    'Teaser',
    'Trailer 1 · YouTube',
    'Trailer 2 · Vimeo',
  ]);
  expect(
    labels([
      ['https://youtu.be/abcdef', ' First '],
      ['https://youtube.com/watch?v=abcdef'],
      ['ftp://a/b'],
      [''],
    ]),
  ).toEqual(['First · YouTube']);
});
