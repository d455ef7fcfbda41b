import { readlink } from 'node:fs/promises';
import { createConnection } from 'node:net';
import { join } from 'node:path';

import type { Browser } from '@vantora/browser/startBrowser.ts';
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
  if (process.platform !== 'win32' && (await handOver(profile, ['START', process.cwd(), program, ...line]))) return;
  await runFile(
    program,
    [`--user-data-dir=${profile}`, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), ...line],
    { timeoutMs: 10_000 },
  );
}

async function handOver(profile: string, message: string[]): Promise<boolean> {
  const path = await readlink(join(profile, 'SingletonSocket')).catch(() => undefined);
  if (!path) return false;
  return new Promise((done) => {
    const socket = createConnection(path, () => socket.end(message.join('\0')));
    socket.setTimeout(3000, () => socket.destroy());
    let answer = '';
    socket.on('data', (chunk) => (answer += chunk));
    socket.on('error', () => {}); // `close` follows
    socket.on('close', () => done(answer.startsWith('ACK')));
  });
}
