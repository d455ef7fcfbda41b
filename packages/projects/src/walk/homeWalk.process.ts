/** Walks the home folder where nobody feels it. Requests and answers are lines of JSON. */
import { readLines } from '@vantora/system/process/readLines.ts';
import { constants, setPriority } from 'node:os';

import { createWalkMemory } from './walkMemory.ts';
import type { WalkRequest, WalkerMessage } from './walkMessages.ts';
import { planWalk } from './walkPlan.ts';

try {
  setPriority(constants.priority.PRIORITY_LOW);
} catch {
  // The share of the processor still holds.
}

const walk = createWalkMemory();
const tell = (message: WalkerMessage) => void process.stdout.write(`${JSON.stringify(message)}\n`);
// An exit would wait for every read that hangs.
const die = () => process.kill(process.pid, 'SIGKILL');

let last = Promise.resolve();
readLines(process.stdin, (line) => {
  last = last
    .then(async () => tell({ done: true, stats: await walk(await planWalk(JSON.parse(line) as WalkRequest), tell) }))
    .catch((failure: unknown) => {
      console.error('[search] the walk failed:', failure);
      die();
    });
});
process.stdin.on('end', die);
process.stdout.on('error', die);
