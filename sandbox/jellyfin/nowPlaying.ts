import type { BaseItemDto, QueueItem, TranscodingInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { EVERYTHING, itemDto } from './dto';
import { readId } from './ids';
import { TICKS, type User } from './model';
import type { ServerState } from './state';

/** A session's title says nothing of whoever watches it. */
export const ofNobody = (dto: BaseItemDto): BaseItemDto => ({
  ...dto,
  UserData: undefined,
  CanDelete: undefined,
  CanDownload: undefined,
  MediaSources: undefined,
  People: undefined,
  RemoteTrailers: undefined,
  SortName: undefined,
  Tags: undefined,
});

const known = new WeakMap<readonly QueueItem[], BaseItemDto[]>();
/** The titles of a list in full. The same list is worked out once, as it may be long and is asked for every few seconds. */
export const queueDtos = (state: ServerState, user: User, queue: readonly QueueItem[]): BaseItemDto[] => {
  const dtos =
    known.get(queue) ??
    queue
      .flatMap(({ Id }) => state.library.get(readId(Id)) ?? [])
      .map((item) => itemDto(state, user, item, { ...EVERYTHING, userData: false }));
  known.set(queue, dtos);
  return dtos;
};

/** What an encoder says of its work. */
export type Conversion = { info: TranscodingInfo; at: number; position: number; runTicks: number };

/** So many times as fast as the film plays. */
const SPEED = 11;

/** Once the encoder is through, the record stays without a share. */
export const conversionDto = ({ info, at, position, runTicks }: Conversion, now: number): TranscodingInfo => {
  const done = position + ((now - at) / 1000) * SPEED * TICKS;
  return done < runTicks ? { ...info, CompletionPercentage: (done / runTicks) * 100 } : info;
};
