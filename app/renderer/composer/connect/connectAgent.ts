import type { EngineRow, SetupResult } from '@vantora/studio-contracts/agents/engineList.ts';
import { setupStep } from '@vantora/studio-contracts/agents/setupStep.ts';
import type { GuideRequest } from '@vantora/studio-contracts/chat/projectChat.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { showChat } from '../../studio/layout/layout.ts';
import { chooseEngine, engineInUse, goneModel, readAgents, useAgentChoice } from '../agents/agentChoice.ts';
import { modelForSend } from '../agents/modelAsk.ts';
import { type ConnectState, type ConnectStep, closedConnect, missingStep, useConnect } from './connectStore.ts';

/** The person has closed the sheet, so their request stays where it was written. */
export class SendCancelled extends Error {
  override name = 'SendCancelled';
}

/** Counts what the person has begun; an answer to anything earlier changes nothing any more. */
let latest = 0;
let waiting: { ready: Promise<void>; go: () => void; give: (why: Error) => void } | undefined;

/** Until the person has answered whether the installer may run. */
let isInstallStarting = false;

const connectedMs = 1100;
const set = (change: Partial<ConnectState>) => useConnect.setState(change);
export const rowOf = (id: string) => useAgentChoice.getState().engines.find((row) => row.id === id);
export const nameOf = (id: string): string => rowOf(id)?.label ?? id;

/** The next request can go without a question to anybody, in the very press that sends it. */
export function isKnownReady(project: Folder | null): boolean {
  const choice = useAgentChoice.getState();
  return choice.known && !missingFor(project, engineInUse(choice, project)) && goneModel(choice, project) === undefined;
}

/** The agents were still being looked for when the person sent, and none of them can take the request. */
export class AgentMissing extends Error {
  override name = 'AgentMissing';
}

/** For a request that has left the box before the agents were known. */
export async function assertAgentReady(project: Folder): Promise<void> {
  await readAgents();
  if (!isKnownReady(project)) throw new AgentMissing();
}

/** Leads the person to an agent and a model that can take a request. Fails with `SendCancelled` when they give up. */
export async function agentForSend(project: Folder | null, guide?: GuideRequest): Promise<void> {
  // Whoever is asked for a model may choose another agent, which may lack something else.
  while (!isKnownReady(project)) {
    await waitForAgent(project, guide);
    if (!(await modelForSend(project))) throw new SendCancelled();
  }
}

/** The same for those who only want to know; a failure is told. */
export async function isAgentReady(project: Folder, guide?: GuideRequest): Promise<boolean> {
  try {
    await agentForSend(project, guide);
    return true;
  } catch (failure) {
    const isCalledOff = guide?.signal.aborted || failure instanceof SendCancelled;
    if (!isCalledOff) noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    return false;
  }
}

/** Full access is asked for beside the words, once they are in a project. */
function missingFor(project: Folder | null, row: EngineRow | undefined): ConnectStep | undefined {
  const step = missingStep(row);
  return project === null && step === 'full-access' ? undefined : step;
}

async function waitForAgent(project: Folder | null, guide: GuideRequest | undefined): Promise<void> {
  await readAgents();
  guide?.signal.throwIfAborted();
  const row = engineInUse(useAgentChoice.getState(), project);
  const step = missingFor(project, row);
  if (!step) return;
  const ready = readyAgent();
  // An installation that is under way goes on, whoever asked for it.
  const { agent, forSend, place, project: from, step: now } = useConnect.getState();
  const isAtWork = place !== 'closed' && (now === 'installing' || now === 'signing-in');
  // A second press must not wipe away why the first one's sign-in failed.
  const isAsked = forSend && from === project && agent === (row?.id ?? '') && stepAsked(now) === step;
  if (isAtWork) set({ forSend: true, project, ...(project === null && { place: 'window' }) });
  else if (!isAsked) openConnect({ project, agent: row?.id, step, forSend: true, guided: guide !== undefined });
  if (useConnect.getState().place === 'chat') showChat();
  guide?.signal.addEventListener('abort', closeConnect);
  await ready.finally(() => {
    guide?.signal.removeEventListener('abort', closeConnect);
    guide?.signal.throwIfAborted();
  });
  // It may have been about another agent than the one that takes this request.
  if (isAtWork) await waitForAgent(project, guide);
}

