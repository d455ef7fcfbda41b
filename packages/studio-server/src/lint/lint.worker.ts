/** Lints on a thread of its own; ends when whoever started it ends it. */
import { lintComposition } from '@vantora/core/lint/lintComposition.ts';
import { parentPort } from 'node:worker_threads';
import { lintProjectFolder } from './lintProjectFolder.ts';
import { createMediaFacts } from '../media/mediaFacts.ts';
import type { FromLintWorker, ToLintWorker } from './messages.ts';

const media = createMediaFacts();
const answer = (message: FromLintWorker) => parentPort?.postMessage(message);

parentPort?.on('message', (request: ToLintWorker) => {
  const { id } = request;
  const run =
    'project' in request ? lintProjectFolder(request.project, media) : lintComposition(request.html, request.opts);
  // A failure is answered as well; without that the pool would wait for this request until its
  // time limit.
  run.then(
    (result) => answer({ id, result }),
    (failure: unknown) => answer({ id, error: failure instanceof Error ? failure.message : String(failure) }),
  );
});
// Sent once the listener is in place, since the pool hands out no request before it has this
// message.
answer({ ready: true });
