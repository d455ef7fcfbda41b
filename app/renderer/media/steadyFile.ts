import { useEffect, useState } from 'react';

/** `size`: null when it cannot be read. `idle`: milliseconds since it last changed, where that is known. */
export interface Probe {
  size: number | null;
  idle: number | null;
}

const quietMs = 3000;
const [shortMs, longMs] = [500, 2000];
const [attemptLimit, emptyLimit] = [20, 40];

/** Takes one look after the other; answers the milliseconds until the next, or nothing once the file is whole. */
export function createSteadyCheck(isBusy: boolean): (probe: Probe) => number | undefined {
  let [attempts, isChanging] = [0, isBusy];
  let before: number | undefined;
  return ({ idle, size }) => {
    const isSame = size === before;
    isChanging ||= before !== undefined && !isSame;
    attempts += 1;
    if (size === null) return undefined;
    before = size;
    if (size === 0) return attempts >= emptyLimit ? undefined : attempts >= attemptLimit ? longMs : shortMs;
    if (attempts >= attemptLimit && (idle === null || !isChanging)) return undefined;
    return isSame && (idle === null || idle >= quietMs || !isChanging) ? undefined : shortMs;
  };
}

async function probeFile(address: string, signal: AbortSignal): Promise<Probe> {
  const answer = await fetch(address, { method: 'HEAD', cache: 'no-store', signal }).catch(() => undefined);
  if (!answer?.ok) return { size: null, idle: null };
  // A file's tag ends in the time of its last change.
  const changedAt = Number(/-(\d+)"$/.exec(answer.headers.get('etag') ?? '')?.[1]);
  return { size: Number(answer.headers.get('content-length')), idle: changedAt ? Date.now() - changedAt : null };
}

/** A video that is still being written shows as broken; with `wait` it is not looked at until it has stopped growing. */
export function useSteadyFile(address: string | undefined, wait: boolean, isBusy: boolean): boolean {
  const [steady, setSteady] = useState<string>();
  useEffect(() => {
    if (!wait || !address) return;
    const over = new AbortController();
    const check = createSteadyCheck(isBusy);
    let timer: ReturnType<typeof setTimeout> | undefined;
    async function look() {
      const nextMs = check(await probeFile(address!, over.signal));
      if (over.signal.aborted) return;
      if (nextMs === undefined) setSteady(address);
      else timer = setTimeout(() => void look(), nextMs);
    }
    void look();
    return () => {
      over.abort();
      clearTimeout(timer);
    };
  }, [address, isBusy, wait]);
  return address !== undefined && (!wait || steady === address);
}
