/*
 * Shape of a file to be viewed: its path, name, address and record.
 */
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

export interface ViewedFile {
  path: ProjectPath;
  name: string;
  /** Where the page reads it. */
  address: string;
  file: ListedMedia;
}
