import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Where the person's browser comes back to the app. Null where this computer lets nobody listen. `what`: for the log. */
export async function openLoopback(what: string, answer: RequestListener) {
  const server: Server = createServer(answer);
  const tell = (failure: Error) => console.warn(`${what}:`, codeOf(failure));
  server.unref();
  try {
    await new Promise<void>((listening, failed) => server.once('error', failed).listen(0, '127.0.0.1', listening));
  } catch (failure) {
    tell(failure as Error);
    return null;
  }
  server.on('error', tell);
  return { port: (server.address() as AddressInfo).port, server };
}
