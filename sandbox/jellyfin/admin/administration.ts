import type { WebSocket } from 'ws';
import { administrator } from '../authorization';
import type { User } from '../model';
import { Routes } from '../routes';
import type { Sessions } from '../sessions';
import type { ServerState } from '../state';
import { ActivityLog } from './activity';
import { Devices } from './devices';
import { Feeds } from './feeds';
import { Libraries } from './libraries';
import { libraryRoutes } from './libraryRoutes';
import { Logs } from './logs';
import { machineRoutes, ratingRoutes } from './machine';
import { recall } from './pastActivity';
import type { Power } from './power';
import { Tasks } from './tasks';

/** What administrators look after. Each part tells the others through here. */
export class Administration {
  readonly activity: ActivityLog;
  readonly devices: Devices;
  readonly libraries: Libraries;
  readonly logs: Logs;
  readonly tasks: Tasks;
  readonly #feeds = new Feeds(() => this.tasks);
  #sessions?: Sessions;
  /** Something new waits for a restart. */
  restartPending = false;

  constructor(readonly state: ServerState) {
    const now = () => state.now();
    this.logs = new Logs(state);
    this.devices = new Devices(state);
    this.activity = new ActivityLog(state, ({ Name, Severity }) => {
      this.logs.write(Severity === 'Error' ? 'ERR' : 'INF', 'Jellyfin.Server.Activity', Name ?? '');
      this.#feeds.tell('ActivityLogEntry');
    });
    this.libraries = new Libraries(
      state,
      (ItemId, progress) => this.#tell('RefreshProgress', { ItemId, Progress: String(progress) }),
      (id) => this.#sessions?.libraryChanged('removed', id),
    );
    this.tasks = new Tasks({
      now,
      changed: (minor) => this.#feeds.tell('ScheduledTasksInfo', minor),
      ended: ({ name }, { Status }) =>
        this.logs.write(
          'INF',
          'Emby.Server.Implementations.ScheduledTasks.TaskManager',
          `"${name}" ${Status}`,
        ),
      scans: (share) => this.libraries.scanned(share),
    });
  }

  reset() {
    this.restartPending = this.state.options.name === 'Barn';
    this.activity.reset();
    recall(this.state);
    this.devices.reset();
    this.logs.reset();
    this.libraries.reset();
    this.tasks.reset();
  }

  #tell(message: string, data: object) {
    for (const session of this.#sessions?.list() ?? [])
      if (this.state.user(session.userId)?.policy.IsAdministrator)
        this.#sessions?.send(session, message, data);
  }

  listen(socket: WebSocket, user: User) {
    this.#feeds.serve(socket, user);
  }

  /** `routes` is open to whoever is signed in. */
  routes(routes: Routes, sessions: Sessions, power: Power) {
    this.#sessions = sessions;
    ratingRoutes(routes);
    const own = new Routes(routes.app);
    own.guard = (c, next) =>
      routes.guard(c, () => {
        administrator(c);
        return next();
      });
    this.activity.routes(own);
    this.tasks.routes(own);
    this.devices.routes(own, sessions);
    this.logs.routes(own);
    machineRoutes(own, this.libraries);
    libraryRoutes(own, this.state, this.libraries, this.tasks);
    power.routes(own);
  }
}
