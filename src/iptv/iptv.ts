import { refresh } from './channels';
import { formValues } from './form';
import { setActiveProvider } from './providerSet';
import { moveProvider, removeProvider, saveProvider, setStartWith } from './providers';
import { requestNowNext } from './shortGuides';
import { iptvState, providerById } from './store';
import { loadShareTargets, setShareChoice } from './sync/sharing';
import { clearSearches, markWatched, rememberSearchFor, toggleFavouriteChannel } from './userLists';

/** What a screen may do with Live TV. `iptvErrorText` has the words for what fails. */
export const iptv = {
  /** Resolves with the provider's id once its channels have come. */
  save: saveProvider,
  remove: removeProvider,
  /** Never fails: see `listError`. */
  refresh,
  listError: (id: string): string | null => iptvState().data[id]?.error ?? null,
  formValues,
  setActive: setActiveProvider,
  toggleFavourite: toggleFavouriteChannel,
  markWatched,
  move: moveProvider,
  setStartWith,
  requestNowNext,
  provider: providerById,
  rememberSearch: rememberSearchFor,
  clearSearches,
  shareTargets: loadShareTargets,
  share: setShareChoice,
};