function readyAgent(): Promise<void> {
  if (!waiting) {
    let [go, give] = [() => {}, (_why: Error) => {}];
    const ready = new Promise<void>((resolve, reject) => ([go, give] = [resolve, reject]));
    waiting = { ready, go, give };
  }
  return waiting.ready;
}

/** For a request that failed for want of an agent. Answers whether there is one now. */
export async function connectAgent(opening: Opening): Promise<boolean> {
  const ready = readyAgent();
  openConnect({ ...opening, forSend: true });
  return ready.then(
    () => true,
    () => false,
  );
}

interface Opening {
  project: Folder | null;
  agent?: string | undefined;
  step?: ConnectStep | undefined;
  forSend?: boolean;
  keepsChoice?: boolean;
  guided?: boolean;
}

/** A sign-in belongs beside the words that wait for it; the rest needs room. */
export function openConnect(opening: Opening): void {
  const { agent = '', forSend = false, guided = false, keepsChoice = false, project, step = 'choose' } = opening;
  latest += 1;
  const place = project !== null && (step === 'sign-in' || step === 'full-access') ? 'chat' : 'window';
  const startError = step === 'could-not-check' ? rowOf(agent)?.startError : undefined;
  set({
    ...closedConnect,
    place,
    project,
    agent,
    step,
    forSend,
    keepsChoice,
    guided,
    failure: startError ? { message: startError } : null,
  });
  if (place === 'chat') showChat();
}

export function closeConnect(): void {
  const { step } = useConnect.getState();
  latest += 1;
  if (step === 'installing' || step === 'signing-in') void desktop.agent.cancelSetup();
  set(closedConnect);
  waiting?.give(new SendCancelled());
  waiting = undefined;
}

async function finish(id: string): Promise<void> {
  const { keepsChoice, project, step } = useConnect.getState();
  const mine = latest;
  if (!keepsChoice) await chooseEngine(id, project, 'connect_sheet');
  if (mine !== latest) return;
  // The request that leaves is answer enough to a permission.
  set(step === 'full-access' ? closedConnect : { step: 'connected', checking: false, failure: null });
  waiting?.go();
  waiting = undefined;
  setTimeout(() => {
    if (mine === latest) set(closedConnect);
  }, connectedMs);
}

/** Where the agent stands now; `otherwise` is told when that is where the last step began. */
function apply(row: EngineRow | undefined, otherwise?: Partial<Record<'install' | 'sign-in', SetupResult>>) {
  const missing = missingFor(useConnect.getState().project, row);
  if (missing === 'full-access') return set({ place: 'chat', step: missing, checking: false, failure: null });
  const failure = missing === 'install' || missing === 'sign-in' ? otherwise?.[missing] : undefined;
  if (!missing) return void finish(row!.id);
  // The card in the chat knows of signing in alone.
  if (missing !== 'sign-in') set({ place: 'window' });
  if (failure) set({ step: missing === 'install' ? 'install-failed' : 'sign-in-failed', checking: false, failure });
  else {
    const problem = row?.startError ? { message: row.startError } : null;
    set({ step: missing, checking: false, failure: missing === 'could-not-check' ? problem : null });
  }
}

const notOffered = 'Desktop uses Claude Code for now; other agents are coming soon.';

