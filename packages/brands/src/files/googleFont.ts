import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { KitFileAdder } from './kitFileAdder.ts';

interface GoogleFontParts extends Pick<KitFileAdder, 'addFont'> {
  /** The upright file of a weight, and how the family is written. */
  fetchFont: (family: string, weight: number) => Promise<{ name: string; bytes: Uint8Array }>;
}

/** Kits hold their fonts as files, so one that is only named comes from Google Fonts. */
export const createGoogleFontAdder =
  ({ addFont, fetchFont }: GoogleFontParts) =>
  async (kitId: string, revision: number, family: string, weight: number): Promise<BrandKit> => {
    const { bytes, name } = await fetchFont(family, weight);
    const folder = await mkdtemp(join(tmpdir(), 'vna-kit-font-'));
    try {
      const file = join(folder, `${name.replaceAll(/[^a-z\d]/gi, '')}-${weight}.ttf`);
      await writeFile(file, bytes);
      return await addFont(kitId, revision, { family: name, weight }, file);
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  };
