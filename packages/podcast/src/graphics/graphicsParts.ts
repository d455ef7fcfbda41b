import type { FaceEngine } from '@vantora/footage/faces/faceEngine.ts';
import type { Removed } from '@vantora/pictures/removals.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { GraphicsBuild } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Folder, ProjectPath, Seconds, Size, Span } from '@vantora/studio-contracts/units.ts';
import type { PodcastRuns } from '../podcastRuns.ts';

/** An item of the catalogue, as a graphic can be made of it. */
export interface GraphicItem {
  item: string;
  title: string;
  file: ProjectPath;
  seconds: Seconds;
  vars: { id: string; type: string; label: string; default: unknown }[];
  /** A picture of it on this computer. */
  still: string | null;
}

/** Runs `work` as a change of the project's files; it answers which. */
export type ChangeFiles = (paths: readonly ProjectPath[], work: () => Promise<ProjectPath[]>) => Promise<unknown>;

export interface GraphicsParts {
  runs: Pick<PodcastRuns, 'assertIdle' | 'hold'>;
  faces: Pick<FaceEngine, 'lookAt' | 'lookAlong'>;
  /** The names of Who's who; unknown without it. */
  peopleOf: (project: Folder) => Promise<string[] | undefined>;
  /** The brand that the project follows; null: none. Undefined while that cannot be told. */
  kitOf: (project: Folder) => Promise<BrandKit | null | undefined>;
  /** The family is put into films wherever they are shown. */
  knowsFont: (family: string) => Promise<boolean>;
  /** Items that fit as graphics. */
  catalog: () => Promise<GraphicItem[]>;
  /** Copies an item into the project; answers what was written. */
  addItem: (project: Folder, item: string) => Promise<ProjectPath[]>;
  /** Empty where they cannot be had. */
  moments: () => Promise<Moment[]>;
  /** Puts a Moment's code beside the film; answers the folder. Missing where none can be had. */
  fetchMoment?: (project: Folder, moment: Moment) => Promise<ProjectPath>;
  removeBackground: (project: Folder, asset: ProjectPath, span: Span, signal: AbortSignal) => Promise<Removed>;
  takeStills: (project: Folder, times: readonly Seconds[], size: Size) => Promise<Uint8Array[]>;
  tellBuild: (project: Folder, progress: GraphicsBuild | null) => void;
}
