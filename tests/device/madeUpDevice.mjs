import { randomFillSync, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import vm from 'node:vm';
import { WebSocket } from 'ws';
import { anything } from './anything.mjs';
import { NOT_IN_HERMES } from './hermes.mjs';
import { Life } from './life.mjs';
import { musicModule } from './madeUpMusic.mjs';
import { nearbyModule } from './madeUpNearby.mjs';
import { drawingThread, viewKeeper } from './madeUpScreen.mjs';

// An Android device that isn't there: it runs the app's release script, answers what the script asks of its native
// side, and keeps the views that it makes. It draws nothing, and every view has a rough size at most.

/** Of a usual TV with 4K and HDR. */
const chip = { hardware: true, tenBit: true, maxWidth: 3840, maxHeight: 2160 };
const DECODERS = {
  sdk: 31,
  hdr: ['hdr10', 'hlg'],
  h264: { ...chip, tenBit: false, maxLevel: 52 },
  hevc: { ...chip, maxLevel: 156 },
  vp9: chip,
  ac3: { software: true },
  eac3: { software: true },
};

/** The script defines its modules with this function, and runs each when it is first asked for. */
const COUNT_MODULES = `{
  let define;
  globalThis.modulesRun = 0;
  Object.defineProperty(globalThis, '__d', {
    get: () => define && ((run, ...rest) =>
      define((...given) => { globalThis.modulesRun += 1; return run(...given); }, ...rest)),
    set: (own) => { define = own; },
  });
}`;

const FORMS = {
  phone: {
    uiMode: 'normal',
    screen: { width: 412, height: 915, scale: 2.625, fontScale: 1, densityDpi: 420 },
  },
  tv: {
    uiMode: 'tv',
    screen: { width: 960, height: 540, scale: 2, fontScale: 1, densityDpi: 320 },
    decoders: DECODERS,
  },
};

/** The life of the app that a function of its script belongs to. Those of earlier tests still run. */
const lifeOf = (run) => run.constructor.constructor('return life')();

class EventEmitter {
  listeners = new Map();
  addListener(event, listener) {
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(listener));
    return { remove: () => listeners.delete(listener) };
  }
  removeListener(event, listener) {
    this.listeners.get(event)?.delete(listener);
  }
  removeAllListeners(event) {
    this.listeners.delete(event);
  }
  emit(event, ...values) {
    for (const listener of this.listeners.get(event) ?? []) lifeOf(listener).run(() => listener(...values));
  }
}
class SharedObject extends EventEmitter {
  release() {}
}

/** An answer that the app reads while it arrives. */
class NativeResponse extends SharedObject {
  _rawHeaders = [];
  status = 0;
  async startStreaming() {
    const send = async () => {
      for await (const piece of this.arriving) this.emit('didReceiveResponseData', piece);
      this.emit('didComplete');
    };
    send().catch((failure) => this.emit('didFailWithError', String(failure)));
    return null;
  }
  cancelStreaming() {}
  text = () => new Response(this.arriving).text();
}
class NativeRequest extends SharedObject {
  abort = new AbortController();
  constructor(response) {
    super();
    this.response = response;
  }
  async start(url, { method, headers: sent, redirect }, sentBody) {
    // As Android's own client, which throws for any other letter.
    if (sent.flat().some((text) => !/^[\t\x20-\x7e]*$/.test(text))) throw new Error('Unexpected char');
    const asked = { method, headers: sent, redirect, body: sentBody, signal: this.abort.signal };
    const { status, headers, body } = await fetch(url, asked);
    Object.assign(this.response, { status, arriving: body, _rawHeaders: [...headers] });
  }
  cancel() {
    this.abort.abort();
  }
}

/** Plays at once whatever it is given. As Android's does, it goes on by itself with the next source. */
class VideoPlayer extends SharedObject {
  static all = [];
  static life = null;
  wantsPlay = false;
  isLoaded = false;
  currentTime = 0;
  duration = 600;
  playbackRate = 1;
  availableAudioTracks = [];
  availableSubtitleTracks = [];
  constructor() {
    super();
    this.__expo_shared_object_id__ = VideoPlayer.all.push(this);
  }
  get playing() {
    return this.wantsPlay && this.isLoaded;
  }
  /** It needs a service, which nobody may start from behind other apps. */
  set showNowPlayingNotification(on) {
    const { life } = VideoPlayer;
    if (on && !life.isInFront && !life.isSmall) life.crash('Not allowed to start service');
  }
  change(how) {
    const was = this.playing;
    Object.assign(this, how);
    if (this.playing !== was) this.emit('playingChange', { isPlaying: this.playing });
  }
  replace(source, isTold = true) {
    this.change({ source, isLoaded: false });
    if (!source) return;
    setTimeout(() => {
      if (this.source !== source) return;
      if (isTold) this.emit('sourceLoad', { duration: 600 });
      this.change({ isLoaded: true });
      this.emit('statusChange', { status: 'readyToPlay' });
    });
  }
  play() {
    this.change({ wantsPlay: true });
  }
  pause() {
    this.change({ wantsPlay: false });
  }
  release() {
    this.change({ source: null, isLoaded: false });
  }
  /** The source has played to its end. */
  end() {
    this.change({ isLoaded: false });
    this.emit('statusChange', { status: 'idle' });
    this.emit('playToEnd');
  }
}

