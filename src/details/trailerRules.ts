import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

export type TrailerChoice = { key: string; label: string } & (
  | { kind: 'local'; item: BaseItemDto }
  | { kind: 'remote'; url: string }
);

const isAt = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`);

/** The host of a web address in lower case; null for anything else. */
const hostOf = (link: string): string | null =>
  /^https?:\/\/([^/?#:]+)/i.exec(link.trim())?.[1]?.toLowerCase() ?? null;

export function youtubeId(link: string): string | null {
  const host = hostOf(link);
  if (!host) return null;
  if (host === 'youtu.be') return /^[^/]+\/\/[^/]+\/([\w-]{6,})/.exec(link.trim())?.[1] ?? null;
  if (!isAt(host, 'youtube.com')) return null;
  return (/[?&]v=([\w-]{6,})/.exec(link) ?? /\/(?:embed|shorts|v)\/([\w-]{6,})/.exec(link))?.[1] ?? null;
}

export function siteName(link: string): string {
  const host = hostOf(link);
  if (!host) return 'Web';
  if (host === 'youtu.be' || isAt(host, 'youtube.com')) return 'YouTube';
  return isAt(host, 'vimeo.com') ? 'Vimeo' : host.replace(/^www\./, '');
}

/** One choice for each video, however its links are written. */
function remoteTrailers(item: BaseItemDto): Extract<TrailerChoice, { kind: 'remote' }>[] {
  const choices = new Map<string, Extract<TrailerChoice, { kind: 'remote' }>>();
  for (const { Url, Name } of item.RemoteTrailers ?? []) {
    const url = Url?.trim() ?? '';
    if (!hostOf(url)) continue;
    const id = youtubeId(url);
    const key = id ? `yt:${id}` : url;
    if (!choices.has(key)) choices.set(key, { kind: 'remote', key, label: Name?.trim() ?? '', url });
  }
  return [...choices.values()];
}

export const hasTrailers = (item: BaseItemDto): boolean =>
  (item.LocalTrailerCount ?? 0) > 0 || remoteTrailers(item).length > 0;

export function trailerChoices(item: BaseItemDto, local: readonly BaseItemDto[] = []): TrailerChoice[] {
  const own = local.flatMap<TrailerChoice>((trailer) =>
    trailer.Id
      ? [{ kind: 'local', key: `local:${trailer.Id}`, label: trailer.Name?.trim() ?? '', item: trailer }]
      : [],
  );
  const choices = [...own, ...remoteTrailers(item)];
  let unnamed = 0;
  return choices.map((choice) => {
    const name = choice.label || (choices.length === 1 ? 'Trailer' : `Trailer ${++unnamed}`);
    return { ...choice, label: choice.kind === 'remote' ? `${name} · ${siteName(choice.url)}` : name };
  });
}
