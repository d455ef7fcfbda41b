import { WORKSPACE_KIT, type ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import type { PathKeyed } from '../frame/project/renames.ts';
import { failureSentence } from '../frame/reports.ts';
import { readKits, useKits } from './kitStore.ts';

/** A kit's id, `WORKSPACE_KIT`, or null for none. */
type Choice = string | null;

interface ProjectChoice {
  /** What is shown now; nothing until it is known. */
  shown?: Choice | undefined;
  /** What the main process has last agreed to. */
  confirmed?: Choice | undefined;
  settled?: Choice;
  settledByRead: boolean;
  latest: number;
  inFlight: number;
  failure: string | null;
}

type Saved = { at: 'saved'; id: Choice } | { at: 'superseded' } | { at: 'failed'; message: string };

const HOME = 'home:';
const homePlace = 'vna-home-kit';
const NONE = 'none';
const untouched: ProjectChoice = { settledByRead: false, latest: 0, inFlight: 0, failure: null };

const useChoices = create<Record<string, ProjectChoice>>(() => ({}));
const reading = new Map<string, Promise<void>>();
const saving = new Map<string, Promise<unknown>>();

export const subscribeChoices = useChoices.subscribe;
const keyOf = (project: Folder | null) => project ?? HOME;
const choiceOf = (key: string) => useChoices.getState()[key] ?? untouched;
const change = (key: string, fields: Partial<ProjectChoice>) =>
  useChoices.setState({ [key]: { ...choiceOf(key), ...fields } });

/** What a project follows, once. One that cannot be read is taken to follow its workspace. */
export function readChoice(project: Folder | null): Promise<void> {
  const key = keyOf(project);
  const under = reading.get(key);
  if (under) return under;
  const read = readNow(project).then(
    (choice) => {
      const { latest } = choiceOf(key);
      change(key, { confirmed: choice, ...(latest === 0 && { shown: choice, settled: choice, settledByRead: true }) });
    },
    () => {
      if (choiceOf(key).latest === 0) change(key, { shown: WORKSPACE_KIT });
    },
  );
  reading.set(key, read);
  return read;
}

async function readNow(project: Folder | null): Promise<Choice> {
  if (project !== null) return desktop.brandKits.picked(project);
  const kept = localStorage.getItem(homePlace) ?? WORKSPACE_KIT;
  return kept === NONE ? null : kept;
}

async function save(project: Folder | null, choice: Choice) {
  if (project === null) localStorage.setItem(homePlace, choice ?? NONE);
  else await desktop.brandKits.pick(project, choice);
}

/** Shown at once. Of quick choices the last one counts, whichever is answered first. */
export async function chooseProjectKit(project: Folder | null, choice: Choice): Promise<Saved> {
  const key = keyOf(project);
  const request = choiceOf(key).latest + 1;
  const isLatest = () => choiceOf(key).latest === request;
  const earlier = saving.get(key);
  change(key, { latest: request, shown: choice, failure: null, inFlight: choiceOf(key).inFlight + 1 });
  const saved = (async (): Promise<Saved> => {
    try {
      await readChoice(project);
      // One after the other, so that the last choice is also the last to be written.
      await earlier;
      await save(project, choice);
      change(key, { confirmed: choice });
      if (!isLatest()) return { at: 'superseded' };
      change(key, { settled: choice, settledByRead: false });
      return { at: 'saved', id: choice };
    } catch (failure) {
      if (!isLatest()) return { at: 'superseded' };
      const message = `Couldn't change this project's kit: ${failureSentence(failure)}`;
      change(key, { shown: choiceOf(key).confirmed, failure: message });
      return { at: 'failed', message };
    } finally {
      change(key, { inFlight: choiceOf(key).inFlight - 1 });
    }
  })();
  saving.set(key, saved);
  return saved;
}

/** A kit that is no longer there is none: the service's list tells, once it has been read. */
function resolve(choice: Choice | undefined): string | null {
  const { defaultId, list } = useKits.getState();
  const id = choice === WORKSPACE_KIT ? defaultId : (choice ?? null);
  return list && !list.some((kit) => kit.brand_kit_id === id) ? null : id;
}

/** The kit that a project's next request is made in. */
export const kitOfProject = (project: Folder | null): string | null => resolve(choiceOf(keyOf(project)).shown);

/** As it was chosen: the workspace may have another kit by the time a film is made. */
export const choiceOnHome = (): Choice => choiceOf(HOME).shown ?? null;

export interface ProjectKit {
  id: string | null;
  settled: string | null;
  settledOwn: boolean;
  settledByRead: boolean;
  /** It does not just follow its workspace. */
  picked: boolean;
  kits: readonly ListedKit[];
  defaultId: string | null;
  failure: string | null;
  choose: (kitId: string | null) => Promise<Saved>;
}

export function useProjectKit(project: Folder | null, read = true): ProjectKit {
  const { failure, settled, settledByRead, shown } = useChoices((choices) => choices[keyOf(project)] ?? untouched);
  const { defaultId, list, listError } = useKits(
    useShallow((kits) => ({ defaultId: kits.defaultId, list: kits.list, listError: kits.listError })),
  );
  useEffect(() => {
    if (!read) return;
    readKits();
    void readChoice(project);
  }, [project, read]);
  return {
    id: resolve(shown),
    settled: resolve(settled),
    settledOwn: settled !== undefined && !settledByRead,
    settledByRead,
    picked: shown !== undefined && shown !== WORKSPACE_KIT,
    kits: list ?? [],
    defaultId,
    failure: failure ?? listError,
    choose: (kitId) => chooseProjectKit(project, kitId),
  };
}

export const kitChoicesByPath: PathKeyed = {
  move(from, { path }) {
    const { [from]: moved, ...others } = useChoices.getState();
    if (moved) useChoices.setState({ ...others, [path]: moved }, true);
    reading.delete(from);
  },
  free(path) {
    const { [path]: _gone, ...others } = useChoices.getState();
    useChoices.setState(others, true);
    reading.delete(path);
  },
};
