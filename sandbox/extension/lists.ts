/*
 * Serves what the pages show: feeds, search results, and one video with its buttons and sections.
 * Lists of videos go through page, which cuts out a slice and turns its entries into the form that
 * entryOf gives; wishes and notices are sent whole. Saved marks and wishes live in the shared
 * memory, so a change made by one request shows in the next.
 */
import type { Context, Hono } from 'hono';
import { type Memory, missing } from './memory';
import { ARCHIVE, findVideo, VIDEOS } from './videos';

const PAGE = 100;

const page = <T>(c: Context, all: readonly T[], entry: (one: T) => object, message = 'Nothing here yet.') => {
  const from = Number(c.req.query('cursor') ?? 0);
  // The cursor is the index of the first entry to send, as text. For 250 entries the pages start
  // at 0, 100 and 200; the last has no next, and JSON leaves the undefined key out.
  const next = from + PAGE < all.length ? String(from + PAGE) : undefined;
  return c.json({ items: all.slice(from, from + PAGE).map(entry), next, message });
};

/** Feeds, the search, and the page of each video. */
export function addLists(site: Hono, memory: Memory): void {
  // Taken off the object, these two are called without it, so they must not rely on this.
  const { entryOf, progressOf } = memory;
  site.get('/feeds/:id', (c) => {
    switch (c.req.param('id')) {
      case 'begun':
        // Progress serves as the test here: 0 counts as false, so a video at its start is left
        // out.
        return page(c, VIDEOS.filter(progressOf), entryOf);
      case 'archive':
        return page(c, ARCHIVE, entryOf);
      case 'talks':
        return page(c, VIDEOS.slice(5), entryOf);
      case 'wishes':
        return c.json({
          items: memory.wishes.map(({ item, why }) => ({
            id: item,
            itemId: item,
            subtitle: why,
            badge: 'Asked for',
          })),
          message: 'Nobody has asked for anything. “Ask for a better copy” stands in the menu of every film.',
          action: { title: 'Open the desk', panel: 'desk' },
        });
      case 'notices':
        return c.json({
          items: [
            { id: 'boat', title: 'The boat is back', subtitle: 'Film night on Friday', panel: 'board' },
            {
              id: 'door',
              title: 'Mind the blue door',
              subtitle: 'Wet paint',
              link: 'https://video.example/door',
            },
          ],
        });
      default:
        // Ids without a case of their own, such as new and posters, get the full list and not an
        // error.
        return page(c, VIDEOS, entryOf);
    }
  });
  site.get('/search', (c) => {
    const text = (c.req.query('query') ?? '').toLowerCase();
    // Title and author are searched as one text. An empty query is part of every text, so it finds
    // everything.
    const found = [...VIDEOS, ...ARCHIVE].filter(({ title, by }) =>
      `${title} ${by}`.toLowerCase().includes(text),
    );
    return page(c, found, entryOf, `Nothing goes by “${c.req.query('query')}”.`);
  });

  site.get('/videos/:id', (c) => {
    const video = findVideo(c.req.param('id'));
    if (!video) return missing(c);
    const { id, by, minutes, text } = video;
    // A progress of 0 is left out of the answer by the spread below.
    const progress = progressOf(video);
    return c.json({
      title: video.title,
      eyebrow: 'Short film',
      image: `art/${id}.jpg`,
      backdrop: `art/${id}.jpg`,
      description: text,
      shareUrl: `https://video.example/${id}`,
      lines: [`By ${by}`, `${minutes} minutes`],
      ...(progress && { progress }),
      media: entryOf(video).media,
      actions: [
        {
          id: 'save',
          title: 'Save',
          icon: 'bookmark',
          state: { on: memory.saved.has(id), onTitle: 'Saved', onIcon: 'bookmark.fill' },
          request: { path: `videos/${id}/saved`, body: { on: '{{action.next}}' } },
        },
        {
          id: 'convert',
          title: 'Make it smaller',
          icon: 'arrow.down',
          request: { path: 'tasks', query: { title: `Smaller: ${video.title}` } },
        },
        {
          id: 'note',
          title: 'Write to the author',
          icon: 'quote.bubble',
          inputs: [{ key: 'text', title: `To ${by}`, type: 'text' }],
          request: { path: 'links', body: { text: '{{input.text}}' } },
        },
      ],
      sections: [
        { id: 'more', title: 'More by the sea', feed: 'feeds/new' },
        // A series has all its evenings below it.
        ...(video.badge
          ? [{ id: 'all', title: 'Every evening', layout: 'grid', feed: 'feeds/archive' }]
          : []),
      ],
    });
  });
  site.post('/videos/:id/saved', async (c) => {
    const id = c.req.param('id');
    // The body says which state is wanted and does not flip the present one, so sending it twice
    // does no harm.
    const { on } = await c.req.json<{ on: boolean }>();
    if (on) memory.saved.add(id);
    else memory.saved.delete(id);
    return c.json({ toast: on ? 'Saved' : 'No longer saved', state: { on }, refresh: 'entry' });
  });
}
