import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Answers, QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import type { Epoch, Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { storedByPath } from '../draft/storedByPath.ts';
import { referencesIn } from './promptReference.ts';

/** What Zibbo and the person have settled about a film that follows a reference video, until its first run begins. */
export interface ReferenceState {
  /** When its project was made: a later one in the same folder has nothing to do with it. */
  createdAt?: Epoch;
  video?: { path: ProjectPath; label: string };
  words?: string;
  files?: ProjectPath[];
  /** Beside the project; the agent reads them and changes nothing there. */
  folders?: { path: Folder; name: string }[];
  /** What was settled before the project was made, as the agent is told. */
  setup?: string;
  /** The guide by which the agent works. */
  skill?: string;
  brand?: { id: string; name: string } | null;
  /** The kit that was asked for is still being made. */
  brandBuilding?: boolean;
  /** The questions, once the video has been read. */
  planned?: QuestionItem[];
  answers?: Answers | undefined;
  /** Something else starts the run. */
  carried?: boolean;
  started?: boolean;
  runId?: string | undefined;
  failure?: string | null;
  /** The person compares the film with the video. */
  originalShown?: boolean;
}

const states = storedByPath<ReferenceState>('vna-reference-start', {
  read: (saved) => saved,
  write: (state) => (state.video ? state : undefined),
});

/** The flow that makes such a project fills it; the conversation shows from then on. */
export const referenceOf = states.storeOf;
export const moveReference = states.move;
export const forgetReference = states.forget;

function referenceStep({ answers, brand, started }: ReferenceState): 'brand' | 'asks' | 'start' | undefined {
  if (started) return undefined;
  return brand === undefined ? 'brand' : answers ? 'start' : 'asks';
}

/** The step of the conversation in a project; none where there is none, or where it is over. */
export function useReferenceStep({ createdAt, path }: Pick<RecentProject, 'path' | 'createdAt'>) {
  return useStore(referenceOf(path), (state) =>
    state.video && state.createdAt === createdAt ? referenceStep(state) : undefined,
  );
}

/** What was chosen before the questions stays. */
export function keepStartAnswers(project: Folder, answers: Answers): void {
  referenceOf(project).setState({ answers });
}

const takers = new Map<Folder, (words: string) => void>();

/** While a question of the conversation is open, what is typed into the chat's box answers it. */
export function takeWordsWith(project: Folder, take: (words: string) => void): () => void {
  takers.set(project, take);
  return () => void takers.delete(project);
}

/** Answers whether the conversation has taken them. */
export function takeTypedWords(project: Folder, words: string): boolean {
  const take = referencesIn(words).length === 0 ? takers.get(project) : undefined;
  take?.(words.trim());
  return take !== undefined;
}
