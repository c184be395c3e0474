import type { UpdateOffer } from './machine';
import { cutText } from './versions';

const MESSAGE_MAX = 120;

const membersOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};

/** What somebody wrote about a change, as one plain line without addresses. */
export function shortMessage(text: unknown, max = MESSAGE_MAX): string | null {
  if (typeof text !== 'string') return null;
  const plain = text
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\b(?:https?:\/\/|www\.)\S*/gi, '')
    .replace(/[*_#>`]/g, '')
    .replace(/\s+/g, ' ')
    .replace(/ ([.,;:!?])/g, '$1')
    .trim()
    .replace(/^[-–•\s:,;]+/, '')
    .replace(/[\s:,;(–-]+$/, '');
  return plain ? cutText(plain, max) : null;
}

function otaMessage(manifest: unknown): string | null {
  const { metadata, extra } = membersOf(manifest);
  const { message, updateMessage } = membersOf(metadata);
  const { expoClient } = membersOf(extra);
  const own = membersOf(membersOf(expoClient).extra);
  return shortMessage(message) ?? shortMessage(updateMessage) ?? shortMessage(own.updateMessage);
}

/** Null for a manifest without an id: nothing could tell that update from others. */
export function offerFrom(manifest: unknown, version: string | null): UpdateOffer | null {
  const { id, createdAt } = membersOf(manifest);
  if (typeof id !== 'string' || !id) return null;
  const message = otaMessage(manifest);
  return {
    version: version ?? '',
    notes: message ? [message] : [],
    date: typeof createdAt === 'string' ? createdAt : null,
    id,
  };
}
