/** Decoded sound takes 23 MB a minute: longer songs are only streamed. */
const MOST_DECODED_SECONDS = 600;
/** How much later a streamed song is heard than decoded sound that starts at the same moment. Measured in Chromium. */
const STREAM_LAG = 0.002;
const ENOUGH_TO_PLAY = 3;

/** Decoded sound that plays or is due to: from which place, and when by the context's clock. */
type Sound = { node: AudioBufferSourceNode; from: number; at: number };

/**
 * One song. It is streamed through an <audio>, or decoded where its start must follow another's end to the sample.
 */
export class MusicVoice {
  uri: string | null = null;
  error: string | null = null;
  private readonly element = new Audio();
  private decoded: AudioBuffer | null = null;
  private sound: Sound | null = null;
  /** Place of a decoded song while it doesn't play; null while it is streamed. */
  private rest: number | null = null;
  private reading: AbortController | null = null;
  private rate = 1;

  constructor(
    private readonly context: AudioContext,
    private readonly output: AudioNode,
    private readonly on: { ended(): void; changed(): void },
  ) {
    const { element } = this;
    // Without it the browser gives silence for sound from another origin. Jellyfin allows all of them.
    element.crossOrigin = 'anonymous';
    element.preload = 'auto';
    context.createMediaElementSource(element).connect(output);
    element.onended = () => this.on.ended();
    element.onerror = () => {
      if (!element.src) return;
      this.error = element.error?.message || 'The song could not be loaded.';
      this.on.changed();
    };
    for (const name of ['loadedmetadata', 'canplay', 'playing', 'pause', 'waiting', 'seeked'])
      element.addEventListener(name, () => this.on.changed());
  }

  /** `at`: nothing before it is fetched. */
  stream(uri: string, at = 0): void {
    this.clear();
    this.uri = uri;
    this.attach(at);
  }
  private attach(at: number): void {
    if (!this.uri) return;
    // Decoded sound that comes now would stand in for a stream that plays.
    this.reading?.abort();
    this.error = null;
    this.element.src = this.uri;
    this.element.playbackRate = this.rate;
    if (at > 0) this.element.currentTime = at;
  }

  /** Reads the whole song, so that it can start to the sample. Until then, and where that fails, it can be streamed. */
  async decode(uri: string): Promise<void> {
    this.clear();
    this.uri = uri;
    const reading = new AbortController();
    this.reading = reading;
    const { signal } = reading;
    try {
      const answer = await fetch(uri, { signal });
      const decoded = answer.ok && (await this.context.decodeAudioData(await answer.arrayBuffer()));
      if (!decoded || signal.aborted || decoded.duration > MOST_DECODED_SECONDS) return;
      this.decoded = decoded;
      this.rest = 0;
    } catch {
      // It is streamed then.
    }
  }

  clear(): void {
    this.reading?.abort();
    this.silence();
    this.uri = this.error = this.decoded = this.rest = null;
    if (!this.element.src) return;
    this.element.removeAttribute('src');
    this.element.load();
  }

  /** Plays, or would if it didn't have to load. */
  get active(): boolean {
    return this.sound !== null || !this.element.paused;
  }
  get loaded(): boolean {
    return this.rest !== null || this.element.readyState > 0;
  }
  get buffering(): boolean {
    return this.rest === null && !this.element.paused && this.element.readyState < ENOUGH_TO_PLAY;
  }
  /** All of it is here: the next one may use the connection. */
  get complete(): boolean {
    const { buffered, duration } = this.element;
    return this.rest !== null || (buffered.length > 0 && buffered.end(buffered.length - 1) >= duration - 1);
  }
  get duration(): number {
    const { duration } = this.decoded ?? this.element;
    return Number.isFinite(duration) ? duration : 0;
  }
  get time(): number {
    const { sound, rest, element, context } = this;
    return sound ? sound.from + Math.max(0, context.currentTime - sound.at) : (rest ?? element.currentTime);
  }
  /** When the song is over, by the context's clock. */
  get endsAt(): number {
    const { sound, decoded, element, context } = this;
    if (sound && decoded) return sound.at + decoded.duration - sound.from;
    return context.currentTime + (element.duration - element.currentTime) / element.playbackRate + STREAM_LAG;
  }
  /** Set to begin at a moment. */
  get isDue(): boolean {
    return this.sound !== null;
  }
  playAt(moment: number): void {
    if (this.decoded && this.rate === 1) this.begin(0, moment);
  }

  play(): void {
    if (this.sound) return;
    if (this.rest !== null && this.rate === 1) {
      this.begin(this.rest, this.context.currentTime);
      return;
    }
    if (!this.element.src || this.error) this.attach(this.time);
    this.rest = null;
    void this.element.play().catch(() => {});
  }
  pause(): void {
    if (this.sound) this.rest = this.time;
    this.silence();
    this.on.changed();
  }
  async seekTo(seconds: number): Promise<void> {
    if (this.rest === null) {
      const { element } = this;
      const there = new Promise((resolve) => element.addEventListener('seeked', resolve, { once: true }));
      element.currentTime = seconds;
      await there;
    } else if (this.sound) this.begin(seconds, this.context.currentTime);
    else this.rest = seconds;
  }
  setRate(rate: number): void {
    this.rate = this.element.playbackRate = rate;
    if (this.rest === null || rate === 1) return;
    // Decoded sound would change its pitch.
    const { active, time } = this;
    this.silence();
    this.rest = null;
    this.attach(time);
    if (active) this.play();
  }

  private begin(from: number, at: number): void {
    this.silence();
    const node = this.context.createBufferSource();
    node.buffer = this.decoded;
    node.connect(this.output);
    node.onended = () => {
      if (this.sound?.node !== node) return;
      this.sound = null;
      this.rest = this.duration;
      this.on.ended();
    };
    node.start(at, from);
    this.sound = { node, from, at };
    this.rest = from;
    this.on.changed();
  }
  private silence(): void {
    this.element.pause();
    const { sound } = this;
    this.sound = null;
    sound?.node.stop();
    sound?.node.disconnect();
  }
}
