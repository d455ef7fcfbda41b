import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Server } from 'node:http';
import { readFile } from 'node:fs/promises';

async function listen(server: Server, port: number): Promise<number> {
  await new Promise<void>((settle, fail) => {
    server.once('error', fail);
    server.listen({ port, host: '127.0.0.1' }, () => {
      server.off('error', fail);
      settle();
    });
  });
  const address = server.address();
  if (address === null || typeof address === 'string') throw new Error('The server has no port.');
  return address.port;
}

async function readPort(file: string): Promise<number> {
  const port = Number(await readFile(file, 'utf8').catch(() => ''));
  return Number.isInteger(port) && port > 1023 && port < 65536 ? port : 0;
}

/** The port of the last launch, else one that is free: links and agents' settings that name it go on working. */
export async function listenOnKeptPort(
  server: Server,
  file: string,
  keep: (file: string, text: string) => Promise<void>,
): Promise<number> {
  const last = await readPort(file);
  const port = await listen(server, last).catch((failure: NodeJS.ErrnoException) => {
    if (last === 0 || !['EADDRINUSE', 'EACCES'].includes(failure.code ?? '')) throw failure;
    return listen(server, 0);
  });
  // On a full disk the next launch has another one.
  if (port !== last) await keep(file, `${port}\n`).catch((failure: unknown) => noteError(failure, 'port'));
  return port;
}
