import { PREVIEW_PROXY_PARAM, PREVIEW_PROXY_PROGRESS_HEADER, PREVIEW_PROXY_STILL_PARAM } from '@vantora/core/marks.ts';
import { useEffect, useState, type SyntheticEvent } from 'react';
import { probeCodec } from './codecProbe.ts';
import { isServed, reportVideoError } from './videoErrors.ts';

/** Milliseconds between two questions whether a copy is there. */
const PATIENCE = 1_000;

const asCopy = (address: string, more = '') => {
  const [path, part] = address.split('#');
  return `${path}${path!.includes('?') ? '&' : '?'}${PREVIEW_PROXY_PARAM}=auto${more}${part ? `#${part}` : ''}`;
};
const stillOf = (address: string) => asCopy(address.replace(/#.*$/, ''), `&${PREVIEW_PROXY_STILL_PARAM}=0.5`);

const answers = new Map<string, Promise<boolean>>();

/**
 * A browser plays the sound of footage whose pictures it cannot decode, and says nothing: the server is asked, which knows
 * the file.
 */
function needsCopy(address: string): Promise<boolean> {
  const file = address.replace(/#.*$/, '');
  const known =
    answers.get(file) ??
    (isServed(file) ? probeCodec(file).then(({ why }) => why === 'codec') : Promise.resolve(false));
  answers.set(file, known);
  return known;
}

/** Answers once the copy is there: not every address waits for it. */
async function copyOf(address: string, signal: AbortSignal): Promise<string> {
  const copy = asCopy(address);
  for (;;) {
    const headers = { [PREVIEW_PROXY_PROGRESS_HEADER]: '1' };
    const { ok, status } = await fetch(copy, { method: 'HEAD', headers, signal });
    if (status !== 202 && status !== 503) {
      if (ok) return copy;
      throw new Error(`No copy of ${address} (${status}).`);
    }
    await new Promise((settle) => setTimeout(settle, PATIENCE));
  }
}

interface Playable {
  of: string;
  src?: string;
  poster?: string;
  hasFailed?: true;
}

/** For a video element: the file itself, or the copy that the app makes of one that this browser cannot show. */
export function usePlayableVideo(address: string | undefined) {
  const [found, setFound] = useState<Playable>();
  /** It was thought to play, and did not. */
  const [broken, setBroken] = useState<string>();
  useEffect(() => {
    if (!address) return;
    const over = new AbortController();
    const tell = (news: Omit<Playable, 'of'>) => over.signal.aborted || setFound({ of: address, ...news });
    async function find() {
      if (broken !== address && !(await needsCopy(address!))) return tell({ src: address! });
      const poster = stillOf(address!);
      tell({ poster });
      tell({ src: await copyOf(address!, over.signal), poster });
    }
    find().catch(() => tell({ hasFailed: true }));
    return () => over.abort();
  }, [address, broken]);

  const { src, poster, hasFailed = false } = found?.of === address ? (found ?? {}) : {};
  return {
    hasFailed,
    /** Until then its first picture stands there. */
    isPreparing: poster !== undefined && !src && !hasFailed,
    video: {
      src,
      poster,
      onError({ currentTarget }: SyntheticEvent<HTMLVideoElement>) {
        void reportVideoError(currentTarget);
        if (broken === address || !isServed(address!)) setFound({ of: address!, hasFailed: true });
        else setBroken(address);
      },
    },
  };
}

/** The address of a picture, where a video element would show none. */
export const videoStill = async (address: string) => ((await needsCopy(address)) ? stillOf(address) : undefined);

export function useVideoStill(address: string | undefined): string | undefined {
  const [still, setStill] = useState<string>();
  useEffect(() => {
    let isOver = false;
    if (address) void videoStill(address).then((found) => isOver || setStill(found));
    return () => {
      isOver = true;
    };
  }, [address]);
  return still;
}
