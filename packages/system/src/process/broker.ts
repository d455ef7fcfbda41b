import type { Duplex } from 'node:stream';
import { MessageChannel, type MessagePort } from 'node:worker_threads';

import { portStream } from './portStream.ts';
import type { ChildEnd, SpawnHearer, SpawnRequest } from './spawnHere.ts';
import { createPortThread, openWorker } from './workerThread.ts';

export interface BrokeredStart {
  request: SpawnRequest;
  /** A port for each descriptor that is a pipe. */
  ports: (MessagePort | undefined)[];
}

/** An error loses its fields on the way between threads, so its code travels beside it. */
export type BrokerNews = { pid: number } | 'exited' | { how: ChildEnd; failureCode: string | undefined };

const thread = createPortThread<BrokeredStart>(() => openWorker(import.meta.url, 'broker'));
let isOn = false;

/**
 * From now on programs are started by a thread of their own. A start stands still until the new process runs: a tenth of
 * a second on a busy computer, seconds behind a virus scanner. Worth it for a process that serves pages meanwhile.
 */
export function startBroker(): void {
  isOn = true;
  thread.warm();
}

/** A socket cannot be handed to another thread. */
export const brokerTakes = ({ stdio }: SpawnRequest) => isOn && stdio.every((kind) => typeof kind === 'string');

/** As `spawnHere`. A thread that dies takes its children along; the next start gets a new one. */
export function spawnInBroker(request: SpawnRequest, hear: SpawnHearer): (Duplex | null)[] {
  const channels = request.stdio.map((kind) => (kind === 'pipe' ? new MessageChannel() : undefined));
  const streams = channels.map((channel) => (channel ? portStream(channel.port1) : null));
  const ports = channels.map((channel) => channel?.port2);
  // A thread has the environment of the moment at which it began.
  const start = { request: { ...request, env: { ...request.env } }, ports };
  const line = thread.connect(
    start,
    ports.filter((port) => port !== undefined),
  );
  const open = streams.filter((stream) => stream !== null);
  const allRead = Promise.all(open.map((stream) => new Promise((closed) => stream.once('close', closed))));
  // As Node does for a child of its own: output that nobody asks for does not keep it from ending.
  const drain = () => open.forEach((stream) => stream.listenerCount('readable') || stream.resume());
  let how: ChildEnd | undefined;

  line.on('message', (news: BrokerNews) => {
    if (news === 'exited') {
      hear.exited();
      drain();
    } else if ('pid' in news) hear.started(news.pid);
    else {
      ({ how } = news);
      if (how.failure) Object.assign(how.failure, { code: news.failureCode });
    }
  });
  line.on('close', () => {
    if (!how) {
      thread.lost(line);
      for (const channel of channels) channel?.port1.close();
    }
    const end = how ?? { code: null, signal: null, failure: new Error('the child-process thread stopped') };
    if (end.failure) drain();
    void allRead.then(() => hear.ended(end));
  });
  return streams;
}