function socketModule(emit) {
  const sockets = new Map();
  return {
    connect(url, _protocols, _options, id) {
      const socket = new WebSocket(url);
      sockets.set(id, socket);
      socket.on('open', () => emit('websocketOpen', { id, protocol: '' }));
      socket.on('message', (data) => emit('websocketMessage', { id, type: 'text', data: String(data) }));
      socket.on('close', (code, reason) => emit('websocketClosed', { id, code, reason: String(reason) }));
      socket.on('error', ({ message }) => emit('websocketFailed', { id, message }));
    },
    send: (text, id) => sockets.get(id).send(text),
    close: (_code, _reason, id) => sockets.get(id).close(),
  };
}

/** The modules that React Native and its libraries ask for by name; the rest answers nothing. */
function nativeModules({ uiMode, screen }, emit, life, questions, link) {
  const constants = {
    PlatformConstants: { uiMode, Version: 34, Release: '14', Model: 'Model', reactNativeVersion: {} },
    DeviceInfo: { Dimensions: { window: screen, screen }, isEdgeToEdge: true },
    I18nManager: { isRTL: false, localeIdentifier: 'en_US' },
    AppState: { initialAppState: 'active' },
    DialogManagerAndroid: {
      buttonClicked: 'buttonClicked',
      buttonPositive: -1,
      buttonNegative: -2,
      buttonNeutral: -3,
    },
    BlobModule: { BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: 'blobs' },
  };
  const bounds = [0, 0, screen.width, 60];
  const own = {
    AppState: { getCurrentAppState: (tell) => tell({ app_state: 'active' }) },
    Appearance: { getColorScheme: () => 'dark' },
    DialogManagerAndroid: { showAlert: (texts, _, tell) => void questions.push({ texts, tell }) },
    // Only a task of the script lets it run on, and a name that it doesn't know is none.
    HeadlessJsTaskSupport: { notifyTaskFinished: () => life.change({ keepsRunning: false }) },
    NativeMicrotasksCxx: { queueMicrotask },
    NativeIdleCallbacksCxx: {
      requestIdleCallback: (run) =>
        setTimeout(() => life.run(() => run({ didTimeout: false, timeRemaining: () => 50 }))),
    },
    NativeDOMCxx: {
      linkRootNode: () => ({}),
      getBoundingClientRect: () => bounds,
      measure: (_, tell) => tell(...bounds, 0, 0),
      measureInWindow: (_, tell) => tell(...bounds),
      measureLayout: (_, _to, _failed, tell) => tell(...bounds),
    },
    Networking: {
      async sendRequest(method, url, id, headers, { string: body }) {
        try {
          const answer = await fetch(url, { method, body, headers: Object.fromEntries(headers) });
          const text = await answer.text();
          emit('didReceiveNetworkResponse', [id, answer.status, Object.fromEntries(answer.headers), url]);
          if (text) emit('didReceiveNetworkData', [id, text]);
          emit('didCompleteNetworkResponse', [id, null, false]);
        } catch (failure) {
          emit('didCompleteNetworkResponse', [id, String(failure), false]);
        }
      },
    },
    IntentAndroid: { getInitialURL: async () => link },
    WebSocketModule: socketModule(emit),
    RNCNetInfo: { getCurrentState: async () => ({ type: 'wifi', isInternetReachable: true, details: {} }) },
  };
  const isThere = (name) => !/^(Expo|Quorvane)|FeatureFlags|(Performance|Observer)Cxx$/.test(name);
  return (name) =>
    isThere(name) ? anything({ getConstants: () => constants[name] ?? {}, ...own[name] }) : null;
}

/** What outlives an app. */
const newMemory = () => ({ stores: {}, secrets: new Map() });

function storageIn({ stores }, id) {
  stores[id] ??= new Map();
  const values = stores[id];
  return anything({
    getString: (key) => values.get(key),
    getAllKeys: () => [...values.keys()],
    set: (key, value) => void values.set(key, value),
    remove: (key) => values.delete(key),
  });
}

