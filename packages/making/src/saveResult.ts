/*
 * Downloads a finished file into the project, trying again after growing pauses and asking for a
 * new link each time. Every way in ends in the same keep step, which imports the file and answers
 * its path, hash and size. Once the pauses are used up, the service itself is asked if the place
 * offers that, and then a Refusal tells the user what to do. Only a DownloadFailure is handled so;
 * an abort or another error is thrown at once.
 */
import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import { extname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type AskFrom, DownloadFailure } from './resumableDownload.ts';
import { type DownloadParts, withAnswers, withDownload } from './withDownload.ts';

interface ResultPlace {
  /** Its address as it is now: signed links expire. */
  link: () => Promise<unknown>;
  /** Without its ending. */
  name: string;
  /**
   * With the dot and in lower case, as they are compared with a lowercased extname.
   */
  endings: readonly string[];
  /**
   * Taken where the address ends in none of `endings`, and for the way through the service.
   */
  ending: string;
  /** The same file through the service itself, for networks that let nothing else pass. */
  askService?: AskFrom | undefined;
}

interface SavingParts extends DownloadParts {
  /** Brings a file into the project; answers where it lies. */
  importFile: (file: string, name: string, signal: AbortSignal) => Promise<ProjectPath>;
  pausesMs?: readonly number[] | undefined;
}

/**
 * Four tries in all: one at once, then one after each pause.
 */
const usualPausesMs = [2000, 8000, 30_000];

/** Fetches a paid file into the project, and does not give up at the first trouble. */
export async function saveResult(place: ResultPlace, parts: SavingParts): Promise<MadeFile> {
  const { importFile, pausesMs = usualPausesMs, signal } = parts;
  // With '.mp3' among the endings, '/a/B.MP3' gives the place's name with '.mp3', while '/a/b.bin'
  // gives it with `ending`.
  const nameOf = ({ pathname }: URL) => {
    const found = extname(pathname).toLowerCase();
    return `${place.name}${place.endings.includes(found) ? found : place.ending}`;
  };
  const keep = async ({ bytes, file, name, sha }: { bytes: number; file: string; name: string; sha: string }) => ({
    path: await importFile(file, name, signal),
    sha,
    bytes,
  });
  // Lets a failed download through the service count as nothing recovered, so that the refusal
  // below still speaks of the first way's failure.
  const isBlocked = (failure: unknown) => {
    signal.throwIfAborted();
    if (!(failure instanceof DownloadFailure)) throw failure;
  };
  for (let tries = 0; ; tries++) {
    try {
      // The await keeps a rejection inside this try; without it the catch below would not see it.
      return await withDownload(await place.link(), nameOf, parts, keep);
    } catch (failure) {
      signal.throwIfAborted();
      if (!(failure instanceof DownloadFailure)) throw failure;
      const pause = pausesMs[tries];
      // Neither another try nor another way makes a file smaller or a disk emptier, so both are
      // passed over.
      const isHere = failure.code === 'too-large' || failure.code === 'disk';
      if (pause === undefined || isHere) {
        const { askService, ending, name } = place;
        const tried = !isHere && askService;
        const recovered = tried && (await withAnswers(tried, name + ending, signal, keep).catch(isBlocked));
        if (recovered) {
          track('desktop_paid_download_recovered', { tries: tries + 1, via: 'api' });
          return recovered;
        }
        track('desktop_paid_download_failed', { code: failure.code, tries: tries + 1 });
        // A 'timeout' has words of its own, 'http_404' and 'http_503' get `notGiven`, and
        // 'http_403' gets `blocked`.
        throw new Refusal(words[failure.code] ?? (/^http_(?:404|5\d\d)$/.test(failure.code) ? notGiven : blocked), {
          cause: failure,
        });
      }
      await wait(pause, undefined, { signal });
    }
  }
}

const blocked =
  'Your network is blocking downloads from Zentrik (a proxy, firewall or antivirus). Allow it, then Try again; you won’t be charged twice.';
const notGiven = 'Zentrik does not hand out its file just now. Try again in a few minutes; you won’t be charged twice.';
const words: Record<string, string> = {
  disk: 'Zentrik’s file could not be written to this computer. Free up space, then Try again; you won’t be charged twice.',
  'too-large': 'The file exceeds the media import size limit.',
  timeout: 'Zentrik’s file took too long to come. Check your connection, then Try again; you won’t be charged twice.',
};
