import {
  isDeclined,
  NOT_UPLOADED,
  type ReviewStatus,
  type UploadStep,
  type VersionFiles,
} from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { ProjectSync } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { failureSentence, track } from '../frame/reports.ts';
import { isStoryboardReady } from './createLink.ts';
import type { Share } from './createShare.ts';
import { isCurrentVideo } from './exportCheck.ts';
import { listenFor } from './listenFor.ts';
import { syncFirst } from './syncFirst.ts';

type Step = 'sending' | 'rendering' | 'adding' | 'inviting';
/** As the person sees them. */
export type ShownStep = 'upload' | 'render' | 'page';

const shownStep: Record<Step, ShownStep> = { sending: 'upload', rendering: 'render', adding: 'page', inviting: 'page' };

export interface UpdaterState {
  step: Step | null;
  stepSince: Epoch;
  /** Of the last run, until the next one begins. */
  failed: { step: ShownStep; sentence: string } | null;
  /** The project and its copy in the cloud have both changed: the person has to choose first. */
  conflict: boolean;
  /** Changes that this run sends. */
  sent: number;
  /** The link shows the storyboard, without a video. */
  storyboardLink: boolean;
  /** As the person wanted it for this run; a retry wants the same. */
  files: VersionFiles | undefined;
}

/** `handed-over`: the sync panel has opened in the place of this one. */
export type Outcome = 'done' | 'stopped' | 'handed-over';

/** Makes the video that a share page shows. */
interface Renderer {
  /** Answers the export's id; nothing when it was not started. */
  start: () => Promise<string | undefined>;
}

interface Neighbours {
  sync: () => ProjectSync | null;
  renderer: () => Renderer | null;
  handOver: () => void;
}

interface Wish {
  /** For a project without a link: makes it, and answers why not. */
  create?: () => Promise<string | null>;
  storyboardOnly?: boolean;
  /** A video, also on a page that shows the storyboard so far. */
  addVideo?: boolean;
  /** The project's files have to go with the video, or must not. */
  files?: VersionFiles | undefined;
}

const notAdded = 'The video didn’t reach your share page. Try again.';

/**
 * Brings a project's share page up to date with one press: sends its changes to the cloud, renders the film as it is now
 * and puts it on the page. What is done already is left out.
 */
