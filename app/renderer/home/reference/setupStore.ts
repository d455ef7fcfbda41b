import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { create } from 'zustand';
import { keptText } from '../../composer/draft/keptText.ts';
import { checkReferenceDraft } from '../../composer/tools/referenceVideoStart.ts';
import type { ReferenceSource, ReferenceStart } from '../../frame/hosts/hosts.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { draftName, dropFiles, keepFiles } from './draftFiles.ts';
import { exampleNow } from './examples.ts';
import type { VideoFacts } from './grabFrames.ts';
import { readingNow } from './readings.ts';
import {
  type AvatarFrom,
  type Camera,
  type DraftFile,
  emptySetup,
  filesIn,
  laneOf,
  type Setup,
  type SourceFacts,
  type Swap,
} from './setup.ts';

interface SetupState extends Setup {
  /** Of the reference, once its head is loaded. */
  video: VideoFacts | null;
  /** Another reference is looked for; the one there is stays until it is found. */
  changing: boolean;
  /** What the column beside the sheet offers. */
  open: 'reference' | 'camera';
  /** What was missing at the last press, by field; `nudge` counts these presses. */
  missing: ReadonlyMap<string, string>;
  nudge: number;
  /** A link is being fetched: how far it is, in words. */
  fetching: string | null;
  linkError: string | null;
  starting: boolean;
  error: string | null;
}

const atRest = {
  video: null,
  changing: false,
  open: 'reference' as const,
  missing: new Map<string, string>(),
  nudge: 0,
  fetching: null,
  linkError: null,
  starting: false,
  error: null,
};

const kept = keptText('vna-reference-draft', null);

/** What the person has settled of a film that follows another one. It outlives the page and its files' launch. */
export const useSetup = create<SetupState>(() => ({ ...emptySetup, ...atRest }));

const savedFields = Object.keys(emptySetup) as (keyof Setup)[];
const savedOf = (state: Setup) =>
  Object.fromEntries(savedFields.map((field) => [field, state[field]])) as unknown as Setup;

let isRead = false;
useSetup.subscribe((state, before) => {
  if (!isRead || savedFields.every((field) => state[field] === before[field])) return;
  const isEmpty = savedFields.every((field) => JSON.stringify(state[field]) === JSON.stringify(emptySetup[field]));
  kept.write(isEmpty ? null : JSON.stringify(savedOf(state)));
});

async function restore(text: string | null): Promise<void> {
  if (text === null) return;
  const before = useSetup.getState();
  try {
    const saved = { ...emptySetup, ...(JSON.parse(text) as Partial<Setup>) };
    const draft = await checkReferenceDraft(saved);
    const there = new Set(await desktop.assets.draftFiles(draftName));
    const swaps = Object.entries(draft.swaps).filter(
      ([, swap]) => swap.how !== 'upload' || !swap.file || there.has(swap.file.path),
    );
    const now = useSetup.getState();
    const typedSince = savedFields.filter((field) => now[field] !== before[field]);
    useSetup.setState({
      ...savedOf(draft),
      // Which examples there are may not be known yet.
      ...(saved.source?.kind === 'example' && { source: saved.source }),
      swaps: Object.fromEntries(swaps),
      ...Object.fromEntries(typedSince.map((field) => [field, now[field]])),
      open: draft.source && draft.camera ? 'camera' : 'reference',
    });
  } catch (failure) {
    console.warn('[reference draft]', failure);
  }
}

/** Reads what was begun earlier; whatever opens the way waits for it. */
export const setupRead: Promise<void> = restore(kept.read()).finally(() => (isRead = true));
kept.onLater((text) => void setupRead.then(() => restore(text)));

export const factsOf = (source: ReferenceSource | null): SourceFacts => {
  const example = source?.kind === 'example' ? exampleNow(source.id) : undefined;
  return {
    reading: readingNow(source),
    ...(example?.isSeries && {
      series: { hasPresenter: example.reading?.inputs.some(({ kind }) => kind === 'person') === true },
    }),
  };
};

const untold = { missing: atRest.missing, nudge: 0, error: null };

/** As the maker tells of an example; of others nothing is known before their head is read. */
function shownOf(source: ReferenceSource): VideoFacts | null {
  const { ratio, seconds } = (source.kind === 'example' && exampleNow(source.id)) || {};
  if (!ratio || !seconds) return null;
  return { seconds, shape: ratio === 1 ? 'square' : ratio > 1 ? 'landscape' : 'portrait' };
}

/** Files that another choice has replaced, and that nothing else names, go. */
function change(next: Partial<SetupState>): void {
  const before = filesIn(useSetup.getState());
  useSetup.setState({ ...untold, ...next });
  const now = new Set(filesIn(useSetup.getState()));
  dropFiles(before.filter((path) => !now.has(path)));
}

