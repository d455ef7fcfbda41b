import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { downloadKitFile } from './downloadKitFile.ts';
import { KitFileRefusal, type KitMediaSource } from './kitMediaSource.ts';

const most = { files: 200, bytes: 2 * 2 ** 30 };
/** What is on the screen does not wait behind a kit's videos. */
const inLoading = createSlots(6);
const isShown = (type: string) => /^(?:image|audio|font)\//.test(type);

interface Shown {
  file: string;
  bytes: number;
}

/** Pictures, sounds and fonts of kits for the pages. They are gone with the account that they were shown to. */
export function createPageMedia(folder: string, source: KitMediaSource) {
  /** The one that was asked for last is the last. */
  let shown = new Map<string, Shown>();
  let coming = new Map<string, Promise<string | null>>();
  let emptied: Promise<unknown> = Promise.resolve();

  async function empty() {
    shown = new Map();
    coming = new Map();
    for (const name of await readdir(folder).catch(() => []))
      await rm(join(folder, name), { recursive: true, force: true });
  }
  const reset = () => (emptied = emptied.then(empty));

  async function drop(reference: string, { file }: Shown) {
    shown.delete(reference);
    await rm(file, { force: true }).catch((failure: unknown) => noteError(failure, 'brandKitMedia'));
  }

  async function bring(reference: string): Promise<string | null> {
    await emptied;
    const [mine, name] = [shown, createHash('sha256').update(reference).digest('hex').slice(0, 24)];
    try {
      const file = await inLoading(() => downloadKitFile({ source, accepts: isShown }, reference, folder, name));
      const { size } = await stat(file);
      if (mine !== shown) {
        await rm(file, { force: true }); // it was another person's
        return null;
      }
      shown.set(reference, { file, bytes: size });
      let bytes = [...shown.values()].reduce((sum, one) => sum + one.bytes, 0);
      for (const [old, one] of shown) {
        if (old === reference || (shown.size <= most.files && bytes <= most.bytes)) break;
        bytes -= one.bytes;
        await drop(old, one);
      }
      return basename(file);
    } catch (failure) {
      if (!(failure instanceof KitFileRefusal)) console.warn('[brand kits] media:', (failure as Error).message);
      return null;
    }
  }

  return {
    /** The file's name in the folder; null for what cannot be shown. */
    open(reference: string): Promise<string | null> {
      const known = shown.get(reference);
      if (known) {
        shown.delete(reference);
        shown.set(reference, known);
        return Promise.resolve(basename(known.file));
      }
      const mine = coming;
      const asked = mine.get(reference) ?? bring(reference).finally(() => mine.delete(reference));
      mine.set(reference, asked);
      return asked;
    },
    fileOf: (name: string): string | undefined => [...shown.values()].find(({ file }) => basename(file) === name)?.file,
    reset,
  };
}