export function createUpdater(share: Share, { sync, renderer, handOver }: Neighbours) {
  const { project } = share;
  const rest: UpdaterState = {
    step: null,
    stepSince: 0,
    failed: null,
    conflict: false,
    sent: 0,
    storyboardLink: false,
    files: undefined,
  };
  const store = createStore<UpdaterState>(() => rest);
  let running: AbortSignal | undefined;

  const begin = (step: Step) => store.setState({ step, stepSince: Date.now() });
  function fail(sentence: string, step = shownStep[store.getState().step ?? 'sending']): 'stopped' {
    if (!isDeclined(sentence)) store.setState({ failed: { step, sentence } });
    return 'stopped';
  }

  /** One run at a time; it ends with the screen, and when somebody else signs in. */
  async function guarded(work: (signal: AbortSignal) => Promise<Outcome>): Promise<Outcome> {
    if ((running && !running.aborted) || share.now().running) return 'stopped';
    const signal = (running = share.signal());
    store.setState(rest);
    try {
      const outcome = await work(signal);
      return signal.aborted ? 'stopped' : outcome;
    } catch (failure) {
      return signal.aborted ? 'stopped' : fail(failureSentence(failure));
    } finally {
      if (running === signal) {
        running = undefined;
        store.setState(signal.aborted ? rest : { step: null });
      }
    }
  }

  async function chain(signal: AbortSignal, { create, storyboardOnly = false, addVideo = false, files }: Wish) {
    store.setState({ files });
    // A video that goes alone needs nothing of the project's copy in the cloud.
    const first = await syncFirst(files === 'none' ? null : sync(), {
      sending: (sent) => {
        store.setState({ sent });
        begin('sending');
      },
    });
    if (signal.aborted) return 'stopped';
    if (first.at === 'conflict') store.setState({ conflict: true });
    if (first.at === 'refused') return fail(first.sentence, 'upload');
    if (first.at === 'opened') handOver();
    if (first.at !== 'ready') return first.at === 'opened' ? 'handed-over' : 'stopped';

    const status = share.now().status?.url ? await desktop.review.status(project) : share.now().status;
    if (signal.aborted) return 'stopped';
    if (status?.version?.last?.current || (!status?.url && !create)) return 'done';
    if (!status?.url && create) {
      const isReady = await isStoryboardReady(project);
      if (signal.aborted) return 'stopped';
      if (isReady || storyboardOnly) return storyboardLink(signal, isReady, create);
    }

    if (status?.storyboard && !status.version?.last && !addVideo) {
      if (first.sent) track('share_storyboard:updated');
      return 'done';
    }
    const last = await desktop.render.lastExport(project);
    if (signal.aborted) return 'stopped';
    if (!isCurrentVideo(last) && !(await render(signal))) return 'stopped';

    begin('adding');
    const refused = status?.url
      ? await addVersion(signal, files)
      : ((await create?.()) ?? (await firstVersion(signal)));
    if (signal.aborted) return 'stopped';
    return refused === null ? 'done' : fail(refused);
  }

  async function storyboardLink(signal: AbortSignal, isReady: boolean, create: () => Promise<string | null>) {
    store.setState({ storyboardLink: true });
    begin('adding');
    if (!isReady) return fail("The synced storyboard isn't ready to share. Check Sync and try again.");
    const refused = await create();
    if (refused !== null) return fail(refused);
    if (!signal.aborted) track('share_storyboard:created');
    return 'done' as const;
  }

  /** Whether there is a video of the film as it is now. */
  async function render(signal: AbortSignal): Promise<boolean> {
    begin('rendering');
    const ended = new Map<string, Parameters<Parameters<typeof desktop.renders.onEnded>[0]>[0]>();
    let id: string | undefined;
    // One that ends before its start is answered counts as well.
    const end = listenFor(desktop.renders.onEnded, signal, (told) => {
      if (told.projectPath === project) ended.set(told.id, told);
      return id !== undefined && ended.has(id);
    });
    try {
      id = await renderer()?.start();
      if (!id) return fail('The video could not be started. Try again.') !== 'stopped';
      if (!ended.has(id)) await end.come;
      if (signal.aborted) return false;
      const { cancelled, complete, error } = ended.get(id)!;
      if (cancelled) return false;
      if (!complete) return fail(error ?? 'The video could not be rendered. Try again.') !== 'stopped';
      const isCurrent = isCurrentVideo(await desktop.render.lastExport(project));
      if (!isCurrent) fail('The project changed while it was rendered. Render it again to share it as it is now.');
      return isCurrent;
    } finally {
      end.stop();
    }
  }

  const uploadEnd = (signal: AbortSignal) =>
    listenFor(desktop.review.onProgress, signal, (told) => told.projectPath === project && isOver(told));
  const isOver = ({ exporting, thumbnail }: { exporting: UploadStep | null; thumbnail?: true }) =>
    exporting === null && !thumbnail;

  /** Null once the new video is on the page, else why not. */
  async function addVersion(signal: AbortSignal, files?: VersionFiles): Promise<string | null> {
    const end = uploadEnd(signal);
    try {
      let refused = notAdded;
      const status = await share.run(() => desktop.review.addVersion(project, files), {
        onFailure: (sentence) => (refused = sentence || notAdded),
      });
      if (!status) return refused;
      return await settled(status, end.come);
    } finally {
      end.stop();
    }
  }

  /** The link of a new page is good for something once its video can be watched. */
  async function firstVersion(signal: AbortSignal): Promise<string | null> {
    const end = uploadEnd(signal);
    try {
      const status = await desktop.review.status(project);
      return status?.version?.exporting ? await settled(status, end.come) : null;
    } finally {
      end.stop();
    }
  }

  async function settled(status: ReviewStatus, end: Promise<unknown>): Promise<string | null> {
    if (status.version?.exporting) await end;
    const account = share.signal();
    const read = await desktop.review.status(project);
    if (!account.aborted) share.set({ status: read });
    const { version } = read ?? {};
    if (version?.last?.current && !version.failure && !version.exporting) return null;
    // Where no upload has begun, the person did not want it.
    return version?.failure ?? (status.version?.exporting ? notAdded : NOT_UPLOADED);
  }

  return {
    store,
    /** `after` is the last step: it invites. */
    update: (after?: (signal: AbortSignal) => Promise<void>, wish: Wish = {}) =>
      guarded(async (signal) => {
        const outcome = await chain(signal, wish);
        if (outcome !== 'done' || signal.aborted || !after) return outcome;
        begin('inviting');
        await after(signal);
        return outcome;
      }),
    firstShare: (create: () => Promise<string | null>, storyboardOnly = false) =>
      guarded((signal) => chain(signal, { create, storyboardOnly })),
  };
}

export type Updater = ReturnType<typeof createUpdater>;
