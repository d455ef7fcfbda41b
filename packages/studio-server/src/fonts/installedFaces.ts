/*
 * Turns the installed faces of a family into data addresses that a page can carry along. Each face
 * is read from disk, compressed to woff2 on a worker thread unless the cache already holds the
 * result, and encoded as base64. Faces of one family go one after the other, while calls for
 * several families may overlap and share the thread and the cache.
 */
import type { FontContext } from '@vantora/core/fonts/fontFetch.ts';
import type { FontFace } from '@vantora/core/fonts/googleFonts.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import { readInstalledFace, type InstalledFonts } from './installedFonts.ts';

export interface InstalledFaceParts extends Pick<FontContext, 'cache' | 'warn' | 'info'> {
  installed: Pick<InstalledFonts, 'facesOf'>;
}

const largeFamilyBytes = 5 * 1024 * 1024;

/** Fonts of this computer as parts of a page that is to look the same elsewhere. */
export function createInstalledFaces({ installed, cache, warn, info }: InstalledFaceParts) {
  const thread = createWorkerThread<Uint8Array, Uint8Array>(() => openWorker(import.meta.url, 'compressFont'));

  /** Kept between launches: a large font takes many seconds. */
  async function compressed(font: Uint8Array): Promise<Uint8Array> {
    // Named by content: a font that changes on disk gets a new entry, and equal files share one.
    const key = `${contentHash(font)}.woff2`;
    const kept = await cache.read(key);
    // An empty entry counts as none.
    if (kept?.length) return kept;
    const small = await thread.ask(font);
    await cache.write(key, small).catch(() => undefined); // it is compressed again next time
    return small;
  }

  return async function facesFor(family: string): Promise<FontFace[] | null> {
    const faces: FontFace[] = [];
    let bytes = 0;
    for (const face of await installed.facesOf(family)) {
      // A file that is too large gives null and one that cannot be opened throws; either way only
      // this face is left out.
      const font = await readInstalledFace(face).catch(() => null);
      if (!font) continue;
      // The handler returns nothing, so `small` is undefined below and the raw bytes go in under
      // their own format.
      const small = await compressed(font.bytes).catch(() => {
        warn(`[fontCompression] woff2 compression failed for ${font.format} font, embedding raw format`);
      });
      const dataUri = `data:font/${small ? 'woff2' : font.format};base64,${Buffer.from(small ?? font.bytes).toString('base64')}`;
      // Counts the size before compression: a 6 MB font warns even if its woff2 is 2 MB.
      bytes += font.bytes.length;
      faces.push({ weight: face.weight, style: face.style, dataUri });
    }
    if (bytes > largeFamilyBytes) {
      const size = `${(bytes / 1024 / 1024).toFixed(1)} MB total across ${faces.length} variant(s)`;
      warn(
        `[Compiler] System font "${family}" is large (${size}), embedding anyway. Consider font subsetting for production.`,
      );
    }
    if (faces.length === 0) return null;
    info?.(
      `[Compiler] Embedded system font "${family}": ${faces.length} variant(s), ${Math.round(bytes / 1024)} KB total`,
    );
    return faces;
  };
}
