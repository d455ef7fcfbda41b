/*
 * Runs one link, copy or probe in a helper process and turns its messages into a promise. Each
 * call starts a helper and posts one request; an answer, the helper's end, the time limit or the
 * abort signal settles it, whichever comes first. The `finally` block then stops the timer and
 * ends the helper, whatever the outcome.
 */
import { startHelper } from '@vantora/system/process/startHelper.ts';
import type { PlaceFile } from './placeExport.ts';
import type { PlaceAnswer, PlaceRequest } from './placeFile.process.ts';

const limitsMs = { link: 20_000, copy: 600_000, probe: 600_000 };

/** Works in a process of its own, `module`. The time limit counts only while nothing arrives. */
export function createPlaceInChild(module: string): PlaceFile {
  return async (operation, from, to, signal) => {
    signal.throwIfAborted();
    const helper = startHelper<PlaceRequest, PlaceAnswer>(module, 'vantora-save');
    let timer: NodeJS.Timeout | undefined;
    let abort = () => {};
    try {
      await new Promise<void>((settle, fail) => {
        const failWith = (code: string, why: string) =>
          fail(Object.assign(new Error(`${operation}: ${why}`), { code, syscall: operation }));
        const wait = () => {
          clearTimeout(timer);
          timer = setTimeout(() => failWith('ETIMEDOUT', 'timed out'), limitsMs[operation]);
        };
        abort = () => fail(signal.reason as Error);
        signal.addEventListener('abort', abort);
        // An end after `done` changes nothing, since a settled promise ignores later calls.
        void helper.ended.then((failure) => failWith('EIO', failure?.message ?? 'ended'));
        let arrived = 0;
        helper.onMessage((answer) => {
          if ('done' in answer) settle();
          else if ('code' in answer) failWith(answer.code, answer.message);
          else if (answer.moved !== arrived) {
            // A repeated size does not restart the clock: a copy stuck at 5,000,000 bytes fails
            // 600 seconds after its last change.
            arrived = answer.moved;
            wait();
          }
        });
        wait();
        helper.post({ operation, from, to });
      });
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', abort);
      await helper.end();
    }
  };
}
