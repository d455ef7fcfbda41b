/*
 * Builds the lists of steps, button labels and hints that the share panel can show for a first
 * link, an update and a conflict. The first two take a run, with the step in progress and the one
 * that failed, and pass each shown step through `stateOf`, which decides its state; titles,
 * details and percents follow from that. The lists for a conflict and for the choice after it have
 * fixed states instead. Nothing here starts or changes a run.
 */
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { ConflictChoice, VersionSender } from '@vantora/studio-contracts/sync/projectSync.ts';
import { systemWords } from '../frame/platform.ts';
import type { ShownStep, UpdaterState } from './createUpdater.ts';
import { changesCount } from './sharePage.ts';
import type { RenderPlace } from './shareRecords.ts';

/** One of the steps that put a film on its share page. */
export interface ShareStep {
  /** `wait`: for the person. */
  state: 'todo' | 'doing' | 'done' | 'bad' | 'wait';
  title: string;
  detail: string;
  percent: number | null;
  /** Where the video is rendered can be changed here. */
  hasPlace?: boolean;
}

type Percents = Record<ShownStep, number | null>;
type Run = Pick<UpdaterState, 'step' | 'failed'>;

/**
 * The order in which the steps run. `stateOf` and `updateSteps` compare positions in it to tell
 * what lies behind the current step, so moving an entry changes which steps count as done.
 */
const order: ShownStep[] = ['upload', 'render', 'page'];
/**
 * Maps the step of a run to the step that is shown. Inviting has no row of its own and counts as
 * part of the page.
 */
const runsIn = { sending: 'upload', rendering: 'render', adding: 'page', inviting: 'page' } as const;

/**
 * A failure wins over a running step, and a running step wins over `isDone`, so a video that is
 * rendered once more shows as doing. While the run is at `adding`, the page is doing, and upload
 * and render, which come earlier in `order`, are done even if `isDone` is false.
 */
function stateOf(shown: ShownStep, { failed, step }: Run, isDone: boolean): ShareStep['state'] {
  if (failed?.step === shown) return 'bad';
  const running = step && runsIn[step];
  if (running === shown) return 'doing';
  return isDone || (running && order.indexOf(running) > order.indexOf(shown)) ? 'done' : 'todo';
}

export const rendersOn = (place: RenderPlace) =>
  place === 'cloud' ? 'Renders in the cloud' : `Renders on this ${systemWords.computer}`;

export interface FirstShare {
  run: Run;
  /** Null for a project that does not sync: there is nothing to upload before the video. */
  uploaded: boolean | null;
  rendered: boolean;
  /** The link will show the storyboard. */
  storyboard: boolean;
  place: RenderPlace;
  workspace: string | undefined;
  percents: Percents;
  /** How far the video is on its way to the page. */
  uploading: string | undefined;
}

/**
 * Leaves out the steps that do not apply: no upload for a project that does not sync, no render
 * where the link shows the storyboard. The page step is there in each case, so the list has one to
 * three entries.
 */
export function firstShareSteps(share: FirstShare): ShareStep[] {
  const { percents, place, rendered, run, storyboard, uploaded } = share;
  const synced = `Synced to ${share.workspace ?? 'your workspace'}`;
  // The three titles are for done, failed and anything else; the two details are for done and not
  // done. A failed step shows the sentence of the failure instead.
  const step = (
    shown: ShownStep,
    isDone: boolean,
    [done, bad, otherwise]: [string, string, string],
    details: [string, string],
  ): ShareStep => {
    // `bad` comes back only when `run.failed` names this very step, which is what lets the detail
    // below read `run.failed!`.
    const state = stateOf(shown, run, isDone);
    return {
      state,
      title: state === 'done' ? done : state === 'bad' ? bad : otherwise,
      detail: state === 'bad' ? run.failed!.sentence : details[state === 'done' ? 0 : 1],
      percent: state === 'doing' ? percents[shown] : null,
      hasPlace: shown === 'render' && state === 'todo',
    };
  };
  return [
    ...(uploaded === null
      ? []
      : [
          step(
            'upload',
            uploaded,
            ['Project is in the cloud', 'Couldn’t upload the project', 'Upload the project'],
            [synced, `${synced}, so editors and your other computers can open it`],
          ),
        ]),
    ...(storyboard
      ? []
      : [
          step(
            'render',
            rendered,
            ['Video rendered', 'Couldn’t render the video', 'Render the video'],
            ['Ready for your link', rendersOn(place)],
          ),
        ]),
    step(
      'page',
      false,
      ['Get your link', 'Couldn’t make the link', 'Get your link'],
      ['Copied for you when it’s ready', share.uploading ?? 'Copied for you when it’s ready'],
    ),
  ];
}

interface Press {
  label: string;
  icon: IconName;
}

const retryLabels: Record<ShownStep, string> = {
  upload: 'Try uploading again',
  render: 'Try rendering again',
  page: 'Try again',
};

/**
 * Names the first thing the press will do. An unsynced public project gets "Upload & create public
 * review link", even when its video has to be rendered too; the hint lists both.
 */
export function firstSharePress(
  { run: { failed }, rendered, storyboard, uploaded }: FirstShare,
  isPublic: boolean,
): Press {
  if (failed) return { label: retryLabels[failed.step], icon: 'rerun' };
  const link = isPublic ? 'public review link' : 'review link';
  // Compared with false on purpose: null means that the project does not sync, and must not offer
  // an upload.
  if (uploaded === false) return { label: `Upload & create ${link}`, icon: 'cloudUp' };
  if (!rendered && !storyboard) return { label: `Render & create ${link}`, icon: 'link' };
  return { label: `Create ${link}`, icon: 'link' };
}

