/*
 * Translates the raw state of an agent into the words, the tone and the actions that the list and
 * the agent's page show. The checks in agentRowView run from the most basic trouble to the least,
 * and the first that fits decides, so a row with several troubles shows one. The helpers below
 * fill in the longer branches. Nothing is stored or changed; the same row gives the same view.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { SetupKind } from '@vantora/studio-contracts/agents/setupStep.ts';
import { shortName } from '../../composer/agents/shortName.ts';
import { systemWords } from '../../frame/platform.ts';

/**
 * Setup and update are done by the app, while copy and docs leave the work to the person. The step
 * tells the connect view where to begin.
 */
export type AgentAction =
  | { kind: 'setup'; label: string; step: SetupKind }
  | { kind: 'update' }
  | { kind: 'docs'; label: string; url: string }
  /** Something to run by hand. */
  | { kind: 'copy'; label: string; text: string }
  | { kind: 'remove' };

/**
 * Without a tone and not dim, a row counts as usable, and the list then lets it be picked if it is
 * runnable.
 */
export interface AgentRowView {
  /** It cannot work just now. */
  isDim: boolean;
  /** What the person should see to, or what is broken. */
  tone?: 'asks' | 'broken';
  /** A few words. */
  status: string;
  /** One sentence. */
  line: string;
  /** Why it does not start, in its own words. */
  detail?: string;
  /**
   * May be empty, as for a ready agent that is not custom.
   */
  actions: AgentAction[];
}

const { computer, shell } = systemWords;

/** What a row says of an agent, and what the person can do about it. */
export function agentRowView(row: EngineRow): AgentRowView {
  const { custom, homeMissing, installCommand, installed, keyToSave, label, startError, state } = row;
  const removal: AgentAction[] = custom ? [{ kind: 'remove' }] : [];
  // Comes first, so a start error wins over each later state, even a signed-out one. The error
  // itself goes along as detail.
  if (startError) return { ...brokenView(row), isDim: true, tone: 'broken', detail: startError };
  // Must stand before the general case, which would offer to install a program that the person
  // added by its own command.
  if (!installed && custom) {
    const line = `Zibbo can't find it on this ${computer} any more. Remove it, then add it again where it lives now.`;
    return { isDim: true, tone: 'broken', status: 'Not found', line, actions: removal };
  }
  // No tone here: a missing agent is an offer, not a fault. Without an install command only the
  // guide remains, which then holds at most the docs link.
  if (!installed) {
    const line = installCommand ? 'Zibbo installs it for you.' : 'Works with Vantora.';
    const setup = { kind: 'setup', label: 'Install', step: 'install' } as const;
    return { isDim: true, status: 'Not installed', line, actions: installCommand ? [setup] : guideTo(row) };
  }
  if (homeMissing) {
    const line = 'The folder that your terminal sets as its home does not exist. Make it, or mend the path.';
    return { isDim: true, tone: 'broken', status: 'Home folder missing', line, actions: guideTo(row) };
  }
  // From here on the agent is installed and starts. Sign-in is looked at before billing, so a
  // signed-out agent with a billing problem is asked to sign in first.
  if (state === 'signed-out') return { ...signInView(row, keyToSave), isDim: true, tone: 'asks' };
  if (row.billingProblem)
    return { isDim: true, tone: 'asks', status: 'Needs a key', line: row.billingProblem, actions: removal };
  if (state === 'checking') return { isDim: false, status: 'Checking', line: `Asking ${label}.`, actions: removal };
  // Counts as ready, because a failed check does not prove that the sign-in is missing. The line
  // tells the person so.
  if (state === 'could-not-check') {
    const line = 'Could not check sign-in. A run says so if it needs you to sign in.';
    return { isDim: false, status: 'Ready', line, actions: removal };
  }
  return { isDim: false, status: 'Ready', line: readyLine(row), actions: removal };
}

/**
 * The need for full access outweighs version and plan, which are then not shown.
 */
function readyLine({ needsFullAccess, plan, version, whyFullAccess }: EngineRow): string {
  if (needsFullAccess) return `${whyFullAccess ?? 'It cannot ask before it acts'}, so it works with full access alone.`;
  // Missing parts are filtered out before joining. Version 1.2.0 with plan Pro gives “v1.2.0 ·
  // Pro”, the plan alone gives “Pro”, and with neither the joined text is empty and the last
  // sentence steps in.
  return [version && `v${version}`, plan].filter(Boolean).join(' · ') || 'Ready to make films.';
}

/**
 * The status is the same in both ways. What differs is whether the app can open the sign-in or the
 * person has to run a command.
 */
function signInView(row: EngineRow, hasKey: boolean | undefined): Pick<AgentRowView, 'status' | 'line' | 'actions'> {
  const { label, lastRunSignedOut, signsInByBrowser } = row;
  const why = lastRunSignedOut ? 'Needs sign-in: the last run said so.' : 'Installed.';
  // The shell's words open a sentence here, so a leading small y is made a capital. Words that
  // begin otherwise stay as they are.
  const key = hasKey ? ` ${shell.replace(/^y/, 'Y')} has a key for it: “Paid by” takes that too.` : '';
  if (!signsInByBrowser) {
    const line = `${why} Sign in from ${shell}; Zibbo sees it when you come back.${key}`;
    return { status: 'Not signed in', line, actions: guideTo(row) };
  }
  return {
    status: 'Not signed in',
    line: `${why} Zibbo opens ${shortName(label)}'s sign-in for you.${key}`,
    actions: [{ kind: 'setup', label: 'Sign in', step: 'sign-in' }],
  };
}

/**
 * Picks the remedy for an agent that is installed but does not start. A crash leads to an update,
 * even if an install command exists; other errors lead to a reinstall, by the app if it has the
 * command and otherwise by hand.
 */
function brokenView(row: EngineRow): Pick<AgentRowView, 'status' | 'line' | 'actions'> {
  const status = "Installed, but won't start";
  if (row.startCrashed) return { status, line: 'Zibbo updates it for you.', actions: [{ kind: 'update' }] };
  if (!row.installCommand) {
    return { status, line: `Reinstall it from ${shell}; Zibbo sees it when you come back.`, actions: guideTo(row) };
  }
  const setup = { kind: 'setup', label: 'Reinstall', step: 'install' } as const;
  return { status, line: 'Zibbo reinstalls it for you.', actions: [setup] };
}

/** Where the app cannot do it: a command for the terminal, and the maker's page. */
function guideTo({ docsUrl, installed, installCommand, signInCommand, startError }: EngineRow): AgentAction[] {
  // An agent that is installed and starts lacks only its sign-in, so it gets that command. In the
  // other cases the install command is meant. The label repeats the same test so that it names the
  // right one, and ManualSteps compares that exact label to word its last step.
  const command = installed && !startError ? signInCommand : installCommand;
  const label = installed && !startError ? 'Copy sign-in command' : 'Copy install command';
  return [
    ...(command ? [{ kind: 'copy', label, text: command } as const] : []),
    ...(docsUrl ? [{ kind: 'docs', label: 'How to set it up', url: docsUrl } as const] : []),
  ];
}
