import type {
  BaseItemDto,
  ClientCapabilitiesDto,
  PlaybackProgressInfo,
  QueueItem,
  SessionInfoDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import type { WebSocket } from 'ws';
import { Attendance } from './admin/attendance';
import { EVERYTHING, itemDto } from './dto';
import { dateText, md5, NEVER, randomId } from './ids';
import { type Client, EMPTY_ID, type Item, TICKS, type User } from './model';
import { type Conversion, conversionDto, ofNobody, queueDtos } from './nowPlaying';
import type { ServerState } from './state';
import { afterPosition, userDataDto } from './userData';

type Playing = { report: PlaybackProgressInfo; item: Item; at: number };
export type Session = {
  id: string;
  client: Client;
  userId?: string;
  lastActivity: number;
  lastCheckIn?: number;
  /** Open sockets, the one last heard from first. */
  sockets: WebSocket[];
  playing?: Playing;
  pausedSince?: number;
  queue: QueueItem[];
  /** Stays until the playback ends, or goes on without it. */
  conversion?: Conversion;
};

/** The server sends one member more than the API library knows. */
type SessionRecord = SessionInfoDto & { NowPlayingQueueFullItems: BaseItemDto[] };

const SILENCE = 5 * 60_000;
const LIBRARY_DELAY = 1000;
const UNTOLD: ClientCapabilitiesDto = {
  PlayableMediaTypes: [],
  SupportedCommands: [],
  SupportsMediaControl: false,
  SupportsPersistentIdentifier: true,
};

/** Who is here with which device, what they play, and the messages that reach them. */
export class Sessions {
  #all = new Attendance<Session>(() => this.state);
  #capabilities = new Map<string, ClientCapabilitiesDto>();
  #changedData = new Map<string, { items: Set<string>; timer: NodeJS.Timeout }>();
  #changedLibrary = { added: new Set<string>(), updated: new Set<string>(), removed: new Set<string>() };
  #libraryTimer?: NodeJS.Timeout;
  #sweep: NodeJS.Timeout;
  /** Hears of each session that is gone: signed out, or without a socket. */
  onEnd?: (session: Session) => void;

  constructor(readonly state: ServerState) {
    this.#sweep = setInterval(() => this.sweep(), 1000);
    this.#sweep.unref();
  }

  close() {
    clearInterval(this.#sweep);
    this.reset();
  }

  reset() {
    clearTimeout(this.#libraryTimer);
    for (const { timer } of this.#changedData.values()) clearTimeout(timer);
    this.#changedData.clear();
    for (const session of this.#all.values()) this.end(session);
    this.#capabilities.clear();
  }

  get(id: string): Session | undefined {
    return this.#all.get(id);
  }

  /** Only some calls keep a session alive; they come through here. */
  renew(client: Client, userId: string): Session {
    const id = md5(`${client.client} ${client.deviceId}`);
    const session = this.#all.get(id) ?? { id, client, lastActivity: 0, sockets: [], queue: [] };
    session.client = client;
    session.userId = userId;
    session.lastActivity = this.state.now();
    this.#all.set(id, session);
    return session;
  }

  list(): Session[] {
    return [...this.#all.values()].sort((a, b) => b.lastActivity - a.lastActivity);
  }

  end(session: Session) {
    this.#forget(session);
    for (const socket of session.sockets.splice(0)) socket.close(1000, 'System Shutdown');
  }

  #forget(session: Session) {
    if (this.#all.get(session.id) !== session) return;
    this.#all.delete(session.id);
    this.onEnd?.(session);
  }

  /** Sign-outs go by device: another account's session there ends as well. */
  endDevice(deviceId: string) {
    for (const session of this.list()) if (session.client.deviceId === deviceId) this.end(session);
  }

  endUser(userId: string, except?: string) {
    for (const session of this.list())
      if (session.userId === userId && session.client.deviceId !== except) this.end(session);
  }

  attach(session: Session, socket: WebSocket) {
    session.sockets.unshift(socket);
    socket.on('message', () => {
      session.sockets = [socket, ...session.sockets.filter((other) => other !== socket)];
    });
    socket.on('close', () => {
      session.sockets = session.sockets.filter((other) => other !== socket);
      // The last socket takes the session with it; the position last reported stays stored.
      if (!session.sockets.length) this.#forget(session);
    });
  }

  /** A report without a list, or with an empty one, leaves the list that was there. */
  plays(session: Session, report: PlaybackProgressInfo, item: Item) {
    const now = this.state.now();
    session.playing = { report, item, at: now };
    session.lastCheckIn = now;
    session.pausedSince = report.IsPaused ? (session.pausedSince ?? now) : undefined;
    if (report.NowPlayingQueue?.length) session.queue = report.NowPlayingQueue;
    if (report.PlayMethod !== 'Transcode') session.conversion = undefined;
  }

  converts(deviceId: string, conversion: Conversion) {
    for (const session of this.list())
      if (session.client.deviceId === deviceId) session.conversion = conversion;
  }

  setCapabilities(session: Session, capabilities: ClientCapabilitiesDto) {
    this.#capabilities.set(session.client.deviceId, capabilities);
  }

  capabilitiesOf(deviceId: string): ClientCapabilitiesDto {
    return this.#capabilities.get(deviceId) ?? UNTOLD;
  }

  /** The device profile that came with a device's capabilities, for requests that bring none. */
  profileOf(deviceId: string) {
    return this.#capabilities.get(deviceId)?.DeviceProfile ?? undefined;
  }

  /** Each message goes to one socket of a session, the liveliest. */
  send(session: Session, type: string, data?: unknown) {
    session.sockets[0]?.send(JSON.stringify({ MessageType: type, MessageId: randomId(), Data: data }));
  }

  toUser(userId: string, type: string, data: unknown) {
    for (const session of this.list()) if (session.userId === userId) this.send(session, type, data);
  }

  /** Half a second after the last change the user's devices hear of it, and of each item's direct parent. */
  userDataChanged(user: User, items: readonly Item[]) {
    const waiting = this.#changedData.get(user.id);
    clearTimeout(waiting?.timer);
    const changed = waiting?.items ?? new Set<string>();
    for (const item of items) {
      changed.add(item.id);
      if (item.parentId) changed.add(item.parentId);
    }
    const timer = setTimeout(() => {
      this.#changedData.delete(user.id);
      const { library, userData } = this.state;
      this.toUser(user.id, 'UserDataChanged', {
        UserId: user.id,
        UserDataList: [...changed].flatMap((id) => {
          const item = library.get(id);
          return item ? [userDataDto(userData, library, user, item)] : [];
        }),
      });
    }, 500);
    timer.unref();
    this.#changedData.set(user.id, { items: changed, timer });
  }

  libraryChanged(kind: 'added' | 'updated' | 'removed', id: string) {
    this.#changedLibrary[kind].add(id);
    clearTimeout(this.#libraryTimer);
    this.#libraryTimer = setTimeout(() => {
      const { added, updated, removed } = this.#changedLibrary;
      this.#changedLibrary = { added: new Set(), updated: new Set(), removed: new Set() };
      const places = [...added].flatMap((id) => this.state.library.get(id) ?? []);
      const data = {
        FoldersAddedTo: [...new Set(places.flatMap(({ parentId }) => parentId ?? []))],
        FoldersRemovedFrom: [],
        ItemsAdded: [...added],
        ItemsRemoved: [...removed],
        ItemsUpdated: [...updated].filter((id) => !added.has(id)),
        CollectionFolders: [...new Set(places.flatMap(({ libraryId }) => libraryId ?? []))],
        IsEmpty: false,
      };
      for (const session of this.list()) this.send(session, 'LibraryChanged', data);
    }, LIBRARY_DELAY);
    this.#libraryTimer.unref();
  }

  /** While something plays, the server counts on by itself, in whole seconds, and stops before the end. */
  positionOf({ report, at, item }: Playing): number {
    const position = Number(report.PositionTicks ?? 0);
    const passed = report.IsPaused ? 0 : Math.floor((this.state.now() - at) / 1000);
    const left = Math.ceil(((item.runTicks ?? Number.MAX_SAFE_INTEGER) - position) / TICKS) - 1;
    return position + Math.max(0, Math.min(passed, left)) * TICKS;
  }

  /** A player that fell silent counts as stopped where the server's own count stands. */
  sweep() {
    for (const session of this.list()) {
      const { playing, userId } = session;
      if (!playing || !userId || this.state.now() - playing.at < SILENCE) continue;
      session.playing = undefined;
      const position = Math.round(this.positionOf(playing));
      this.state.userData.change(userId, playing.item.id, afterPosition(playing.item, position));
      this.state.admin.activity.plays(userId, playing.item, session.client.device, false);
    }
  }

  dto(session: Session, viewer: User): SessionRecord {
    const { state } = this;
    const user = state.user(session.userId);
    const capabilities = this.capabilitiesOf(session.client.deviceId);
    const controllable = capabilities.SupportsMediaControl === true && session.sockets.length > 0;
    const { playing } = session;
    const { PositionTicks, PlaySessionId: _secret, ...report } = playing?.report ?? {};
    return {
      PlayState: {
        CanSeek: report.CanSeek ?? false,
        IsPaused: report.IsPaused ?? false,
        IsMuted: report.IsMuted ?? false,
        PositionTicks:
          playing && PositionTicks !== undefined ? Math.round(this.positionOf(playing)) : undefined,
        VolumeLevel: report.VolumeLevel ?? undefined,
        AudioStreamIndex: report.AudioStreamIndex ?? undefined,
        SubtitleStreamIndex: report.SubtitleStreamIndex ?? undefined,
        MediaSourceId: report.MediaSourceId ?? playing?.item.id,
        PlayMethod: playing ? (report.PlayMethod ?? 'DirectPlay') : undefined,
        RepeatMode: report.RepeatMode ?? 'RepeatNone',
        PlaybackOrder: report.PlaybackOrder ?? 'Default',
      },
      AdditionalUsers: [],
      Capabilities: capabilities,
      RemoteEndPoint: '127.0.0.1',
      PlayableMediaTypes: capabilities.PlayableMediaTypes,
      Id: session.id,
      UserId: session.userId ?? EMPTY_ID,
      UserName: user?.name,
      Client: session.client.client,
      LastActivityDate: dateText(session.lastActivity),
      LastPlaybackCheckIn: session.lastCheckIn === undefined ? NEVER : dateText(session.lastCheckIn),
      DeviceName: state.admin.devices.nameOf(session.client.deviceId) ?? session.client.device,
      DeviceId: session.client.deviceId,
      ApplicationVersion: session.client.version,
      IsActive: session.sockets.length > 0 || state.now() - session.lastActivity < 600_000,
      SupportsMediaControl: controllable,
      SupportsRemoteControl: controllable,
      LastPausedDate: session.pausedSince === undefined ? undefined : dateText(session.pausedSince),
      NowPlayingItem: playing && ofNobody(itemDto(state, user ?? viewer, playing.item, EVERYTHING)),
      NowPlayingQueue: session.queue,
      NowPlayingQueueFullItems: queueDtos(state, user ?? viewer, session.queue),
      TranscodingInfo: session.conversion && conversionDto(session.conversion, state.now()),
      PlaylistItemId: report.PlaylistItemId ?? undefined,
      HasCustomDeviceName: state.admin.devices.nameOf(session.client.deviceId) !== undefined,
      ServerId: state.id,
      SupportedCommands: capabilities.SupportedCommands,
    };
  }
}
