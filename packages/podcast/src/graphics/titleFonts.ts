import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

const titleFonts = ['Anton-Regular', 'InterTight-900', 'InstrumentSerif-Italic'] as const;

/** The fonts that titles of clips are set in, as `data:` addresses; null for a name that is none of them. */
export function createTitleFonts(resources: Folder) {
  const known = new Map<string, Promise<string | null>>();
  return async (name: string): Promise<string | null> => {
    if (!(titleFonts as readonly string[]).includes(name)) return null;
    const font =
      known.get(name) ??
      readFile(join(resources, 'clip-title-fonts', `${name}.woff2`), 'base64').then(
        (bytes) => `data:font/woff2;base64,${bytes}`,
        () => null,
      );
    known.set(name, font);
    return font;
  };
}
