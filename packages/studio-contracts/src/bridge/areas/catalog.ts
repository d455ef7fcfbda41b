import type { OneUndo } from '../../media/importRecords.ts';
import type { Folder, ProjectPath, Seconds } from '../../units.ts';
import { call } from '../entry.ts';

export interface CatalogItem {
  name: string;
  title: string;
  /** "block", "component" … */
  type: string;
  tags: string[];
  description?: string;
  /** Of a block. */
  duration?: Seconds;
  /** The key of its picture, once there is one. */
  still?: string;
  [detail: string]: unknown;
}

export const catalogBridge = {
  'catalog:list': call<() => CatalogItem[]>({ tab: true }),
  'catalog:installed': call<(project: Folder) => CatalogItem[]>({ tab: true }),
  'catalog:targets': call<(project: Folder) => { name: string; target: string; compositionId: string }[]>({
    tab: true,
  }),
  /**
   * One step of the history; with `undo`, a part of the edit that puts it into the film. `target`: the item's own page.
   * `snippet`: a block's HTML.
   */
  'catalog:add': call<
    (
      project: Folder,
      item: string,
      undo?: OneUndo,
    ) => { title: string; tags: string[]; written: ProjectPath[]; target: ProjectPath; snippet?: string }
  >({ tab: true }),
  'catalog:still': call<(item: string) => string | null>({ tab: true }),
  'catalog:preview': call<(item: string) => Record<string, unknown>>({ tab: true }),
  /** Which previews play on the calling page now. */
  'catalog:playing': call<(items: string[]) => void>({ tab: true }),
};