export async function installAgent(agent: string): Promise<void> {
  const { step: before } = useConnect.getState();
  if (before === 'installing' || isInstallStarting) return;
  isInstallStarting = true;
  const mine = (latest += 1);
  const step = setupStep('install', agent);
  set({ agent, checking: false, failure: null });
  // The press counts once the person has confirmed it.
  const stops = [
    desktop.agent.onSetupConfirmed((told) => {
      if (told.step === step) isInstallStarting = false;
      if (told.step === step && mine === latest) set({ step: 'installing', since: Date.now(), slow: false });
    }),
    desktop.agent.onSetupSlow((told) => {
      if (told.step === step && mine === latest) set({ slow: told.slow });
    }),
  ];
  try {
    const result = await desktop.agent.setup(step);
    if (mine !== latest) return;
    if (result.cancelled) return set(before === 'choose' ? { step: before, agent: '' } : { step: 'install' });
    if (!result.ok) return set({ step: 'install-failed', failure: result });
    const rows = await readAgents();
    if (mine !== latest) return;
    const message = 'It installed, but Vantora cannot find it yet.';
    apply(
      rows.find(({ id }) => id === agent),
      { install: { ok: false, message, command: '' } },
    );
    const now = useConnect.getState();
    if (now.guided && now.step === 'sign-in' && rowOf(agent)?.signsInByBrowser) void signInAgent(agent);
  } catch (failure) {
    const [name, why] = [nameOf(agent), failureSentence(failure)];
    if (why === notOffered) await readAgents().catch(console.warn);
    const message =
      why === notOffered
        ? `${name} is no longer on offer. Choose an agent again.`
        : `${name} could not be set up: ${why}`;
    if (mine === latest) set({ step: 'choose', failure: { message } });
  } finally {
    isInstallStarting = false;
    for (const stop of stops) stop();
  }
}

export async function takeAgent(agent: string, from = 'connect_sheet'): Promise<void> {
  const mine = (latest += 1);
  const { place, project, step } = useConnect.getState();
  // The card in the chat speaks of the agent before until this one is chosen; a sign-in to that one is over.
  if (place !== 'chat') set({ agent });
  set({ step: step === 'signing-in' ? 'sign-in' : step, checking: step !== 'full-access', failure: null });
  const tell = (why: string, wasChosen: boolean) => {
    const what = wasChosen ? 'is your agent now, but the agent list could not be read' : 'could not be made your agent';
    if (mine === latest) set({ checking: false, failure: { message: `${nameOf(agent)} ${what}: ${why}` } });
  };
  if (!(await chooseEngine(agent, project, from, tell)) || mine !== latest) return;
  set({ agent });
  apply(rowOf(agent));
}

export async function signInAgent(agent: string): Promise<void> {
  const mine = (latest += 1);
  const step = setupStep('sign-in', agent);
  const whileMine = (change: Partial<ConnectState>) => mine === latest && set(change);
  set({ agent, failure: null, code: null, link: null });
  const stop = desktop.agent.onSetupConfirmed((told) => {
    if (told.step !== step) return;
    whileMine({ step: 'signing-in', since: Date.now() });
    void desktop.agent.signInLink().then((link) => whileMine({ link }), console.warn);
    void desktop.agent.signInCode().then((code) => whileMine({ code }), console.warn);
  });
  try {
    const result = await desktop.agent.setup(step);
    if (mine !== latest) return;
    if (result.cancelled) return set({ step: 'sign-in', failure: null });
    const rows = await readAgents();
    if (mine !== latest) return;
    const failure = result.ok ? { ok: false, message: `${nameOf(agent)} still says nobody is signed in.` } : result;
    apply(
      rows.find(({ id }) => id === agent),
      { 'sign-in': failure },
    );
  } catch (failure) {
    whileMine({ step: 'sign-in-failed', failure: { message: failureSentence(failure) } });
  } finally {
    stop();
  }
}

export async function giveFullAccess(agent: string): Promise<void> {
  const mine = latest;
  set({ checking: true });
  try {
    await desktop.agent.setAccess('full');
    await readAgents();
    if (mine === latest) apply(rowOf(agent));
  } catch (failure) {
    if (mine === latest) set({ checking: false, failure: { message: failureSentence(failure) } });
  }
}

/** After the person did something by hand, in a terminal or in another window. */
export async function checkAgain(): Promise<void> {
  const { agent, checking, step } = useConnect.getState();
  if (checking || step === 'installing' || step === 'signing-in' || step === 'connected') return;
  const mine = latest;
  set({ checking: true });
  const rows = await readAgents(true).catch(() => undefined);
  if (mine !== latest) return;
  const row = rows?.find(({ id }) => id === agent);
  if (!rows || step === 'choose' || missingStep(row) === stepAsked(step)) return set({ checking: false });
  apply(row);
}

const stepAsked = (step: ConnectStep): ConnectStep =>
  step === 'install-failed' ? 'install' : step === 'sign-in-failed' ? 'sign-in' : step;
