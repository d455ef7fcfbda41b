import { setTimeout as wait } from 'node:timers/promises';
import type { Payer } from '../../paying/payer.ts';

const busy = new Set([429, 503, 529]);
const usualPausesMs = [2000, 8000, 30_000];
const longestPauseMs = 60_000;

type Sent = Awaited<ReturnType<Payer['send']>>;

/** Models that have too much to do charge nothing. They are asked again, when they say so themselves or after a while. */
export async function untilFree(
  send: () => Promise<Sent>,
  signal: AbortSignal | undefined,
  pausesMs: readonly number[] = usualPausesMs,
): Promise<Sent> {
  for (let tries = 0; ; tries++) {
    const sent = await send();
    if ('need' in sent) return sent;
    const { body, headers, status } = sent.response;
    const told = Number(headers.get('retry-after') ?? Number.NaN) * 1000;
    const pause = Number.isFinite(told) ? told : pausesMs[tries];
    if (!busy.has(status) || tries >= pausesMs.length || pause! > longestPauseMs) return sent;
    await body?.cancel();
    await wait(pause, undefined, { signal });
  }
}
