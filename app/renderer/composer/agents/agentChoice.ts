import type { EngineModel, EnginePick, EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { currentProject } from '../../frame/project/projectSession.ts';
import { failureSentence } from '../../frame/reports.ts';

interface AgentChoice {
  engines: EngineRow[];
  /** The list has been read at least once. Until then `engines` are those of last time: good to show, not to decide on. */
  known: boolean;
  checking: boolean;
  models: Record<string, EngineModel[]>;
  /** Stand in for `models` on the screen while those are being read. */
  lastModels: Record<string, EngineModel[]>;
  /** The last choice for each agent, on whatever project. */
  picks: Record<string, EnginePick>;
  /** What was last chosen while the project was open. */
  own: Record<Folder, { engine: string; pick: EnginePick }>;
  /** Pressed, and on its way to the main process. */
  pressed: string | null;
}

const place = 'vna-agent-choice';

export const useAgentChoice = create<AgentChoice>(() => ({
  engines: [],
  known: false,
  checking: false,
  models: {},
  lastModels: {},
  picks: {},
  own: {},
  pressed: null,
  ...readSaved(),
}));

function readSaved(): Partial<AgentChoice> {
  try {
    const saved = JSON.parse(localStorage.getItem(place) ?? '{}') as Partial<AgentChoice> | null;
    const { engines = [], lastModels = {}, own = {}, picks = {} } = saved ?? {};
    return { engines: engines.filter(({ id, label }) => id && label), lastModels, picks, own };
  } catch {
    return {};
  }
}

useAgentChoice.subscribe((now, before) => {
  if ((['engines', 'lastModels', 'picks', 'own'] as const).every((name) => now[name] === before[name])) return;
  const { lastModels, own, picks } = now;
  // Nothing of accounts, and no trouble that may be over by then.
  const engines = now.engines
    .filter(({ runnable }) => runnable)
    .map(({ compacts, id, label, leavesOwnSkills, loadsNoSkills, loadsSkills, selected }): EngineRow => {
      const facts = { compacts, leavesOwnSkills, loadsNoSkills, loadsSkills };
      return { id, label, ...facts, selected, state: 'checking', installed: true, runnable: true };
    });
  localStorage.setItem(place, JSON.stringify({ engines, lastModels, picks, own }));
});

/** The agent that the next request goes to; none while no agent is known. `project` is none on Home. */
export function engineInUse({ engines, own, pressed }: AgentChoice, project: Folder | null): EngineRow | undefined {
  const wanted = pressed ?? (project === null ? undefined : own[project]?.engine);
  return (
    engines.find(({ id, runnable }) => runnable && id === wanted) ??
    engines.find(({ selected, runnable }) => selected && runnable) ??
    engines.find(({ runnable }) => runnable)
  );
}

export function pickInUse(choice: AgentChoice, project: Folder | null): EnginePick {
  const engine = engineInUse(choice, project)?.id ?? '';
  const own = project === null ? undefined : choice.own[project];
  return own?.engine === engine ? own.pick : (choice.picks[engine] ?? {});
}

/** The model that was chosen once, where the agent's list is known and no longer has it. */
export function goneModel(choice: AgentChoice, project: Folder | null): string | undefined {
  const models = choice.models[engineInUse(choice, project)?.id ?? ''] ?? [];
  const { model } = pickInUse(choice, project);
  return models.length > 0 && !models.some(({ id }) => id === model) ? model : undefined;
}

/** What a request names; without an engine the main process finds one, or says what is missing. */
export function requestAgent(project: Folder | null): {
  engine: string;
  pick: Pick<RequestDetails, 'model' | 'effort' | 'fast'>;
} {
  const choice = useAgentChoice.getState();
  const engine = engineInUse(choice, project)?.id ?? '';
  const { effort, fast, model } = pickInUse(choice, project);
  return { engine, pick: { ...(model && { model }), ...(effort && { effort }), ...(fast && { fast: true as const }) } };
}

/** An agent that was signed in to or renewed has other models than before: they are read anew. */
export function keepEngines(rows: EngineRow[]): void {
  const stand = (row: EngineRow | undefined) => `${row?.state} ${row?.version}`;
  useAgentChoice.setState(({ engines, models }) => {
    const changed = rows.filter(
      (row) => row.id in models && stand(row) !== stand(engines.find(({ id }) => id === row.id)),
    );
    const kept = Object.entries(models).filter(([engine]) => !changed.some(({ id }) => id === engine));
    return { engines: rows, known: true, models: changed.length > 0 ? Object.fromEntries(kept) : models };
  });
}

/** A project goes on with the agent that worked in it last, also while that one is signed out. */
export async function readAgents(anew = false): Promise<EngineRow[]> {
  const project = currentProject()?.path;
  const options = project === undefined ? {} : { projectPath: project };
  const { rows } = await (anew ? desktop.agent.recheck(options) : desktop.agent.engines(options));
  if (currentProject()?.path !== project) return readAgents();
  keepEngines(rows);
  return rows;
}

/** Runs whose refusals have been dealt with: the person may choose the same again, and an old run must not undo that. */
const heard = new Set<string>();

/** On a first start the whole list takes seconds: it waits for the person's shell, and for each agent. */
async function showInSight(): Promise<void> {
  if (useAgentChoice.getState().engines.length > 0) return;
  const { rows } = await desktop.agent.engines({ atOnce: true }).catch(() => ({ rows: [] }));
  if (!useAgentChoice.getState().known) useAgentChoice.setState({ engines: rows });
}

/** Keeps the list of agents true while something shows it. */
export function followAgents(): () => void {
  const again = () =>
    void readAgents().catch((failure: unknown) => {
      console.warn('[agents] list unread:', failure);
      useAgentChoice.setState(({ engines, known }) => ({ engines: known ? engines : [], known: true }));
    });
  void showInSight();
  again();
  window.addEventListener('focus', again);
  const stops = [
    desktop.agent.onChosen(again),
    desktop.agent.onListChanged((engine) => {
      if (!engine) return again();
      useAgentChoice.setState(({ models: { [engine]: _old, ...models } }) => ({ models }));
      void readModels(engine);
    }),
    desktop.flags.onChanged(again),
    // An account may refuse a model that the list offers: it is not asked for again.
    desktop.agent.onJobEvent(({ job }) => {
      const { engine, failure, fastRefused, id, refusedPick, retried } = job;
      if (isLive(job) || heard.has(id) || (job.endedAt ?? Infinity) < performance.timeOrigin) return;
      heard.add(id);
      // Its list of models may be out of date.
      if (refusedPick || retried) useAgentChoice.setState(({ models: { [engine]: _old, ...models } }) => ({ models }));
      // The run has shown what no check could: the next request leads to the sign-in.
      if (failure?.kind === 'signed-out' || failure?.kind === 'not-installed') again();
      if (refusedPick) forgetPick(engine, ({ model }) => model === refusedPick, 'model');
      if (fastRefused) forgetPick(engine, ({ fast }) => fast === true, 'fast');
    }),
  ];
  return () => {
    window.removeEventListener('focus', again);
    for (const stop of stops) stop();
  };
}

/** After the person has installed an agent or signed in. */
export async function checkAgents(): Promise<void> {
  if (useAgentChoice.getState().checking) return;
  useAgentChoice.setState({ checking: true });
  try {
    await readAgents(true);
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
  } finally {
    useAgentChoice.setState({ checking: false });
  }
}

/** Something that changes what the list says of an agent: its account, who pays. */
export async function changeAgents(change: () => Promise<unknown>): Promise<void> {
  try {
    await change();
    await readAgents();
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
  }
}

/** One that the person has added themselves. */
export const removeAgent = (engine: string) => changeAgents(() => desktop.agent.removeCustom(engine));

export async function readModels(engine: string): Promise<void> {
  if (useAgentChoice.getState().models[engine]) return;
  const models = await desktop.agent.models(engine).catch(() => []);
  useAgentChoice.setState((choice) => ({
    models: { ...choice.models, [engine]: models },
    lastModels: { ...choice.lastModels, [engine]: models },
  }));
}

/** Answers whether the agent is the chosen one now. `tell` hears why not; `wasChosen`: only the list could not be read. */
export async function chooseEngine(
  engine: string,
  project: Folder | null,
  from: string,
  tell = (why: string, _wasChosen: boolean) => noticeChannel('agent').showNotice(why, 'error'),
): Promise<boolean> {
  const pick = useAgentChoice.getState().picks[engine] ?? {};
  let wasChosen = false;
  useAgentChoice.setState({ pressed: engine });
  try {
    await desktop.agent.chooseEngine(engine, from, pick, project === null ? {} : { projectPath: project });
    wasChosen = true;
    remember(engine, pick, project);
    await readAgents();
    return true;
  } catch (failure) {
    tell(failureSentence(failure, 'That agent could not be chosen. Try again.'), wasChosen);
    return false;
  } finally {
    useAgentChoice.setState({ pressed: null });
  }
}

/** A model keeps the effort and the speed that it can have. */
export function choosePick(change: EnginePick, project: Folder | null): void {
  const choice = useAgentChoice.getState();
  const engine = engineInUse(choice, project)?.id;
  if (!engine) return;
  const next = { ...pickInUse(choice, project), ...change };
  const model = choice.models[engine]?.find(({ id }) => id === next.model);
  if (model && next.effort && !model.effortOptions.includes(next.effort)) delete next.effort;
  if (!next.fast || (model && !model.fast)) delete next.fast;
  remember(engine, next, project);
}

function remember(engine: string, pick: EnginePick, project: Folder | null) {
  useAgentChoice.setState(({ picks, own }) => ({
    picks: { ...picks, [engine]: pick },
    own: project === null ? own : { ...own, [project]: { engine, pick } },
  }));
}

function forgetPick(engine: string, isRefused: (pick: EnginePick) => boolean, name: keyof EnginePick) {
  const { own, picks } = useAgentChoice.getState();
  const mend = (pick: EnginePick) => (isRefused(pick) ? { ...pick, [name]: undefined } : pick);
  const isHeld =
    isRefused(picks[engine] ?? {}) || Object.values(own).some((one) => one.engine === engine && isRefused(one.pick));
  if (!isHeld) return;
  const mended = Object.entries(own).map(
    ([path, one]) => [path, one.engine === engine ? { ...one, pick: mend(one.pick) } : one] as const,
  );
  useAgentChoice.setState({
    picks: { ...picks, [engine]: mend(picks[engine] ?? {}) },
    own: Object.fromEntries(mended),
  });
}

export function moveAgentChoice(from: Folder, to: Folder): void {
  useAgentChoice.setState(({ own: { [from]: moved, ...own } }) => ({ own: moved ? { ...own, [to]: moved } : own }));
}