export const setupActions = {
  change,
  /** The choices for one reference mean nothing for another. */
  follow(source: ReferenceSource): void {
    const { camera } = useSetup.getState();
    const facts = factsOf(source);
    const asksCamera = !camera && laneOf({ lane: null }, facts) !== 'motion';
    change({
      ...{
        source,
        video: shownOf(source),
        link: '',
        linkError: null,
        changing: false,
        lane: null,
        swaps: {},
        answers: {},
      },
      ...(asksCamera && { open: 'camera' }),
    });
  },
  seekAnother: () => useSetup.setState({ changing: true, open: 'reference', linkError: null }),
  keepThisOne: () => useSetup.setState({ changing: false, linkError: null, link: '' }),
  choose(camera: Camera, avatarFrom: AvatarFrom | null = null): void {
    const before = useSetup.getState();
    if (before.camera !== camera) track(`reference_video_choice_taken:${camera}`);
    change({ camera, avatarFrom });
  },
  swap(key: string, swap: Swap | null): void {
    const { [key]: _before, ...others } = useSetup.getState().swaps;
    change({ swaps: swap ? { ...others, [key]: swap } : others });
  },
  async add(field: 'takes' | 'avatarImages' | 'assets', files: readonly File[]): Promise<void> {
    await take(files, (added) => {
      const known = useSetup.getState()[field];
      const fresh = added.filter(({ path }) => !known.some((one) => one.path === path));
      change({ [field]: [...known, ...fresh] });
    });
  },
  remove(field: 'takes' | 'avatarImages' | 'assets', path: string): void {
    change({ [field]: useSetup.getState()[field].filter((one) => one.path !== path) });
  },
  /** The first video among them is what the film follows. */
  async followFile(files: readonly File[]): Promise<void> {
    if (files.length === 0) return;
    const video = files.find(({ name }) => isReferenceVideo(name));
    if (!video) return useSetup.setState({ linkError: 'That one isn’t a video. Choose an MP4, MOV or WebM.' });
    await take([video], async ([file]) => {
      const { path } = file!;
      try {
        await desktop.assets.checkReference(path);
        setupActions.follow({ kind: 'file', path });
      } catch (failure) {
        dropFiles([path]);
        useSetup.setState({ linkError: failureSentence(failure) });
      }
    });
  },
};

const coming = new Set<Promise<void>>();
/** Settles when all that was added is there, or has failed to come. */
export const allCame = (): Promise<unknown> => Promise.allSettled(coming);
export async function expectArrival(arrival: Promise<void>): Promise<void> {
  coming.add(arrival);
  await arrival.finally(() => coming.delete(arrival));
}

/** What cannot be kept is told where the film is set going. */
export async function take(files: readonly File[], use: (kept: DraftFile[]) => void | Promise<void>): Promise<void> {
  if (files.length === 0 || useSetup.getState().starting) return;
  const tell = (failure: unknown) => useSetup.setState({ error: failureSentence(failure) });
  await expectArrival(keepFiles(files).then(use, tell));
}

export const referenceTypes = '.mp4,.mov,.webm';
const isReferenceVideo = (name: string) => /\.(?:mp4|mov|webm)$/i.test(name);

/** Files that are dropped beside everything: what is still wanted of them. */
export async function takeDropped(files: readonly File[]): Promise<void> {
  if (files.length === 0) return;
  const { avatarFrom, camera, changing, source } = useSetup.getState();
  if (!source || changing) return setupActions.followFile(files);
  const isCopy = laneOf(useSetup.getState(), factsOf(source)) === 'copy';
  const videos = files.filter(({ name }) => kindOf(name) === 'video');
  const others = files.filter((file) => !videos.includes(file));
  if (isCopy && camera === 'avatar' && avatarFrom === 'photo') return setupActions.add('avatarImages', others);
  if (isCopy && camera !== 'avatar' && videos.length > 0) {
    setupActions.choose('copy');
    useSetup.setState({ open: 'camera' });
    await setupActions.add('takes', videos);
    return setupActions.add('assets', others);
  }
  return setupActions.add('assets', files);
}

/** Somebody begins from elsewhere: what they bring takes the place of what is there. */
export async function beginWith({ idea, link, source }: ReferenceStart): Promise<void> {
  await setupRead;
  if (idea) change({ idea });
  if (source) setupActions.follow(source);
  else if (link) useSetup.setState({ link, changing: useSetup.getState().source !== null, open: 'reference' });
}

/** The film has begun: its files are in the project. */
export function clearSetup(): void {
  change({ ...emptySetup, ...atRest });
}
