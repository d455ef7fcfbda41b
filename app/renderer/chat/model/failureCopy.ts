import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { shortTime } from '@vantora/studio-contracts/runs/shortTime.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

export type FailureAction = { label: string } &
  /** `update` and `fullAccess` send the request again once they are done. */
  (
    | { kind: 'retry' | 'update' | 'fullAccess' | 'settings' | 'fresh' | 'model' | 'cancel-limit' }
    /** Leads the person to an agent that is ready, then sends the request again. */
    | { kind: 'connect'; step: 'install' | 'sign-in' }
    | { kind: 'snooze-limit'; until: Epoch }
    /** Sends the request to another agent; `own`: to the app's. */
    | { kind: 'switch'; to: string; own: boolean }
  );

export interface FailureCopy {
  /** All that is left once something came after it. */
  sentence: string;
  actions: FailureAction[];
  /** To run in a terminal; it mends what failed. */
  command?: string | undefined;
  limit?: { title: string; line: string };
  /** The app can renew the agent, and knows which version it has. */
  tooOld?: true;
}

const tooOld = new Set(['too-old', 'too-old-for-auto', 'below-floor']);
/** Sending the same again would end the same way. */
const lasting = new Set(['needs-full-access', 'needs-access', 'not-installed']);
/** Another agent could do it at once. */
const ofTheAgent = new Set([
  ...tooOld,
  'usage-limit',
  'signed-out',
  'not-installed',
  'network',
  'no-credit',
  'key-refused',
  'needs-full-access',
]);

const retry: FailureAction = { kind: 'retry', label: 'Try again' };
const settings: FailureAction = { kind: 'settings', label: 'Settings' };
const model: FailureAction = { kind: 'model', label: 'Switch model' };

/** What happened, and the way out. `heldUntil`: the request goes again by itself then. */
export function failureCopy(failure: RunFailure, engines: readonly EngineRow[], heldUntil?: Epoch): FailureCopy {
  const { cause, engine, have, kind, message: sentence, modelName = 'its model', update } = failure;
  const row = engines.find(({ id }) => id === engine);
  const name = row?.label ?? engine;
  const ready = engines.filter(({ id, runnable, state }) => id !== engine && state === 'ready' && runnable);
  const other = ready.find(({ bundled }) => bundled) ?? ready[0];
  const others: FailureAction[] =
    other && (ofTheAgent.has(kind) || cause === 'images')
      ? [{ kind: 'switch', to: other.id, own: other.bundled === true, label: `Use ${other.label}` }]
      : [];
  const canUpdate = !row?.custom;
  const connect = (step: 'install' | 'sign-in', label: string): FailureAction => ({ kind: 'connect', step, label });

  if (kind === 'usage-limit') return limitCopy(failure, name, row, others, heldUntil);
  if (cause === 'images') return { sentence, actions: [model, ...others] };
  if (cause === 'audio') {
    return {
      sentence: `${name} opened an audio file, and ${modelName} can't take audio, so this chat can't go on. Start a new chat, or pick another ${name} model.`,
      actions: [{ kind: 'fresh', label: 'New chat' }, model],
    };
  }
  if (failure.failureKind === 'signed-out-of-app')
    return { sentence: 'You are signed out of Vantora. Sign in, then send it again.', actions: [retry] };
  if (tooOld.has(kind) && canUpdate && have) return { sentence, actions: others, tooOld: true };
  if (update && canUpdate) return { sentence, command: update, actions: [{ kind: 'update', label: 'Update' }, retry] };
  if (failure.needsFullAccess)
    return { sentence, actions: [{ kind: 'fullAccess', label: 'Use Full access' }, settings, ...others] };
  if (kind === 'signed-out') return { sentence, actions: [connect('sign-in', 'Sign in'), retry, ...others] };
  if (kind === 'not-installed') return { sentence, actions: [connect('install', 'Install it'), ...others] };
  return { sentence, command: update, actions: [...(lasting.has(kind) ? [] : [retry]), ...others] };
}

function limitCopy(
  { resets, resetsAt }: RunFailure,
  name: string,
  row: EngineRow | undefined,
  others: FailureAction[],
  heldUntil: Epoch | undefined,
): FailureCopy {
  const accounts = row?.accounts ?? [];
  const title = `${name} hit its usage limit`;
  const opening = accounts.length > 1 ? `Your ${name} account hit its usage limit.` : `${title}.`;
  const canSwitch = row?.canAddAccount || accounts.length > 1;
  const suffix = canSwitch ? ' Or use another account now.' : '';
  const at = heldUntil ?? resetsAt;
  const time = at === undefined ? undefined : shortTime(at, Date.now());
  if (heldUntil !== undefined) {
    return {
      sentence: `${opening} It continues at ${time}.`,
      limit: { title, line: `Your message goes again by itself at ${time}.${suffix}` },
      actions: [
        ...others,
        { kind: 'snooze-limit', until: heldUntil, label: `Snooze until ${time}` },
        { kind: 'cancel-limit', label: 'Cancel' },
      ],
    };
  }
  const when = resets ?? time;
  return {
    sentence: resets ? `${opening} It resets ${resets}.` : opening,
    limit: { title, line: when ? `It resets ${when}.${suffix}` : canSwitch ? 'Use another account now.' : '' },
    actions: [...others, retry],
  };
}

/** Whether an agent of this version would get further. */
export function fixesFailure(
  version: string | undefined,
  { have = '', need }: Pick<RunFailure, 'have' | 'need'>,
): boolean {
  if (!version) return false;
  const order = version.localeCompare(need ?? have, 'en', { numeric: true });
  return need ? order >= 0 : order > 0;
}
