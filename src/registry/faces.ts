import type { Href } from 'expo-router';
import { type ComponentType, type EffectCallback, type ReactElement, useSyncExternalStore } from 'react';
import type { TabGroup } from '@/navigation/tabs';
import type { IconName } from '@/ui/icon';
import { createRegistry, type Entry, type Registry } from './registry';

// What a feature shows in places that aren't its own. Its `faces` add the entries as the app starts.

/** The entries of a registry, also those that come later. */
export const useEntries = <E extends Entry>(registry: Registry<E>): readonly E[] =>
  useSyncExternalStore(registry.subscribe, registry.list, registry.list);

/** A component that decides by itself whether it shows anything. */
type Drawn<Props = object> = Entry & { component: ComponentType<Props> };

/** Above the rows of Home, on phones and tablets. */
export const homeCards = createRegistry<Drawn>();
/** In Home's header, before the picture of the account, on phones and tablets. */
export const homeButtons = createRegistry<Drawn>();
/** Floats above the tab bar of phones and tablets, and above the mini player. */
export const tabBars = createRegistry<Drawn>();
/** Sheets and cards that come up over every page. */
export const hosts = createRegistry<Drawn & { signedIn: boolean }>();
/**
 * Over a full-screen player: below the title of a film while the controls show, in the head of the music player. With
 * `right` it stands in the middle.
 */
export const playerPills = createRegistry<Drawn<{ top: number; left: number; right?: number }>>();
/** In the mini player, before its buttons. */
export const miniPlayerChips = createRegistry<Drawn>();
/** Groups of the Settings page. */
export const settingsSections = createRegistry<Drawn>();

/** Groups on the page of a saved server. */
export const serverSections = createRegistry<Drawn<{ serverId: string }>>();
/** Other ways in, below the address of a server at the sign-in. */
export const signInWays = createRegistry<Drawn>();
/** Rows of the Settings page's group about this device and its app. */
export const deviceRows = createRegistry<Drawn>();

export type SearchWish = {
  text: string;
  /** A value of the page's filter, such as "all" or "movies". */
  filter: string;
  genre: string | null;
  /** The server can't be reached. */
  offline: boolean;
};
/** Below what the server found, on the Search page. */
export const searchResults = createRegistry<Drawn<SearchWish>>();

/** Begins with the app and anew after each change of account, or with each account that signs in. */
export const services = createRegistry<Entry & { signedIn: boolean; start: EffectCallback }>();

/** An entry whose hook tells what shows now: nothing, one thing or several. `useShown` gathers them. */
export type Told<T> = Entry & { useShown(): T | readonly T[] | null };

export type ProfileRow = {
  icon: IconName;
  label: string;
  detail?: string | null;
  destructive?: boolean;
  /** Runs once the menu has closed. */
  onPress(): void;
};
export const profileRows = createRegistry<Told<ProfileRow>>();

export type PhoneTab = {
  group: TabGroup;
  href: Href;
  label: string;
  icon: IconName;
  selectedIcon?: IconName;
  badge?: string | null;
  /** Its pages stay where they are. */
  hidden?: boolean;
};
export const phoneTabs = createRegistry<Told<PhoneTab>>();

export type MenuDestination = {
  /** The tab itself, or the one in which the page opens. */
  group: TabGroup;
  href: Href;
  /** For a page inside the tab: the entry is the current one while this is the path. */
  path?: string;
  label: string;
  icon: IconName;
  /** Stands apart, at the bottom. */
  bottom?: boolean;
};
/** The TV's menu. */
export const tvMenu = createRegistry<Told<MenuDestination>>();

export type TilePlace = { width: number; preferredFocus: boolean };
export type LibraryTile = { id: string; name: string; draw(place: TilePlace): ReactElement };
/** Behind the server's libraries. */
export const libraryTiles = createRegistry<Told<LibraryTile>>();
