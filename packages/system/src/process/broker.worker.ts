/*
 * The thread's side of a brokered start: it spawns the child, joins each of its pipes to the port
 * for the same descriptor, and reports id, exit and end over the connection, which it closes after
 * the last.
 */
import type { Duplex } from 'node:stream';

import { codeOf } from '../files/retryWhileBusy.ts';
import type { BrokerNews, BrokeredStart } from './broker.ts';
import { portStream } from './portStream.ts';
import { type ChildEnd, spawnHere } from './spawnHere.ts';
import { answerConnections } from './workerThread.ts';

answerConnections<BrokeredStart>(({ request, ports }, line) => {
  const tell = (news: BrokerNews) => line.postMessage(news);
  let streams: (Duplex | null)[] = [];
  const ended = (how: ChildEnd) => {
    // When the spawn itself threw, the list is still empty.
    for (const stream of streams) stream?.destroy();
    tell({ how, failureCode: codeOf(how.failure) });
    line.close();
  };
  try {
    streams = spawnHere(request, { started: (pid) => tell({ pid }), exited: () => tell('exited'), ended });
    ports.forEach((port, descriptor) => port && join(streams[descriptor]!, portStream(port), descriptor));
  } catch (failure) {
    // No stream has taken these ports over yet, and the caller waits for its ends to close.
    for (const port of ports) port?.close();
    ended({ code: null, signal: null, failure: failure as Error }); // arguments that the system does not take
  }
});

/** The input only takes, the two outputs only give, further pipes do both. */
function join(child: Duplex, caller: Duplex, descriptor: number) {
  for (const stream of [child, caller]) stream.on('error', () => {}); // `close` follows
  if (descriptor > 0) child.pipe(caller);
  if (descriptor === 1 || descriptor === 2) caller.resume();
  else caller.pipe(child);
  // What the child wrote last is let through before the caller's side is destroyed.
  child.once('close', () => caller.end(() => caller.destroy()));
  caller.once('close', () => child.destroy());
}
