import { fork } from 'node:child_process';

import { dieWithApp } from './dieWithApp.ts';
import { endTree } from './endTree.ts';
import { timedStart } from './timedStart.ts';

export interface Helper<Sent, Heard> {
  /** Copied as between threads: bytes, maps and dates arrive as such. */
  post(message: Sent): void;
  onMessage(hear: (message: Heard) => void): void;
  /** Whether the app stays alive for it. At first it does not, so an idle helper never holds up the quit. */
  hold(on: boolean): void;
  /** Settles when it has ended, with the reason unless it was asked to. */
  ended: Promise<Error | undefined>;
  end(): Promise<void>;
}

/** Runs a module of the app in a process of its own, for work that would stop the app or could crash it. */
export function startHelper<Sent, Heard>(module: string, name: string): Helper<Sent, Heard> {
  const child = timedStart('fork', process.execPath, () =>
    fork(module, [], {
      serialization: 'advanced',
      detached: process.platform !== 'win32',
      execArgv: [...process.execArgv, `--title=${name}`],
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    }),
  );
  const leaderGone = child.pid === undefined ? undefined : dieWithApp(child.pid);
  let asked = false;
  const ended = new Promise<Error | undefined>((settle) => {
    child.on('error', (failure) =>
      settle(new Error(`The ${name} process failed: ${failure.message}`, { cause: failure })),
    );
    child.on('exit', (code, signal) => {
      leaderGone?.();
      settle(asked ? undefined : new Error(`The ${name} process ended with ${signal ?? `code ${code}`}.`));
    });
  });
  const hold = (on: boolean) => {
    if (on) child.ref();
    else child.unref();
    if (on) child.channel?.ref();
    else child.channel?.unref();
  };
  hold(false);
  return {
    // `ended` tells of a helper that is gone; here that is no failure.
    post(message) {
      if (child.connected) child.send(message as object, () => {});
    },
    onMessage: (hear) => void child.on('message', (message) => hear(message as Heard)),
    hold,
    ended,
    async end() {
      asked = true;
      if (child.pid !== undefined && child.exitCode === null && child.signalCode === null) await endTree(child.pid);
    },
  };
}
