import type { PlayCommand } from '@jellyfin/sdk/lib/generated-client/models';
import { sees } from './access';
import type { Item, User } from './model';
import { mixOf } from './music';
import { ordered, shuffled } from './order';
import { refuse } from './request';
import type { ServerState } from './state';

const BY_NAME = [{ name: 'sortname', descending: false }];

/**
 * What a player gets when it is sent these titles: of all that holds others, what can be played, by sort name, so a playlist
 * loses its order; and with a single episode all that follow it.
 */
export const playedBy = (
  state: ServerState,
  player: User | undefined,
  ids: readonly string[],
  command: PlayCommand,
): string[] => {
  const sent = ids.flatMap((id) => state.library.get(id) ?? []);
  const mixed = command === 'PlayInstantMix';
  const items = sent.flatMap((item) => (mixed ? mixOf(state, player, item) : unfold(state, player, item)));
  if (items.length && player?.policy.EnableMediaPlayback === false) refuse(400);
  const [only] = items;
  if (items.length === 1 && only?.type === 'Episode' && player?.configuration.EnableNextEpisodeAutoPlay) {
    const all = state.library.playable(state.library.get(only.seriesId) ?? only);
    return all.slice(all.indexOf(only)).map((episode) => episode.id);
  }
  return (command === 'PlayShuffle' ? shuffled(items) : items).map((item) => item.id);
};

/** What the player's user may not see stays out of playlists and of what goes by a name, but not of folders. */
const unfold = (state: ServerState, player: User | undefined, item: Item): Item[] => {
  const named = ['MusicArtist', 'Genre', 'MusicGenre'].includes(item.type);
  if (!item.folder && !named) return [item];
  const inside = state.library.playable(item);
  if (!player) return inside;
  const open = named || item.entries ? inside.filter((one) => sees(player, one)) : inside;
  return ordered(open, BY_NAME, state, player);
};
