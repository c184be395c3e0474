import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { itemDto, type Wanted, wantedOf } from './dto';
import type { Page } from './list';
import type { Item, User } from './model';
import { answer, type Call, queryOf } from './request';
import type { ServerState } from './state';

export const dtos = (state: ServerState, user: User, items: readonly Item[], wanted: Wanted): BaseItemDto[] =>
  items.map((item) => itemDto(state, user, item, wanted));

/** The usual answer of a list. */
export const answerPage = (
  c: Call,
  state: ServerState,
  user: User,
  page: Page,
  wanted: Wanted = wantedOf(queryOf(c)),
) =>
  answer(c, {
    Items: dtos(state, user, page.items, wanted),
    TotalRecordCount: page.total,
    StartIndex: page.start,
  });

export const pageOf = (items: readonly Item[], total = items.length, start = 0): Page => ({
  items: [...items],
  total,
  start,
});
