import type {
  TaskInfo,
  TaskResult,
  TaskState,
  TaskTriggerInfo,
} from '@jellyfin/sdk/lib/generated-client/models';
import { dateText } from '../ids';
import { answer, type Call, done, queryOf, refuse } from '../request';
import type { Routes } from '../routes';
import { readList } from './forms';
import { JOBS, type Job, SCAN } from './taskList';

const STEP = 100;
/** How long a task goes on after it was told to stop. */
const REACTION = 400;
/** So long ago the night's tasks ran. */
const NIGHT = 7 * 3600_000;
const TRACE = `   at System.IO.Enumeration.FileSystemEnumerator\`1.Init()
   at Emby.Server.Implementations.IO.ManagedFileSystem.GetFileSystemEntries(String path, Boolean recursive)`;

type Task = {
  job: Job;
  state: TaskState;
  triggers: TaskTriggerInfo[];
  progress?: number;
  last?: TaskResult;
  begun: number;
  /** When it will have noticed that it was told to stop. */
  stopAt?: number;
  /** To be run once more as soon as it has ended. */
  again?: boolean;
  timer?: NodeJS.Timeout;
};

export type TaskWork = {
  now: () => number;
  /** Each sign of life; a minor one only tells of progress. */
  changed: (minor: boolean) => void;
  ended: (job: Job, result: TaskResult) => void;
  /** What a scan of the libraries does on its way, from 0 to 1; null when it was stopped. */
  scans: (share: number | null) => void;
};

/** The scheduled tasks. They run when they are told to, and some at the server's start; the clock starts none here. */
export class Tasks {
  #all: Task[] = [];

  constructor(readonly work: TaskWork) {}

  reset() {
    for (const { timer } of this.#all) clearTimeout(timer);
    this.#all = JOBS.map((job) => ({ job, state: 'Idle', triggers: job.triggers, begun: 0 }));
    for (const task of this.#all) {
      const { key, fault } = task.job;
      if (key !== SCAN && !fault) continue;
      task.begun = this.work.now() - NIGHT;
      this.#end(task, fault ? 'Failed' : 'Completed', task.begun + 64_250);
    }
    this.atStart();
  }

  /** The server goes off under whatever runs. */
  abort() {
    for (const task of this.#all) if (task.state !== 'Idle') this.#end(task, 'Aborted');
  }

  /** What runs as the server starts has mostly ended when the first one can ask. */
  atStart() {
    for (const task of this.#all) {
      if (!task.triggers.some(({ Type }) => Type === 'StartupTrigger')) continue;
      task.begun = this.work.now() - 4;
      this.#end(task, 'Completed');
    }
  }

  /** The tasks as everybody sees them, those that hide left out. */
  get visible(): TaskInfo[] {
    return this.#all.filter(({ job }) => !job.hidden).map(infoOf);
  }

  /** A scan that runs is given up for a new one. */
  scan() {
    const task = this.#all.find(({ job }) => job.key === SCAN);
    if (!task) return;
    if (task.state === 'Idle') return this.#start(task);
    task.again = true;
    if (task.state === 'Running') this.#cancel(task);
  }

  #start(task: Task) {
    if (task.state !== 'Idle') return;
    const length = task.job.seconds * 1000;
    const begin = Date.now();
    task.state = 'Running';
    task.begun = this.work.now();
    const step = () => {
      if (task.stopAt && Date.now() >= task.stopAt) return this.#end(task, 'Cancelled');
      const share = length ? Math.min(1, (Date.now() - begin) / length) : 1;
      if (length) {
        // The libraries themselves are done at 96; what follows takes its time, too.
        task.progress = share < 0.8 ? share * 120 : 96 + (share - 0.8) * 20;
        if (task.job.key === SCAN) this.work.scans(share);
        this.work.changed(true);
      }
      if (share > 0.3 && task.job.fault) this.#end(task, 'Failed');
      else if (share === 1) this.#end(task, 'Completed');
      else task.timer = setTimeout(step, STEP).unref();
    };
    this.work.changed(false);
    if (length) step();
    else task.timer = setTimeout(step, 10).unref();
  }

  #cancel(task: Task) {
    task.state = 'Cancelling';
    task.stopAt = Date.now() + REACTION;
  }

  #end(task: Task, Status: NonNullable<TaskResult['Status']>, at = this.work.now()) {
    const { job } = task;
    clearTimeout(task.timer);
    task.state = 'Idle';
    task.progress = undefined;
    task.stopAt = undefined;
    task.last = {
      StartTimeUtc: dateText(task.begun),
      EndTimeUtc: dateText(at),
      Status,
      Name: job.name,
      Key: job.key,
      Id: job.id,
      ...(Status === 'Failed' ? { ErrorMessage: job.fault, LongErrorMessage: TRACE } : {}),
    };
    if (job.key === SCAN && Status !== 'Completed') this.work.scans(null);
    this.work.ended(job, task.last);
    this.work.changed(false);
    if (!task.again) return;
    task.again = false;
    if (Status !== 'Aborted') this.#start(task);
  }

  routes(routes: Routes) {
    const named = (c: Call) =>
      this.#all.find(({ job }) => job.id === c.req.param('id')?.toLowerCase()) ?? refuse(404, 'problem');

    routes.get('/ScheduledTasks', (c) => {
      const hidden = queryOf(c).flag('isHidden');
      const asked = this.#all.filter(
        ({ job }) => hidden === undefined || !job.configurable || (job.hidden ?? false) === hidden,
      );
      return answer(c, asked.map(infoOf));
    });
    routes.get('/ScheduledTasks/:id', (c) => answer(c, infoOf(named(c))));
    routes.post('/ScheduledTasks/Running/:id', (c) => {
      this.#start(named(c));
      return done(c);
    });
    routes.delete('/ScheduledTasks/Running/:id', (c) => {
      const task = named(c);
      if (task.state !== 'Running') refuse(500);
      this.#cancel(task);
      return done(c);
    });
    routes.post('/ScheduledTasks/:id/Triggers', async (c) => {
      const triggers = (await readList<TaskTriggerInfo>(c)).map(triggerOf);
      named(c).triggers = triggers;
      return done(c);
    });
  }
}

const infoOf = ({ job, state, progress, last, triggers }: Task): TaskInfo => ({
  Name: job.name,
  State: state,
  CurrentProgressPercentage: progress,
  Id: job.id,
  LastExecutionResult: last,
  Triggers: triggers,
  Description: job.description,
  Category: job.category,
  IsHidden: job.hidden ?? false,
  Key: job.key,
});

const NEEDS: Record<string, (keyof TaskTriggerInfo)[]> = {
  DailyTrigger: ['TimeOfDayTicks'],
  WeeklyTrigger: ['TimeOfDayTicks', 'DayOfWeek'],
  IntervalTrigger: ['IntervalTicks'],
  StartupTrigger: [],
};
const capital = (word: string) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase();

/** A time as it is kept: its members in their order, a day with its capital. */
const triggerOf = (sent: TaskTriggerInfo): TaskTriggerInfo => {
  const { Type, TimeOfDayTicks, IntervalTicks, DayOfWeek, MaxRuntimeTicks } = sent;
  if (Type && !NEEDS[Type]) refuse(400, 'invalid');
  if (NEEDS[Type ?? 'DailyTrigger']?.some((member) => sent[member] == null)) refuse(400);
  const day = DayOfWeek && (capital(DayOfWeek) as TaskTriggerInfo['DayOfWeek']);
  return JSON.parse(JSON.stringify({ Type, TimeOfDayTicks, IntervalTicks, DayOfWeek: day, MaxRuntimeTicks }));
};
