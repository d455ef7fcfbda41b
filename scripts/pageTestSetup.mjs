// Runs before each file of page tests.
import { setImmediate as nextTurn } from 'node:timers/promises';
import { configure } from '@testing-library/react';
import { afterAll } from 'vitest';

// What is looked for comes at once, but for a machine that is busy with other things.
configure({ asyncUtilTimeout: 20_000 });

const timers = [];
for (const name of ['setTimeout', 'setInterval']) {
  const start = globalThis[name];
  globalThis[name] = (...given) => {
    timers.push(start(...given));
    return timers.at(-1);
  };
}

// A page that closes takes its timers along. Here they would go on without a `window`, and so would React's last work.
afterAll(async () => {
  do await nextTurn();
  while (process.getActiveResourcesInfo().includes('Immediate'));
  for (const timer of timers) clearTimeout(timer);
});
