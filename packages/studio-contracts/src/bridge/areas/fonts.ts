/*
 * Installs one face of a family for a project, previews a family and lists names. An installed
 * face answers with its own weight and style beside its path.
 */
import type { Folder, ProjectPath } from '../../units.ts';
import { call } from '../entry.ts';

export const fontsBridge = {
  'fonts:install': call<
    (
      project: Folder,
      family: string,
      weight: number,
      italic: boolean,
    ) => { path: ProjectPath; weight: number; style: 'normal' | 'italic' }
  >({ tab: true }),
  /** A `data:` address. */
  'fonts:preview': call<(family: string, text?: string) => string | null>({ tab: true }),
  'fonts:zentrik': call<() => string[]>({ tab: true }),
};
