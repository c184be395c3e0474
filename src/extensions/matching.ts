import type { ItemFilter } from './format/calls';

type MatchedItem = {
  type?: string | null;
  mediaType?: string | null;
  libraryName?: string | null;
  path?: string | null;
};

const fold = (text: string) => text.trim().toLowerCase();

/** Does an action apply to an item? Every condition that is set must hold. */
export function matchesWhen(when: ItemFilter | undefined, item: MatchedItem): boolean {
  const holds = (list: readonly string[] | undefined, test: (entry: string) => boolean) =>
    !list?.length || list.some(test);
  const { libraryName, path } = item;
  return (
    holds(when?.types, (type) => type === (item.type ?? '')) &&
    holds(when?.mediaTypes, (type) => type === (item.mediaType ?? '')) &&
    holds(when?.libraries, (name) => !!libraryName && fold(name) === fold(libraryName)) &&
    holds(when?.pathPrefixes, (prefix) => !!path?.startsWith(prefix))
  );
}

/** Punctuation behind a link belongs to the sentence. So does a closing bracket, unless the link opened it. */
function withoutEnd(link: string): string {
  let unopened = link.split(')').length - link.split('(').length;
  let end = link.length;
  for (; end > 0; end--) {
    const last = link[end - 1] ?? '';
    if (last === ')' ? unopened-- <= 0 : !',.;!?'.includes(last)) break;
  }
  return link.slice(0, end);
}

/** The first web address in a text. */
export function findLink(text: string): string | null {
  const [run] = /https?:\/\/[^\s<>"']*/i.exec(text) ?? [];
  try {
    return run ? new URL(withoutEnd(run)).href : null;
  } catch {
    return null;
  }
}

/** A host stands for itself and for every host below it. */
export function matchesHosts(link: string, hosts: readonly string[] | undefined): boolean {
  let url: URL;
  try {
    url = new URL(link);
  } catch {
    return false;
  }
  if (!/^https?:$/.test(url.protocol)) return false;
  const host = url.hostname.toLowerCase();
  return (
    !hosts?.length ||
    hosts.some((entry) => {
      const wanted = fold(entry).replace(/^\*\./, '');
      return host === wanted || host.endsWith(`.${wanted}`);
    })
  );
}
