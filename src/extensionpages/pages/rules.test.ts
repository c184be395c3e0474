import { expect, test } from 'vitest';
import { parseManifest } from '@/extensions/manifest';
import { driftwood } from '../../../sandbox/extension/manifests';
import { parseEntryRoute, resolvePageRoute, type SectionMode, sectionBody, sectionMode } from './rules';

const reading = parseManifest(driftwood('http://site.example/driftwood'));
if (!reading.ok) throw new Error(reading.error);
const { manifest } = reading;

test('a page shows whole, or one of its sections alone', () => {
  const sections = (page: string, section?: string) => {
    const route = resolvePageRoute(manifest, page, section);
    return route && [route.sections.map(({ id }) => id), route.tabs?.length];
  };
  expect(sections('watch')).toEqual([['new', 'begun', 'posters', 'archive'], 2]);
  expect(sections('watch', 'talks')).toEqual([['talks'], undefined]);
  expect(sections('wishes')).toEqual([['wishes'], undefined]);
  expect(sections('watch', 'gone')).toBeNull();
  expect(sections('gone')).toBeNull();
});

test('only the last grid or list of a page has no end', () => {
  const modes = (...layouts: ('row' | 'grid' | 'list')[]) => {
    const all = layouts.map((layout, at) => ({
      id: `${at}`,
      title: '',
      feed: 'x',
      shape: 'thumb' as const,
      layout,
    }));
    return all.map((_, at) => sectionMode(all, at));
  };
  expect(modes('grid', 'list', 'row')).toEqual(['preview', 'preview', 'row']);
  expect(modes('row', 'list', 'grid')).toEqual(['row', 'preview', 'infinite']);
});

test.each([
  ['ready', 3, 'row', 'home', 'entries'],
  ['error', 3, 'row', 'home', 'entries'],
  ['error', 0, 'row', 'home', 'failed'],
  ['loading', 0, 'row', 'home', 'hidden'],
  ['loading', 0, 'row', 'entry', 'placeholder'],
  ['ready', 0, 'row', 'page', 'empty'],
  ['ready', 0, 'preview', 'entry', 'hidden'],
  ['ready', 0, 'infinite', 'entry', 'empty'],
] as const)('%s with %i entries: a %s of %s is %s', (status, count, mode: SectionMode, where, body) => {
  expect(sectionBody({ status, count }, mode, where)).toBe(body);
});

test('a detail page opens only from its own extension', () => {
  const base = 'http://site.example/driftwood';
  const route = (detail: string, entry = 'kelp') =>
    parseEntryRoute({ ext: 'driftwood', entry, detail }, base);
  expect(route('videos/kelp')?.detail).toBe(`${base}/videos/kelp`);
  expect(route('http://elsewhere.example/kelp')).toBeNull();
  expect(route('videos/kelp', '')).toBeNull();
});
