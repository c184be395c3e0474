/*
 * Answers the buttons of the manifests: choices for their questions, wishes, and tasks that only
 * pretend to work. A POST to tasks stores a start time and returns an address to poll; the poll
 * works out the state from the clock, so no timer runs.
 */
import type { Hono } from 'hono';
import { type Memory, TASK_MS, type Wish } from './memory';

const QUALITIES = ['720p', '1080p', '4K'];

/** What the buttons do, the choices of their questions, and the tasks that they start. */
export function addActions(site: Hono, memory: Memory): void {
  site.get('/qualities', (c) => c.json(c.req.query('for') === 'Series' ? QUALITIES.slice(0, 2) : QUALITIES));
  site.get('/shelves', (c) =>
    c.json({
      options: [{ value: 'films', label: 'Films' }, { value: 'series', label: 'Series' }, 'Elsewhere'],
    }),
  );
  site.post('/wishes', async (c) => {
    const wish = await c.req.json<Wish>();
    // A new wish for the same item replaces the old one and moves to the front, so an item stands
    // in the list once.
    memory.wishes = [wish, ...memory.wishes.filter(({ item }) => item !== wish.item)];
    return c.json({ toast: { text: `${wish.name} is on the list.` }, refresh: 'item' });
  });
  site.delete('/wishes/:item', (c) => {
    memory.wishes = memory.wishes.filter(({ item }) => item !== c.req.param('item'));
    return c.body(null, 204);
  });
  site.post('/links', (c) => c.json({ toast: 'Driftwood has it.' }));
  site.post('/pins', (c) => c.body(null, 204));
  site.post('/tasks', (c) => {
    const id = String(memory.tasks.size + 1);
    const title = c.req.query('title') ?? 'A task';
    memory.tasks.set(id, { title, since: memory.now() });
    return c.json({ task: { id, title, statusUrl: `tasks/${id}`, intervalSeconds: 1 } });
  });
  site.get('/tasks/:id', (c) => {
    const task = memory.tasks.get(c.req.param('id'));
    if (!task) return c.json({ error: 'There is no such task.' }, 404);
    // The cap makes a finished task exactly 1, which the test for done relies on. Half of TASK_MS
    // gives 0.5, hence running.
    const progress = Math.min(1, (memory.now() - task.since) / TASK_MS);
    if (progress < 0.1) return c.json({ state: 'queued' });
    if (progress === 1) return c.json({ state: 'done', toast: `${task.title}: found`, refresh: 'library' });
    return c.json({ state: 'running', progress, message: 'Looking around' });
  });
}
