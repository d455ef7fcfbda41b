import { useEffect, useState } from 'react';
import { keepReference } from '../../making/keepReference.ts';
import type { DraftFile } from './setup.ts';

/** Under this name the main process keeps the files. */
export const draftName = 'reference-video';

/** Files that the film will get, also when it begins only after the next start of the app. */
export async function keepFiles(files: readonly File[]): Promise<DraftFile[]> {
  const kept = await Promise.all(files.map(keepReference));
  const paths = kept.map(({ path }) => path);
  await desktop.assets.keepDraftFiles(draftName, paths);
  return paths.map((path) => ({ path }));
}

/** For files that nothing names any more. */
export function dropFiles(paths: readonly string[]): void {
  if (paths.length > 0) desktop.assets.dropDraftFiles(draftName, [...paths]).catch(console.warn);
}

const shown = new Map<string, { address: Promise<string | null>; users: number }>();

/** An address under which the page shows a file of this computer, while anything draws it. Null: it cannot be shown. */
export function useFileAddress(path: string | undefined): string | null | undefined {
  const [found, setFound] = useState<{ path: string; address: string | null }>();
  useEffect(() => {
    if (path === undefined) return;
    let isOver = false;
    const known = shown.get(path) ?? { address: desktop.assets.fileAddress(path).catch(() => null), users: 0 };
    known.users += 1;
    shown.set(path, known);
    void known.address.then((address) => isOver || setFound({ path, address }));
    return () => {
      isOver = true;
      known.users -= 1;
      // What is drawn anew in another place asks for it at once.
      setTimeout(() => {
        if (known.users > 0 || shown.get(path) !== known) return;
        shown.delete(path);
        void known.address.then((address) => (address ? desktop.assets.releaseAddress(address) : undefined));
      }, 1000);
    };
  }, [path]);
  return found?.path === path ? found?.address : undefined;
}
