/**
 * Android holds an app's timers and drawing back while it isn't in front, unless the app keeps them running. An error that
 * nobody caught ends the app.
 */
export class Life {
  crashes = [];
  isInFront = true;
  keepsRunning = false;
  /** Else Android freezes it in each break of a session. */
  staysForOthers = false;
  /** Nothing is drawn there but the player's picture. */
  isSmall = false;
  held = new Map();
  /** Whatever of the script Android calls. */
  run(code) {
    if (this.crashes.length) return;
    try {
      code();
    } catch (failure) {
      this.crash(failure);
    }
  }
  crash(failure) {
    this.crashes.push(failure.stack ?? String(failure));
  }
  change(how) {
    Object.assign(this, how);
    for (const [key, run] of this.held) {
      if (!this.goesOn(key)) continue;
      this.held.delete(key);
      this.run(run);
    }
  }
  /** Of the runs with the same key only the last one counts. */
  whenRunning(key, run) {
    if (this.goesOn(key)) this.run(run);
    else this.held.set(key, run);
  }
  goesOn(key) {
    return this.isInFront || (this.keepsRunning && !(this.isSmall && key === 'draw'));
  }
  timer = (start, stop) => [
    (run, ms, ...rest) => {
      const id = start(() => this.whenRunning(id, () => run(...rest)), ms);
      return id;
    },
    (id) => {
      stop(id);
      this.held.delete(id);
    },
  ];
  get timers() {
    const [setTimer, clearTimer] = this.timer(setTimeout, clearTimeout);
    const [setRepeat, clearRepeat] = this.timer(setInterval, clearInterval);
    return {
      setTimeout: setTimer,
      clearTimeout: clearTimer,
      setInterval: setRepeat,
      clearInterval: clearRepeat,
      requestAnimationFrame: (draw) => setTimer(() => draw(performance.now()), 16),
      cancelAnimationFrame: clearTimer,
    };
  }
}
