import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';

/** What the browser tells of a failure (`Runtime.exceptionThrown`); lines count from 0. */
interface Thrown {
  url?: string;
  scriptId?: string;
  lineNumber: number;
  stackTrace?: { callFrames: { url: string; scriptId?: string; lineNumber: number }[] };
}

interface PlacesParts {
  folder: string;
  /** The page that is played, which is not as its files are written: scenes and fonts are in it. */
  played: string;
  address: string;
  composition: string;
  /** The text of a script that has no address: those that wait for the page's fonts are put into it anew. */
  textOf: (scriptId: string) => Promise<string>;
}

/** Where a script of the project failed, as "compositions/card.html, line 12"; nothing where that cannot be told. */
export function createScriptPlaces({ address, composition, folder, played, textOf }: PlacesParts) {
  const base = new URL('.', address).href;
  const playedLines = played.split('\n');
  let pages: Promise<{ file: string; lines: string[] }[]> | undefined;

  async function readPages() {
    const read = new Map<string, string[]>();
    const add = async (file: string): Promise<void> => {
      if (read.has(file)) return;
      const text = (await unlessMissing(readInside(folder, file)))?.toString('utf8') ?? '';
      read.set(file, text.split('\n'));
      for (const scene of compositionFactsOf(text)?.scenes ?? []) await add(scene);
    };
    await add(composition);
    return [...read].map(([file, lines]) => ({ file, lines }));
  }

  return async ({ stackTrace, url = '', ...thrown }: Thrown): Promise<string | undefined> => {
    const frames = [{ url, ...thrown }, ...(stackTrace?.callFrames ?? [])];
    for (const frame of frames) {
      if (frame.url === address || (frame.url === '' && frame.scriptId)) {
        // The line is found again by its words, where only one place has them.
        const lines = frame.url === '' ? (await textOf(frame.scriptId!)).split('\n') : playedLines;
        const words = lines[frame.lineNumber]?.trim();
        if (!words) continue;
        const found = (await (pages ??= readPages())).flatMap(({ file, lines }) =>
          lines.flatMap((line, index) => (line.trim() === words ? [`${file}, line ${index + 1}`] : [])),
        );
        if (found.length === 1) return found[0];
      } else if (frame.url.startsWith(base)) {
        return `${decodeURIComponent(frame.url.slice(base.length))}, line ${frame.lineNumber + 1}`;
      }
    }
    return undefined;
  };
}