/**
 * For an unsynced project without a video and with the cloud chosen: "Uploads the project, renders
 * in the cloud, then copies your link".
 */
export function firstShareHint({ place, rendered, storyboard, uploaded }: FirstShare): string {
  const steps = [
    ...(uploaded === false ? ['uploads the project'] : []),
    ...(rendered || storyboard
      ? []
      : [place === 'cloud' ? 'renders in the cloud' : `renders on this ${systemWords.computer}`]),
  ].join(', ');
  // Without this the sentence would begin with ", then" when nothing has to be uploaded or
  // rendered.
  if (!steps) return 'Makes your link and copies it for you';
  return `${steps.charAt(0).toUpperCase()}${steps.slice(1)}, then copies your link`;
}

/** The steps of a page that is brought up to date. */
export function updateSteps(run: Run & { sent: number }, place: RenderPlace, percents: Percents): ShareStep[] {
  // `stateOf` does not answer `wait`, so the table has no words for it; the empty title below only
  // satisfies the type.
  const titles: Record<ShownStep, Record<Exclude<ShareStep['state'], 'wait'>, string>> = {
    upload: {
      todo: 'Upload your changes',
      doing: 'Uploading your changes',
      done: 'Changes uploaded',
      bad: 'Couldn’t upload your changes',
    },
    render: {
      todo: 'Render the new version',
      doing: 'Rendering the new version',
      done: 'New version rendered',
      bad: 'Couldn’t render the new version',
    },
    page: {
      todo: 'Update your share page',
      doing: 'Update your share page',
      done: 'Update your share page',
      bad: 'Couldn’t update your share page',
    },
  };
  const details: Record<ShownStep, (isDoing: boolean) => string> = {
    upload: () => (run.sent > 0 ? changesCount(run.sent) : 'Already in the cloud'),
    render: (isDoing) => (isDoing ? 'People still see the current one' : rendersOn(place)),
    page: () => 'The link stays the same',
  };
  return order.map((shown) => {
    // Before the step that runs or failed everything is done.
    const reached = run.failed?.step ?? (run.step ? runsIn[run.step] : 'upload');
    const state = stateOf(shown, run, order.indexOf(shown) < order.indexOf(reached));
    return {
      state,
      title: state === 'wait' ? '' : titles[shown][state],
      detail: state === 'bad' ? run.failed!.sentence : details[shown](state === 'doing'),
      percent: state === 'doing' ? percents[shown] : null,
      hasPlace: shown === 'render' && state === 'todo',
    };
  });
}

/**
 * Falls back to the plain "Try again" when no failed step is known.
 */
export const updateRetry = ({ failed }: Run): string => retryLabels[failed?.step ?? 'page'];

/** What is left to do after both sides changed and the person has chosen. */
export function choiceSteps(keep: ConflictChoice['keep'], isRendered: boolean, place: RenderPlace): ShareStep[] {
  // `chosen` is declared further down, which works because it is read when the function is called,
  // after the module has loaded.
  const [title, detail] = chosen[keep];
  return [
    { state: 'done', title, detail, percent: null },
    {
      state: isRendered ? 'done' : 'todo',
      title: isRendered ? 'New version rendered' : 'Render the new version',
      detail: isRendered ? '' : rendersOn(place),
      percent: null,
      hasPlace: !isRendered,
    },
    { state: 'todo', title: 'Update your share page', detail: 'The link stays the same', percent: null },
  ];
}

const chosen: Record<ConflictChoice['keep'], [title: string, detail: string]> = {
  mine: ['You kept your version', 'The other one is among the project’s earlier versions'],
  theirs: ['You took the other version', 'Yours is kept in Zentrik'],
  combine: ['Both versions are one now', 'Play the film through before people see it'],
  copy: ['Your version is a copy now', 'This project has the other one'],
};

/** Somebody's name inside a sentence. */
export const senderName = (sender: VersionSender): string =>
  sender.at === 'named' ? sender.name : sender.at === 'you' ? 'your other computer' : 'someone';

/**
 * The names from `senderName` may begin in lower case, as in "someone", and need this at the start
 * of a sentence.
 */
export const atStart = (words: string): string => words.charAt(0).toUpperCase() + words.slice(1);

interface Conflict {
  sender: VersionSender;
  toSend: number;
  /** "2 h ago"; empty where that is not known. */
  sentAgo: string;
  /** It came up while the page was being updated. */
  duringUpdate: boolean;
}

export function conflictSteps({ duringUpdate, sender, sentAgo, toSend }: Conflict): ShareStep[] {
  const name = senderName(sender);
  // An empty `sentAgo` adds nothing, not even the space before it, so the full stop follows the
  // word directly.
  const sent = `sent a version${sentAgo && ` ${sentAgo}`}`;
  const step = (state: ShareStep['state'], title: string, detail: string) => ({ state, title, detail, percent: null });
  const both = toSend > 0 ? `You have ${changesCount(toSend)}; ${name} ${sent}` : `${atStart(name)} ${sent}`;
  return [
    duringUpdate
      ? step(
          'wait',
          `${atStart(name)} changed it too`,
          `${atStart(name)} sent a version while you were editing. Choose what to keep first.`,
        )
      : step('wait', `You and ${name} both changed it`, `${both}. Choose what to keep, then update.`),
    step('todo', 'Render the new version', duringUpdate ? 'Waits for your choice' : ''),
    step('todo', 'Update your share page', 'The link stays the same'),
  ];
}
