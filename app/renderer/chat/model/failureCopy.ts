import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';

export type FailureAction =
  | { kind: 'retry' }
  /** Leads the person to an agent that is ready, then sends the request again. */
  | { kind: 'connect'; step: 'install' | 'sign-in' }
  /** Renews the agent, then sends the request again. */
  | { kind: 'update' }
  /** Sends the request to another agent. */
  | { kind: 'switch'; to: string; label: string }
  | { kind: 'newChat' }
  /** Lets agents work without asking, then sends the request again. */
  | { kind: 'fullAccess' };

export interface FailureCopy {
  title?: string;
  sentence: string;
  /** To run in a terminal; it mends what failed. */
  command?: string;
  actions: FailureAction[];
}

/** Sending the same again would end the same way. */
const lasting = new Set([
  'needs-full-access',
  'needs-access',
  'not-installed',
  'too-old',
  'too-old-for-auto',
  'below-floor',
]);
const tooOld = new Set(['too-old', 'too-old-for-auto', 'below-floor']);
/** Another agent could do it at once. */
const ofTheAgent = new Set([
  'usage-limit',
  'signed-out',
  'not-installed',
  'too-old',
  'too-old-for-auto',
  'below-floor',
  'network',
]);

/** What happened, and the way out. */
export function failureCopy(failure: RunFailure, engines: readonly EngineRow[]): FailureCopy {
  const { cause, engine, kind, message, update } = failure;
  const name = engines.find(({ id }) => id === engine)?.label ?? engine;
  const other =
    ofTheAgent.has(kind) && engines.find((row) => row.id !== engine && row.state === 'ready' && row.runnable);
  const actions: FailureAction[] = [
    ...(failure.needsFullAccess ? [{ kind: 'fullAccess' } as const] : []),
    ...(kind === 'signed-out' ? [{ kind: 'connect', step: 'sign-in' } as const] : []),
    ...(kind === 'not-installed' ? [{ kind: 'connect', step: 'install' } as const] : []),
    ...(tooOld.has(kind) ? [{ kind: 'update' } as const] : []),
    ...(lasting.has(kind) ? [] : [{ kind: 'retry' } as const]),
    ...(other ? [{ kind: 'switch', to: other.id, label: other.label } as const] : []),
    ...(cause === 'images' || cause === 'audio' ? [{ kind: 'newChat' } as const] : []),
  ];
  if (kind === 'usage-limit') {
    const when = resetWords(failure);
    return { title: `${name} hit its usage limit`, sentence: when ? `It resets ${when}.` : message, actions };
  }
  return { sentence: message, actions, ...(update && { command: update }) };
}

function resetWords({ resets, resetsAt }: RunFailure): string | undefined {
  if (resets) return resets;
  if (resetsAt === undefined) return undefined;
  const date = new Date(resetsAt);
  const time = date.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  if (date.toDateString() === new Date().toDateString()) return `at ${time}`;
  const isThisYear = date.getFullYear() === new Date().getFullYear();
  const day = date.toLocaleDateString('en-GB', {
    day: 'numeric',
    month: 'short',
    ...(!isThisYear && { year: 'numeric' }),
  });
  return `on ${day} at ${time}`;
}
