import type { ReferenceInput, ReferenceReading } from '@vantora/studio-contracts/making/references.ts';
import type { ReferenceSource } from '../../frame/hosts/hosts.ts';

/** What is taken from the reference: its editing, its motion, or the series that it belongs to. */
export type Lane = 'copy' | 'motion' | 'series';
/** Who is seen: the person's own takes, or somebody who is made. */
export type Camera = 'copy' | 'avatar';
export type AvatarFrom = 'own' | 'stock' | 'photo';

/** A file on this computer that the film will get. */
export interface DraftFile {
  path: string;
}

export interface ChosenPresenter {
  id: string;
  name: string;
  /** One of the person's avatars. */
  own?: true;
  /** How many looks there are. */
  looks?: number;
  look?: { id: string; name: string };
}

export type Swap =
  | { how: 'upload'; file?: DraftFile }
  | { how: 'type'; text: string }
  /** A picture that is made, for money. */
  | { how: 'generate'; prompt: string };

export const mostLetters = { type: 200, generate: 400 };

/** Everything that the person has settled about a film that follows another one. */
export interface Setup {
  source: ReferenceSource | null;
  /** As typed, until it has become the source. */
  link: string;
  idea: string;
  /** Null: as the reference suggests. */
  lane: Lane | null;
  camera: Camera | null;
  /** Null: the person's own where there are any. */
  avatarFrom: AvatarFrom | null;
  presenter: ChosenPresenter | null;
  takes: DraftFile[];
  avatarImages: DraftFile[];
  assets: DraftFile[];
  /** By the key of a slot; what is not here is left to the agent. */
  swaps: Record<string, Swap>;
  /** Who speaks, where the person has picked somebody. */
  voice: { id: string; name: string } | null;
  /** By question, the chosen option; the others keep their first. */
  answers: Record<string, string>;
}

export const emptySetup: Setup = {
  source: null,
  link: '',
  idea: '',
  lane: null,
  camera: null,
  avatarFrom: null,
  presenter: null,
  takes: [],
  avatarImages: [],
  assets: [],
  swaps: {},
  voice: null,
  answers: {},
};

export interface SwapSlot extends ReferenceInput {
  key: string;
}

/** The same thing keeps its key when the reference is read again. */
export function slotsOf(reading: Pick<ReferenceReading, 'inputs'> | undefined): SwapSlot[] {
  const seen = new Map<string, number>();
  return (reading?.inputs ?? []).map((input) => {
    const name = `${input.kind} ${input.label}`;
    const before = seen.get(name) ?? 0;
    seen.set(name, before + 1);
    return { ...input, key: before ? `${name} ${before + 1}` : name };
  });
}

/** What is known of the source, beside what the person has said. */
export interface SourceFacts {
  /** One of the maker's series; its episodes may have a presenter. */
  series?: { hasPresenter: boolean } | undefined;
  reading?: ReferenceReading | undefined;
}

const suggestedLane = ({ reading, series }: SourceFacts): Lane =>
  series ? 'series' : reading?.kind === 'motion' ? 'motion' : 'copy';

export const laneOf = ({ lane }: Pick<Setup, 'lane'>, facts: SourceFacts): Lane =>
  lane && (lane !== 'series' || facts.series) ? lane : suggestedLane(facts);

/** Whether somebody has to be on camera. */
export const needsCamera = (lane: Lane, { series }: SourceFacts): boolean =>
  lane === 'copy' || (lane === 'series' && series?.hasPresenter === true);

/** Also while nobody knows yet how many there are. */
export const stillNeedsLook = (presenter: ChosenPresenter | null): boolean =>
  presenter?.own === true && presenter.looks !== 1 && !presenter.look;

/** What the film cannot begin without, each with what to say beside it. */
export function missingFields(setup: Setup, facts: SourceFacts): [field: string, sentence: string][] {
  const lane = laneOf(setup, facts);
  const missing: [string, string][] = [];
  if (!setup.source) missing.push(['source', 'Pick a video to continue']);
  if (lane === 'series' && !setup.idea.trim()) missing.push(['topic', 'Say what the episode is about to continue']);
  if (setup.source && needsCamera(lane, facts)) missing.push(...missingOnCamera(setup));
  for (const { key } of slotsOf(facts.reading)) {
    const swap = setup.swaps[key];
    if (swap?.how === 'upload' && !swap.file) missing.push([key, 'Add a file to continue']);
  }
  return missing;
}

function missingOnCamera({ avatarFrom, avatarImages, camera, presenter, takes }: Setup): [string, string][] {
  if (!camera) return [['camera', "Pick who's on camera to continue"]];
  if (camera === 'copy') return takes.length > 0 ? [] : [['takes', 'Add your takes to continue']];
  if (avatarFrom === 'photo')
    return avatarImages.length > 0 ? [] : [['avatar', 'Add a photo of who should present to continue']];
  if (!presenter) return [['presenter', 'Pick a presenter to continue']];
  return stillNeedsLook(presenter) ? [['presenter', 'Pick a look to continue']] : [];
}

/** All files of this computer that it names. */
export const filesIn = ({ assets, avatarImages, source, swaps, takes }: Setup): string[] => [
  ...(source && source.kind !== 'example' ? [source.path] : []),
  ...(source?.kind === 'link' ? source.items : []).map(({ path }) => path),
  ...[...takes, ...avatarImages, ...assets].map(({ path }) => path),
  ...Object.values(swaps).flatMap((swap) => (swap.how === 'upload' && swap.file ? [swap.file.path] : [])),
];

export const nameOfFile = (path: string): string => path.split(/[/\\]/).at(-1)!;
