import type { ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { RenderOptions } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';

/** What is to be exported, as its asker settled it. */
export interface RenderOrder {
  options: Omit<RenderOptions, 'jobId' | 'outputPath'>;
  /** Remembered, so that the next export starts from them. */
  settings: ExportChoices;
  label: string;
  /** The saved file's name, without number and ending. */
  name: string;
  film: Size & { seconds: Seconds | null };
  /** How large its pictures are. */
  size: Size;
  /** How many files of it are wanted; one when left out. */
  files?: number;
  cloud?: true;
  /** It is rendered though an earlier render of the project may still be under way in the cloud, and charged. */
  replacesPending?: true;
  /** It goes on with a render of the cloud. `film`: the state of the project that it shows. */
  collects?: { key: string; film: string };
}
