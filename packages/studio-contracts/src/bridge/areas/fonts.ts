import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const fontsBridge = {
  'fonts:install': call<
    (
      project: Folder,
      family: string,
      weight: string,
      italic: string,
    ) => { path: string; weight: unknown; style: unknown }
  >({ tab: true }),
  'fonts:preview': call<(family: string, text?: string) => unknown>({ tab: true }),
  'fonts:zentrik': call<() => unknown>({ tab: true }),
};
