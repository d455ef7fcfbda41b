import { readlink } from 'node:fs/promises';
import { createConnection } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import type { Browser, StartingBrowser } from '@vantora/browser/startBrowser.ts';
import { runFile } from '@vantora/system/process/runFile.ts';

/** Suppresses the yellow bar about flags; it counts only in a command line that is handed over. */
const handedOver = ['--test-type'];

/**
 * Opens a window without tabs and address bar. The protocol cannot; a second start of the browser can, since it hands
 * its command line to the running one. On its own socket that takes 0.1 s instead of half a second.
 */
export async function openWindow(
  { client, program, profile, visible }: Browser,
  address: string,
  flags: readonly string[] = [],
): Promise<void> {
  if (!visible) {
    await client.send('Target.createTarget', { url: address, newWindow: true });
    return;
  }
  const line = [...handedOver, ...flags, `--app=${address}`];
  if (await handOver(profile, program, line)) return;
  await runFile(
    program,
    [`--user-data-dir=${profile}`, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), ...line],
    { timeoutMs: 10_000 },
  );
}

/** The same of a browser that is still starting: its window comes with it. Answers whether it was asked before `signal`. */
export async function openWhileStarting(
  { pid, program, profile }: StartingBrowser,
  address: string,
  signal: AbortSignal,
): Promise<boolean> {
  if (process.platform === 'win32') return false;
  while (!signal.aborted) {
    // An earlier one may still hold the profile, and would open the window as its last deed.
    const owner = await readlink(join(profile, 'SingletonLock')).catch(() => '');
    if (owner.endsWith(`-${pid()}`) && (await handOver(profile, program, [...handedOver, `--app=${address}`])))
      return true;
    await wait(10);
  }
  return false;
}

async function handOver(profile: string, program: string, line: string[]): Promise<boolean> {
  if (process.platform === 'win32') return false;
  const path = await readlink(join(profile, 'SingletonSocket')).catch(() => undefined);
  if (!path) return false;
  return new Promise((done) => {
    const socket = createConnection(path, () => socket.end(['START', process.cwd(), program, ...line].join('\0')));
    socket.setTimeout(3000, () => socket.destroy());
    let answer = '';
    socket.on('data', (chunk) => (answer += chunk));
    socket.on('error', () => {}); // `close` follows
    socket.on('close', () => done(answer.startsWith('ACK')));
  });
}
