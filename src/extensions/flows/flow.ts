import { handleActionResponse, type ResponseEffects } from '../answers';
import { extensionRequest, fetchOptions, templateContext, whileSignedIn } from '../context';
import type { ActionResponse } from '../format/answers';
import type { Confirmation, FlowInput, RequestTemplate } from '../format/calls';
import type { DetailAction } from '../format/entries';
import { host, messageOf } from '../host';
import type { InstalledExtension } from '../records';
import { refreshAll, refreshLibrary } from '../refreshes';
import { render, type TemplateScopes } from '../templates';
import { followTask } from './followTask';
import { askChoice, askConfirm, askText } from './prompts';

/** Whatever the user starts in an extension: its questions, its request, and what the answer brings about. */
export type Flow = {
  title: string;
  destructive?: boolean;
  confirm?: Confirmation;
  inputs?: FlowInput[];
  request: RequestTemplate;
};

export type FlowResult =
  { status: 'done'; reply: ActionResponse | null } | { status: 'cancelled' } | { status: 'failed' };

const effectsFor = (ext: InstalledExtension): ResponseEffects => ({
  toast: (text, level) => host.toast(text, level === 'ok' ? 'checkmark' : 'exclamationmark.triangle'),
  startTask: (task) => followTask(ext, task),
  refreshItem: () => void refreshAll(),
  refreshLibrary: () => refreshLibrary(),
});

function ask(ext: InstalledExtension, input: FlowInput, scopes: TemplateScopes): Promise<string | null> {
  const { title, message } = input;
  const initial = input.default === undefined ? undefined : render(input.default, scopes);
  if (input.type === 'text') return askText({ title, message, initial, placeholder: input.placeholder });
  const { source, options = [] } = input;
  const load = async () => (source ? fetchOptions(ext, source, scopes) : options);
  return askChoice({ title, message, initial, load });
}

/** One question after the other: each may make use of the answers before it. Null when the user stops. */
async function collectInputs(
  ext: InstalledExtension,
  inputs: readonly FlowInput[] = [],
  context: TemplateScopes,
): Promise<Record<string, string> | null> {
  const answers: Record<string, string> = {};
  for (const input of inputs) {
    const answer = await ask(ext, input, { ...context, input: { ...answers } });
    if (answer === null || (input.type === 'text' && !answer.trim())) return null;
    answers[input.key] = answer.trim();
  }
  return answers;
}

type FlowOptions = {
  /** The request goes out now: every question is answered. */
  onSend?(): void;
  effects?: Partial<ResponseEffects>;
};

export async function runFlow(
  ext: InstalledExtension,
  flow: Flow,
  extraScopes: TemplateScopes = {},
  { onSend, effects }: FlowOptions = {},
): Promise<FlowResult> {
  const isSame = whileSignedIn();
  const { name } = ext.manifest;
  const context = templateContext(ext, extraScopes);
  const input = await collectInputs(ext, flow.inputs, context);
  if (!input) return { status: 'cancelled' };
  const scopes = { ...context, input };
  if (flow.confirm) {
    const { title, message, action } = flow.confirm;
    const isSure = await askConfirm({
      title: render(title, scopes),
      ...(message !== undefined && { message: render(message, scopes) }),
      action,
      destructive: flow.destructive,
    });
    if (!isSure) return { status: 'cancelled' };
  }
  if (!isSame()) return { status: 'cancelled' };
  onSend?.();
  try {
    const answer = await extensionRequest(ext, flow.request, scopes);
    if (!isSame()) return { status: 'cancelled' };
    const all = { ...effectsFor(ext), ...effects };
    return { status: 'done', reply: handleActionResponse(answer, all, `${flow.title}: sent to ${name}`) };
  } catch (failure) {
    if (!isSame()) return { status: 'cancelled' };
    host.toast(messageOf(failure, `${name} did not answer.`), 'exclamationmark.triangle');
    return { status: 'failed' };
  }
}

type DetailOptions = Pick<FlowOptions, 'onSend'> &
  Pick<ResponseEffects, 'refreshEntry' | 'refreshPage'> & {
    /** What a switch is to stand at. */
    next?: boolean;
  };

export const runDetailAction = (
  ext: InstalledExtension,
  action: DetailAction,
  { next, onSend, refreshEntry, refreshPage }: DetailOptions,
): Promise<FlowResult> =>
  runFlow(ext, action, next === undefined ? {} : { action: { next } }, {
    onSend,
    effects: { refreshEntry, refreshPage },
  });