function expoModules({ decoders }, secrets, life, keepRunning) {
  const own = {
    ExpoCrypto: { getRandomValues: randomFillSync },
    ExpoCryptoAES: { EncryptionKey: SharedObject, SealedData: SharedObject },
    ExpoDevice: { modelName: 'Model', totalMemory: 2 ** 33 },
    ExpoFetchModule: { NativeRequest, NativeResponse },
    ExpoFontUtils: { renderToImageAsync: async () => ({ uri: 'file:///icon.png', width: 24, height: 24 }) },
    ExpoLinking: { getLinkingURL: () => null },
    ExpoSecureStore: {
      getValueWithKeySync: (key) => secrets.get(key) ?? null,
      setValueWithKeySync: (value, key) => void secrets.set(key, value),
    },
    ExpoUpdates: { isEnabled: false, commitTime: null, latestContext: {}, manifestString: null },
    // Some TVs say so and open no small window.
    ExpoVideo: { VideoPlayer, isPictureInPictureSupported: () => true },
    QuorvaneAndroid: {
      decoders: () => decoders,
      heapLimit: () => 2 ** 29,
      isInTouchMode: () => true,
      setAutoPictureInPicture() {},
      keepRunning,
      stayForOthers: (on) => Object.assign(life, { staysForOthers: on }),
    },
    QuorvaneMusic: musicModule(),
    QuorvaneVideo: {
      open: (player, { title, ...source }) => player.replace({ ...source, metadata: { title } }, false),
      decodeSound: (player) => player.change({ decodesSound: !player.source }),
    },
    QuorvaneTogether: nearbyModule(),
    ExponentConstants: { executionEnvironment: 'bare', manifest: '{"scheme":"quorvane"}' },
  };
  const made = new Map();
  const isThere = (name) =>
    name in own ||
    (typeof name === 'string' && !/^Quorvane|^ExpoGo$|Observe$|Metrics$|DomWebView$/.test(name));
  const make = (name) =>
    anything(Object.assign(new EventEmitter(), own[name]), (method) =>
      method.endsWith('Async') ? async () => null : /^[A-Z]/.test(method) ? SharedObject : () => undefined,
    );
  return new Proxy(Object.create(null), {
    get(_, name) {
      if (isThere(name) && !made.has(name)) made.set(name, make(name));
      return made.get(name);
    },
  });
}

/**
 * Starts the app. `script`: the file that a release build for Android holds. `link`: what the app is started with;
 * `memory`: that of an app before, which this one goes on with.
 */
