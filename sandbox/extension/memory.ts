import type { Context } from 'hono';
import type { Video } from './videos';

export type Wish = { item: string; name: string; why: string };

/** What Driftwood remembers of its visitors until it is reset. */
export class Memory {
  wishes: Wish[] = [];
  readonly saved = new Set<string>();
  readonly tasks = new Map<string, { title: string; since: number }>();
  /** When somebody first asked for a file that is still made. */
  readonly ordered = new Map<string, number>();
  /** How far each video was watched, from 0 to 1. */
  readonly seen = new Map<string, number>();

  constructor(readonly now: () => number) {}

  readonly progressOf = ({ id, progress = 0 }: Video): number => this.seen.get(id) ?? progress;

  /** As it stands in lists, and as what comes after another one. */
  readonly entryOf = (video: Video) => {
    const { id, title, by, minutes, badge } = video;
    const progress = this.progressOf(video);
    return {
      id,
      title,
      subtitle: `${by} · ${minutes} min`,
      image: `art/${id}.jpg`,
      ...(progress && { progress }),
      ...(badge && { badge }),
      detail: `videos/${id}`,
      shareUrl: `https://video.example/${id}`,
      media: { id, duration: minutes * 60, playback: `streams/${id}`, download: `downloads/${id}` },
    };
  };

  clear(): void {
    this.wishes = [];
    for (const known of [this.saved, this.tasks, this.ordered, this.seen]) known.clear();
  }
}

/** So long a task takes, or a large file. */
export const TASK_MS = 8_000;

export const missing = (c: Context) => c.json({ error: 'Driftwood does not know this title.' }, 404);
