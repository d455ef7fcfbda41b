import type { FontFace } from '@vantora/core/fonts/googleFonts.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readInstalledFace, type InstalledFonts } from './installedFonts.ts';

export interface InstalledFaceParts {
  installed: Pick<InstalledFonts, 'facesOf'>;
  /** Keeps compressed fonts between launches: a large one takes many seconds. */
  cacheFolder: string;
  warn?: (message: string) => void;
}

const largeFamilyBytes = 5 * 1024 * 1024;

/** Fonts of this computer as parts of a page that is to look the same elsewhere. */
export function createInstalledFaces({ installed, cacheFolder, warn = () => {} }: InstalledFaceParts) {
  const thread = createWorkerThread<Uint8Array, Uint8Array>(() => openWorker(import.meta.url, 'compressFont'));

  async function compressed(font: Uint8Array): Promise<Uint8Array> {
    const file = join(cacheFolder, `${contentHash(font)}.woff2`);
    const kept = await unlessMissing(readFile(file));
    if (kept?.length) return kept;
    const small = await thread.ask(font);
    await writeWhole(file, small).catch(() => undefined); // it is compressed again next time
    return small;
  }

  return async function facesFor(family: string): Promise<FontFace[] | null> {
    const faces: FontFace[] = [];
    let bytes = 0;
    for (const face of await installed.facesOf(family)) {
      const font = await readInstalledFace(face).catch(() => null);
      if (!font) continue;
      const small = await compressed(font.bytes).catch(() => {
        warn(`[fontCompression] woff2 compression failed for ${font.format} font, embedding raw format`);
      });
      const dataUri = `data:font/${small ? 'woff2' : font.format};base64,${Buffer.from(small ?? font.bytes).toString('base64')}`;
      bytes += font.bytes.length;
      faces.push({ weight: face.weight, style: face.style, dataUri });
    }
    if (bytes > largeFamilyBytes) {
      const size = `${(bytes / 1024 / 1024).toFixed(1)} MB total across ${faces.length} variant(s)`;
      warn(
        `[Compiler] System font "${family}" is large (${size}), embedding anyway. Consider font subsetting for production.`,
      );
    }
    return faces.length ? faces : null;
  };
}
