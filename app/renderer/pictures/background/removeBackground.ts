import { costWords } from '@vantora/studio-contracts/account/credits.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { signInFor } from '../../account/signInFor.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { noticeChannel, progressNotice } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { failureSentence } from '../../frame/reports.ts';
import { beginCanvasJob } from '../../studio/canvasJobs.ts';
import { timeText } from '../timeText.ts';

/** The element that is to show the result. */
interface ClipTarget {
  file: ProjectPath;
  vnaId: string;
  selector?: string;
}

interface Removal {
  project: Folder;
  file: ProjectPath;
  /** Null: the whole file, as a new one of the project. */
  target: ClipTarget | null;
}

/** How it stands with a file; what went wrong stays until the next removal begins. */
interface RemovalState {
  running: number;
  percent: number;
  failure?: string;
}

const none: RemovalState = { running: 0, percent: 0 };
const useRemovals = create<Readonly<Record<string, RemovalState>>>(() => ({}));
const keyOf = (project: Folder, file: ProjectPath) => `${project}/${file}`;
const calledOff = new Set<string>();
/** Clips that are worked on. */
const clips = new Set<string>();

export const useRemoval = (project: Folder, file: ProjectPath): RemovalState =>
  useRemovals((removals) => removals[keyOf(project, file)] ?? none);
export const useIsRemoving = (project: Folder, file: ProjectPath): boolean => useRemoval(project, file).running > 0;

/** Of one file, they stop together. */
export function cancelRemoval(project: Folder, file: ProjectPath): void {
  calledOff.add(keyOf(project, file));
  void desktop.media.cancelRemoveBackground(project, file);
}

const { showNotice, dismissNotice } = noticeChannel('media');
const CANCELLED = 'The background stays. Nothing was changed.';

/** Takes the background out of a video; one for the whole file at a time. */
export async function removeBackground({ project, file, target }: Removal, cloud: boolean): Promise<void> {
  const key = keyOf(project, file);
  const state = () => useRemovals.getState()[key] ?? none;
  const { running } = state();
  if (!target && running > 0) return;
  if (cloud && !(await mayPay({ project, file, target }))) return;
  const clip = target && `${key}\0${target.file}\0${target.vnaId}`;
  if (clip && clips.has(clip)) return showNotice('The background of this clip is being removed already.');
  if (clip) clips.add(clip);
  dismissNotice(CANCELLED);
  useRemovals.setState({ [key]: { running: running + 1, percent: 0 } });
  const name = file.slice(file.lastIndexOf('/') + 1);
  const words = `Removing the background of ${name}`;
  const cancel = () => cancelRemoval(project, file);
  // A clip of the film is worked on there, a file of the media anywhere.
  const progress = target ? beginCanvasJob(project, `${words}…`, cancel) : progressNotice('media', `${words}…`, cancel);
  const stop = desktop.media.onRemoveBackgroundProgress((event) => {
    if (event.projectPath !== project || event.relPath !== file) return;
    const left = event.secondsLeft === undefined ? '' : ` · ${timeText(event.secondsLeft)} left`;
    useRemovals.setState({ [key]: { ...state(), percent: event.percent } });
    progress.update(`${words}… ${Math.round(event.percent)}%${left}`);
  });
  try {
    const { path } = await desktop.media.removeBackground(project, file, target, { cloud });
    const made = path.slice(path.lastIndexOf('/') + 1);
    progress.end({
      message: target ? 'The clip has no background any more' : `${made} is with your media, without its background`,
    });
  } catch (failure) {
    if (calledOff.has(key)) progress.end({ message: CANCELLED });
    else {
      const sentence = failureSentence(failure, "Couldn't remove the background");
      useRemovals.setState({ [key]: { ...state(), failure: sentence } });
      progress.end({ tone: 'error', message: sentence });
    }
  } finally {
    stop();
    if (clip) clips.delete(clip);
    useRemovals.setState({ [key]: { ...state(), running: state().running - 1, percent: 0 } });
    if (state().running === 0) calledOff.delete(key);
  }
}

type RemovalPlan = Awaited<ReturnType<typeof desktop.media.removeBackgroundPlan>>;

/** More than this is worth a question. */
const LONG: Seconds = 180;

export interface RemovalChoice {
  label: string;
  /** What it takes. */
  fact?: string;
  cloud: boolean;
}

/** The ways to remove a background, the best first. Null: the plan could not be read, and this computer can try. */
export function removalChoices(plan: RemovalPlan | null): RemovalChoice[] {
  const local = { label: `Remove background on this ${systemWords.computer}`, cloud: false };
  if (!plan) return [{ ...local, fact: 'free' }];
  const time = plan.local ? timeText(plan.local.high, plan.local.low) : undefined;
  const here = time === undefined ? [] : [{ ...local, fact: `free, ${time}` }];
  const service = { label: 'Remove background with Zentrik', fact: priceOf(plan), cloud: true };
  if (plan.cloud) return [service, ...here];
  // Who cannot use it yet hears of it where it would help.
  if (plan.need && isSlow(plan)) return [...here, service];
  return time === undefined ? [] : [{ label: 'Remove background', fact: time, cloud: false }];
}

const isSlow = ({ local }: RemovalPlan) => local === null || local.high > LONG;
const priceOf = ({ credits = 0, onPlan = true }: RemovalPlan) => costWords(credits, onPlan ? 'plan' : 'key');

/** Begins at once, unless it takes long here and there is a quicker way. What costs is told before. */
export async function offerRemoval(removal: Removal): Promise<void> {
  const { project, file, target } = removal;
  const plan = await desktop.media.removeBackgroundPlan(project, file, target ?? undefined).catch(() => null);
  if (!plan || !isSlow(plan) || !(plan.cloud || plan.need)) return removeBackground(removal, false);
  const go = (cloud: boolean) => (dismiss: () => void) => {
    dismiss();
    void removeBackground(removal, cloud);
  };
  const how = { untilDismissed: true };
  if (plan.local === null)
    return showNotice(
      'Zentrik can remove this background.',
      'info',
      { label: `Remove it (${priceOf(plan)})`, run: go(true) },
      how,
    );
  showNotice(
    `Removing the background here takes ${timeText(plan.local.high, plan.local.low)}.`,
    'info',
    { label: 'Remove here', run: go(false) },
    { ...how, secondary: { label: `Use Zentrik (${priceOf(plan)})`, run: go(true) } },
  );
}

/** Asks for the account, or for a key, that the service lacks. */
async function mayPay({ file, project, target }: Removal): Promise<boolean> {
  if (!(await signInFor('remove this background'))) return false;
  const plan = await desktop.media.removeBackgroundPlan(project, file, target ?? undefined);
  if (!plan.need || plan.need === 'sign-in') return true;
  openKeyAsk({ from: 'removal', goOn: false });
  return false;
}
