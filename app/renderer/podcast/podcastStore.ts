import type { EpisodeMade } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { storedByPath } from '../composer/draft/storedByPath.ts';
import type { PathKeyed } from '../frame/project/renames.ts';

/** The recording is lined up. */
export type DoneStatus = Extract<PodcastStatus, { state: 'done' }>;

/** A question of the column that the person has answered for good, by its name. */
type Answered = 'who' | 'voices' | 'sound' | 'color';

/** What came of the last time that an episode was made or taken back. `note`: what the person tried since, in vain. */
export type CutResult = EpisodeMade | { ok: true; undone: true; note?: string };

/** Why the recording did not come in. */
interface StartProblem {
  message: string;
  folder: Folder;
  /** Of one's own footage, these files; of a session with several cameras none are named. */
  footage: readonly string[] | undefined;
  /** This project has a cut of another recording, which needs a project of its own. */
  hasCut: boolean;
}

interface PodcastPage {
  /** None until it has been read. */
  status?: PodcastStatus | undefined;
  /** How often the main process has told of it. */
  told: number;
  /** As the recording stood before what runs now. */
  lined?: DoneStatus | undefined;
  /** Since when something is being done to the recording. */
  runsSince?: Epoch | undefined;
  startProblem: StartProblem | null;
  result: CutResult | null;
  /** An episode is asked for, and not answered yet. */
  making: boolean;
  undoing: boolean;
  /** What the person has chosen for the next cut; the rest is as in the last one. */
  picks: Partial<EpisodeSettings>;
  /** The look that the cut gets once it is made; null: it stays as shot. */
  lookAfter: string | null;
  /** The episode that waits until the voices are given to people. */
  heldForVoices: Partial<EpisodeSettings> | null;
  /** An earlier question that the person has gone back to. */
  back: 'who' | 'voices' | null;
  /** Just now, the faces were named. */
  justNamed: boolean;
  /** By the folder of the recording: another one asks anew. */
  answered: Partial<Record<Answered, Folder>>;
  /** The person has put the column away. */
  closed: boolean;
  /** It had a recording when it was last open, so its column is there from the first picture. */
  known: boolean;
}

const none: PodcastPage = {
  told: 0,
  startProblem: null,
  result: null,
  making: false,
  undoing: false,
  picks: {},
  lookAfter: null,
  heldForVoices: null,
  back: null,
  justNamed: false,
  answered: {},
  closed: false,
  known: false,
};

const pages = storedByPath<PodcastPage>('vna-podcast', {
  read: ({ answered = {}, closed = false, known = false, picks = {} }) => ({ ...none, answered, closed, known, picks }),
  write: ({ answered, closed, known, picks }) => (known ? { answered, closed, known, picks } : undefined),
});

export const podcastByPath: PathKeyed = { move: (from, { path }) => pages.move(from, path), free: pages.forget };

export const podcastOf = (project: Folder): PodcastPage => pages.storeOf(project).getState();

export const changePodcast = (project: Folder, change: Partial<PodcastPage>): void =>
  pages.storeOf(project).setState(change);

export function usePodcast<Part>(project: Folder, pick: (page: PodcastPage) => Part): Part {
  return useStore(pages.storeOf(project), pick);
}

/** Keeps a state that the main process has told by itself. */
export function hearStatus(project: Folder, status: PodcastStatus): void {
  changePodcast(project, { told: podcastOf(project).told + 1 });
  keepStatus(project, status);
}

/** Keeps a state that was asked for. News can overtake it, and are then the newer ones. */
export async function keepAnswer<Status extends PodcastStatus | null>(
  project: Folder,
  asked: Promise<Status>,
): Promise<Status> {
  const { told } = podcastOf(project);
  const status = await asked;
  if (podcastOf(project).told === told) keepStatus(project, status);
  return status;
}

function keepStatus(project: Folder, status: PodcastStatus | null): void {
  const { known } = podcastOf(project);
  const has = status !== null && status.state !== 'none';
  const runsSince = status?.state === 'running' ? (podcastOf(project).runsSince ?? Date.now()) : undefined;
  changePodcast(project, {
    ...(status?.state === 'done' && { lined: status }),
    status: status ?? { state: 'none' },
    runsSince,
    ...(has !== known && { known: has }),
  });
}

/** Words are written out by themselves, and nothing else can be saved meanwhile: what the person has pressed waits. */
export function untilIdle(project: Folder): Promise<void> {
  const store = pages.storeOf(project);
  return new Promise((settle) => {
    const stop = store.subscribe(look);
    function look() {
      if (store.getState().status?.state === 'running') return;
      stop();
      settle();
    }
    look();
  });
}

export const readStatus = (project: Folder): Promise<PodcastStatus | null> =>
  keepAnswer(project, desktop.podcast.status(project));

export const answerQuestion = (project: Folder, question: Answered, folder: Folder): void =>
  changePodcast(project, { answered: { ...podcastOf(project).answered, [question]: folder } });
