import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import type { ObsClient } from './obsClient.ts';
import { obsWords } from './obsWords.ts';

interface ReplayParts {
  obs: Pick<ObsClient, 'on' | 'request'> | undefined;
  now: () => Epoch;
  saveMs?: number;
  signal: AbortSignal;
}

/** Has the last minutes of the stream written to a file. `at`: when that was asked for. */
export async function saveReplay({
  now,
  obs,
  saveMs = 10_000,
  signal,
}: ReplayParts): Promise<{ file: string; at: Epoch }> {
  if (!obs) throw new Refusal(obsWords.notConnected);
  signal.throwIfAborted();
  const notSaved = () => new Refusal(obsWords.replayNotSaved);
  const ends: (() => void)[] = [];
  try {
    const saved = new Promise<unknown>((heard, failed) => {
      // It may come before the answer to the request.
      ends.push(obs.on('ReplayBufferSaved', ({ savedReplayPath }) => heard(savedReplayPath)));
      const timer = setTimeout(() => failed(notSaved()), saveMs);
      const abort = () => failed(signal.reason as Error);
      signal.addEventListener('abort', abort, { once: true });
      ends.push(
        () => clearTimeout(timer),
        () => signal.removeEventListener('abort', abort),
      );
    });
    saved.catch(() => {}); // a refused request is told first
    const at = now();
    await Promise.race([obs.request('SaveReplayBuffer'), saved]);
    const file = await saved;
    if (typeof file !== 'string' || !file) throw notSaved();
    return { file, at };
  } finally {
    for (const end of ends) end();
  }
}
