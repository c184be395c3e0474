const MIN_RESUME_SECONDS = 10;
/** Less than this is left: it counts as heard. */
const FINISHED_TAIL_SECONDS = 30;

/** Whether to go on there with an audiobook or another long recording. */
export const isPlaceToKeep = (seconds: number, duration: number): boolean =>
  seconds >= MIN_RESUME_SECONDS && !(duration > 0 && seconds >= duration - FINISHED_TAIL_SECONDS);
