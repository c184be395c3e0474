/** The app's music players: they load at once, and play on from song to song when the test lets one end. */
export function musicModule() {
  const decks = [];
  const deck = (player) => {
    decks[player] ??= { uris: [], index: 0, time: 0, playing: false, finished: false };
    return decks[player];
  };
  const statusOf = (player) => {
    const { uris, index, time, playing, finished } = deck(player);
    return { index, time, duration: 200, playing, buffering: false, loaded: uris.length > 0, finished };
  };
  return {
    decks,
    /** Android tells of it a moment later. */
    tell(player) {
      setTimeout(() => this.emit('status', { ...statusOf(player), player }));
    },
    add(player, { uri }) {
      deck(player).uris.push(uri);
      this.tell(player);
    },
    removeAt: (player, index) => void deck(player).uris.splice(index, 1),
    clear: (player) => void Object.assign(deck(player), { uris: [], index: 0, time: 0, finished: false }),
    play(player) {
      deck(player).playing = true;
      this.tell(player);
    },
    pause(player) {
      deck(player).playing = false;
      this.tell(player);
    },
    async seekTo({ player, seconds }) {
      deck(player).time = seconds;
      this.tell(player);
    },
    status: statusOf,
    setVolume: (player, volume) => void Object.assign(deck(player), { volume }),
    setRate: (player, rate) => void Object.assign(deck(player), { rate }),
    /** Stands at this place of the song, and says so at once. */
    reach(player, seconds) {
      deck(player).time = seconds;
      this.emit('status', { ...statusOf(player), player });
    },
    showLockScreen({ title }) {
      this.shown = title;
    },
    /** The song has played to its end. */
    end(player) {
      const current = deck(player);
      const from = current.index;
      if (from + 1 < current.uris.length) {
        current.index++;
        this.emit('track', { player, from, to: current.index });
      } else Object.assign(current, { playing: false, finished: true });
      this.tell(player);
    },
  };
}
