/*
 * Waits on standard input for the order to render, while the films named before it are already
 * handed to `ready`. The order ends the wait with its arguments and the early start; a closed
 * input or an abort ends it with undefined.
 */
import type { ReadyLine } from '@vantora/studio-contracts/exports/toolLines.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import type { EarlyStart } from '../render/filmSession.ts';
import { createReadyFilm } from '../render/readyFilm.ts';

/** The arguments after "render". Nothing when whoever was to send them has gone. */
export async function awaitRender(signal: AbortSignal): Promise<{ args: string[]; early: EarlyStart } | undefined> {
  const ending = new AbortController();
  const ready = createReadyFilm(AbortSignal.any([signal, ending.signal]));
  const order = await new Promise<Extract<ReadyLine, { args: string[] }> | undefined>((settle) => {
    readLines(process.stdin, (text) => {
      const line = JSON.parse(text) as ReadyLine;
      if ('film' in line) void ready.hold(line.film, line.state);
      else settle(line);
    });
    // The first `settle` counts, so a close after the order changes nothing.
    process.stdin.on('close', () => settle(undefined));
    signal.addEventListener('abort', () => settle(undefined));
  });
  if (order) return { args: order.args, early: ready.startOf(order.state) };
  ending.abort();
  // Waits until what was held has ended, so that it does not outlive the call.
  await ready.ended;
  return undefined;
}