export function startApp(form, script, { link = null, memory = newMemory() } = {}) {
  const device = FORMS[form];
  const questions = [];
  const callable = {};
  const life = new Life();
  Object.assign(VideoPlayer, { all: [], life });
  const emit = (event, value) => life.run(() => callable.RCTDeviceEventEmitter().emit(event, value));
  const keeper = viewKeeper(device.screen, life);
  const quiet = anything();
  const expo = expoModules(device, memory.secrets, life, (keepsRunning) => {
    life.change({ keepsRunning });
    if (keepsRunning) callable.AppRegistry().startHeadlessTask(1, 'QuorvaneKeepRunning', {});
  });
  const context = vm.createContext({
    ...life.timers,
    life,
    queueMicrotask: (code) => queueMicrotask(() => life.run(code)),
    TextEncoder,
    atob,
    btoa,
    performance: { now: () => performance.now() },
    console: quiet,
    process: { env: {} },
    RN$Bridgeless: true,
    RN$registerCallableModule: (name, module) => {
      callable[name] = module;
    },
    RN$handleException: (failure, isFatal) => {
      if (isFatal) life.crash(failure);
      return true;
    },
    nativeModuleProxy: {},
    __turboModuleProxy: nativeModules(device, emit, life, questions, link),
    __workletsModuleProxy: drawingThread(life),
    __reanimatedModuleProxy: anything({
      getStaticFeatureFlag: (name) => animationFlags[name],
      getSettledUpdates: () => [],
    }),
    NitroModulesProxy: anything({
      version: nitroVersion(),
      createHybridObject: () => anything({ createMMKV: ({ id }) => storageIn(memory, id) }),
    }),
    nativeFabricUIManager: keeper.manager,
    expo: {
      EventEmitter,
      SharedObject,
      NativeModule: EventEmitter,
      SharedRef: SharedObject,
      modules: expo,
      uuidv4: randomUUID,
      getViewConfig: () => ({ validAttributes: { player: true, source: true }, directEventTypes: {} }),
      installOnUIRuntime() {},
    },
  });
  const text = () =>
    keeper
      .all()
      .flatMap(({ props }) => props.text ?? [])
      .join('\n');
  let modulesBeforeText;
  keeper.onDraw = () => {
    if (modulesBeforeText === undefined && text()) modulesBeforeText = context.modulesRun;
  };
  vm.runInContext(`globalThis.global = globalThis; ${NOT_IN_HERMES} ${COUNT_MODULES}`, context);
  vm.runInContext(readFileSync(script, 'utf8'), context, { filename: 'app.js' });
  let window = 0;
  const openWindow = () => {
    window += 1;
    callable.AppRegistry().runApplication('main', { rootTag: window, initialProps: {}, fabric: true });
  };
  openWindow();

  const handlersOf = ({ handle }) => handle.stateNode.canonical.currentProps;
  /** The newest control with this label that hears the event: what lies behind it is still there. */
  const control = (label, event) => {
    if (life.crashes.length) throw new Error(`The app has ended: ${life.crashes[0]}`);
    const found = keeper.all().findLast((view) => {
      const { accessibilityLabel: own = '', accessibilityState: state } = view.props;
      if (state?.disabled || !(label instanceof RegExp ? label.test(own) : own === label)) return false;
      return handlersOf(view)[event];
    });
    if (!found) throw new Error(`There is no ${label}.`);
    return handlersOf(found);
  };
  return {
    crashes: life.crashes,
    staysForOthers: () => life.staysForOthers,
    /** A web page within the app posts this, from that address. */
    post(message, url) {
      const page = keeper.all().find(({ name }) => name === 'RNCWebView');
      const { messagingModuleName } = page.props;
      const nativeEvent = { url, data: JSON.stringify(message) };
      life.run(() => callable.RNCWebViewMessagingModule().onMessage({ messagingModuleName, nativeEvent }));
    },
    /** What the app has run in web pages. */
    scripts: keeper.scripts,
    memory,
    /** How many of its modules the app had run when its first text was drawn. */
    modulesBeforeText: () => modulesBeforeText,
    /** What the players were given, and whether they play it. */
    players: () => VideoPlayer.all.filter(({ source }) => source),
    music: () => expo.QuorvaneMusic,
    nearby: () => expo.QuorvaneTogether,
    text,
    fill(label, text) {
      const { onChange } = control(label, 'onChange');
      life.run(() => onChange({ nativeEvent: { text, eventCount: 1 } }));
    },
    press(label) {
      const { onClick, onPressIn, onPressOut } = control(label, form === 'tv' ? 'onPressIn' : 'onClick');
      life.run(() => {
        if (form === 'tv') {
          onPressIn({});
          onPressOut({});
        } else onClick({ nativeEvent: {}, stopPropagation() {} });
      });
    },
    open: (path) => emit('url', { url: `quorvane://${path}` }),
    value: (label) => keeper.all().findLast(({ props }) => props.accessibilityLabel === label)?.props.text,
    /** The names of the pages that lie in the stacks, from the bottom up. */
    pages: () =>
      keeper
        .all()
        .flatMap(({ name, props }) => (name === 'RNSScreen' && props.screenId) || [])
        .map((id) => id.replace(/-[\w-]{21}$/, '')),
    /** Chooses in the question that Android shows. */
    answer(label) {
      const { texts, tell } = questions.pop();
      const button = ['buttonPositive', 'buttonNegative', 'buttonNeutral'].findIndex(
        (it) => texts[it] === label,
      );
      life.run(() => tell('buttonClicked', -1 - button));
    },
    /** What the newest player view shows. */
    shownPlayer: () => keeper.all().findLast(({ props }) => props.player)?.props.player,
    leave(isSmall = false) {
      emit('appStateDidChange', { app_state: 'background' });
      life.change({ isInFront: false, isSmall });
    },
    /** Its window is swept away. Where something kept the app alive, the script is still there as it opens again. */
    reopen() {
      emit('appStateDidChange', { app_state: 'background' });
      life.change({ isInFront: false });
      life.run(() => {
        expo.QuorvaneAndroid.emit('onWindowClosed');
        context.RN$stopSurface(window);
      });
      life.change({ isInFront: true });
      life.run(openWindow);
      emit('appStateDidChange', { app_state: 'active' });
    },
    key: (eventType) => emit('onHWKeyEvent', { eventType, eventKeyAction: 1 }),
    /** Until `key` lets it go. */
    hold: (key) => life.run(() => expo.QuorvaneAndroid.emit('onLongPress', { key })),
  };
}

const readPackage = (path) => JSON.parse(readFileSync(`node_modules/${path}`, 'utf8'));
const nitroVersion = () => readPackage('react-native-nitro-modules/package.json').version;
/** With them the animation library takes the ways that it takes on a device. */
const animationFlags = readPackage('react-native-reanimated/src/featureFlags/staticFlags.json');
