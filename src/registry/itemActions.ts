import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { DownloadStatus } from '@/downloads/status';
import { createRegistry, type Entry, type Registry } from './registry';

/** What the app does for an action. A callback that this device can't offer is missing. */
export type ItemActionApp = {
  play(item: BaseItemDto): void;
  playNext(item: BaseItemDto): void;
  addToQueue(item: BaseItemDto): void;
  instantMix(item: BaseItemDto): void;
  openItem(item: BaseItemDto): void;
  setFavorite(item: BaseItemDto, favorite: boolean): Promise<void>;
  setPlayed(item: BaseItemDto, played: boolean): Promise<void>;
  addToPlaylist(item: BaseItemDto): void;
  renamePlaylist?(item: BaseItemDto): void;
  playOn?(item: BaseItemDto): void;
  shareLink?(url: string, title: string): Promise<void>;
  sharePlaylist?(playlist: BaseItemDto): Promise<void>;
  deletePlaylist(playlist: BaseItemDto): Promise<void>;
  deleteItem(item: BaseItemDto): Promise<void>;
  downloadStatus?(item: BaseItemDto): DownloadStatus;
  download?(item: BaseItemDto): void;
  removeDownload?(item: BaseItemDto): Promise<void>;
  openDownloads?(): void;
};

/** Where an item lies on the server. */
export type ItemFacts = { libraryName?: string; path?: string };

export type ItemActionContext = {
  item: BaseItemDto;
  app: ItemActionApp;
  platform: 'android';
  /** Once they are known, and only while an action brings `loadFacts`. */
  facts?: ItemFacts;
  /** The id of the item whose page is open. */
  here?: string;
};

const ITEM_ACTION_GROUPS = ['play', 'library', 'goTo', 'more'] as const;

export type ItemAction = Entry & {
  title: string;
  /** Where the title depends on the item. */
  titleFor?(context: ItemActionContext): string;
  /** A name of the icon set. */
  icon: string;
  /** Extensions may name any group. */
  group?: string;
  /** Removes or deletes something. */
  destructive?: boolean;
  /** For an action that depends on where the item lies. */
  loadFacts?(itemId: string): Promise<ItemFacts>;
  /** Does it apply to the item? Always, when missing. */
  when?(context: ItemActionContext): boolean;
  run(context: ItemActionContext): void | Promise<void>;
};

export const itemActions = createRegistry<ItemAction>();

/** The actions that apply. One that fails to tell is left out; the others aren't touched by that. */
export function actionsFor(
  context: ItemActionContext,
  registry: Pick<Registry<ItemAction>, 'list'> = itemActions,
): ItemAction[] {
  return registry.list().filter((action) => {
    try {
      return action.when ? action.when(context) : true;
    } catch {
      return false;
    }
  });
}

export function actionTitle(action: ItemAction, context: ItemActionContext): string {
  try {
    return action.titleFor ? action.titleFor(context) : action.title;
  } catch {
    return action.title;
  }
}

const SECTIONS = [...ITEM_ACTION_GROUPS, 'destructive'] as const;
export type ItemActionSection = { key: (typeof SECTIONS)[number]; actions: ItemAction[] };

const sectionOf = ({ destructive, group }: ItemAction): ItemActionSection['key'] =>
  destructive ? 'destructive' : (ITEM_ACTION_GROUPS.find((known) => known === group) ?? 'more');

/** The actions as a sheet shows them. */
export function actionSections(actions: readonly ItemAction[]): ItemActionSection[] {
  return SECTIONS.map((key) => ({
    key,
    actions: actions.filter((action) => sectionOf(action) === key),
  })).filter((section) => section.actions.length > 0);
}
