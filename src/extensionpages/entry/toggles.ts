import { own } from '@/basics/guards';
import type { DetailPage } from '@/extensions/entries';
import type { DetailAction } from '@/extensions/format/entries';

// The switches of a detail page. One shows what the user pressed before the extension has answered, and answers come in any
// order: a late one to an older press must not undo a newer press.

type ToggleState = {
  shown: boolean;
  /** What the extension said last, and to which press. */
  confirmed: boolean;
  confirmedToken: number;
  /** The latest press. Later presses have higher numbers. */
  token: number;
  pending: boolean;
};

/** By the action's id. Only those that were pressed. */
export type Toggles = Readonly<Record<string, ToggleState>>;

export const toggleOn = (toggles: Toggles, { id, state }: Pick<DetailAction, 'id' | 'state'>): boolean =>
  own(toggles, id)?.shown ?? state?.on ?? false;

export function pressToggle(
  toggles: Toggles,
  { id, state }: Pick<DetailAction, 'id' | 'state'>,
  shown: boolean,
  token: number,
): Toggles {
  const before = own(toggles, id);
  const confirmed = before?.confirmed ?? state?.on ?? false;
  const confirmedToken = before?.confirmedToken ?? 0;
  return { ...toggles, [id]: { shown, confirmed, confirmedToken, token, pending: true } };
}

type Answer = { ok: true; on?: boolean } | { ok: false };

/** `next` is what the press asked for. */
export function settleToggle(
  toggles: Toggles,
  id: string,
  token: number,
  next: boolean,
  answer: Answer,
): Toggles {
  const state = own(toggles, id);
  if (!state) return toggles;
  const on = answer.ok ? (answer.on ?? next) : state.confirmed;
  if (token !== state.token)
    return answer.ok && token > state.confirmedToken
      ? { ...toggles, [id]: { ...state, confirmed: on, confirmedToken: token } }
      : toggles;
  return {
    ...toggles,
    [id]: {
      shown: on,
      confirmed: on,
      confirmedToken: answer.ok ? token : state.confirmedToken,
      token,
      pending: false,
    },
  };
}

/** The same page when nothing changes. */
export function withActionState(page: DetailPage, id: string, on: boolean): DetailPage {
  const isStale = page.actions.some((action) => action.id === id && action.state && action.state.on !== on);
  if (!isStale) return page;
  return {
    ...page,
    actions: page.actions.map((action) =>
      action.id === id && action.state ? { ...action, state: { ...action.state, on } } : action,
    ),
  };
}

/** A page that came anew speaks for itself, but for the presses that still wait. */
export function dropSettled(toggles: Toggles): Toggles {
  const pending = Object.entries(toggles).filter(([, state]) => state.pending);
  return pending.length === Object.keys(toggles).length ? toggles : Object.fromEntries(pending);
}
