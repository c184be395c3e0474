const FRIEND = 'friend';

/** The app's way to devices near it: one friend, whose part the test plays. */
export function nearbyModule() {
  const told = [];
  return {
    /** What the app has said to the friend. */
    told,
    now: () => performance.now(),
    listen: () => 4000,
    send: (_, line) => void told.push(JSON.parse(line)),
    sendPong: (_, id) => void told.push({ t: 'pong', id }),
    bluetooth: () => 'off',
    canMakeWifi: false,
    canJoinWifi: false,
    comeNear() {
      this.emit('onSocketOpen', { socketId: FRIEND, inbound: true });
    },
    speak(message) {
      const text = JSON.stringify({ v: 1, ...message });
      this.emit('onFrame', { socketId: FRIEND, text, receivedAt: performance.now() });
    },
  };
}
