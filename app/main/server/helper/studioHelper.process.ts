/** Answers previews and reads of media for the main process, which has checked who asks. */
import { createAdaptorServer } from '@hono/node-server';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createSharedSignatures } from '@vantora/studio-server/files/sharedSignatures.ts';
import { createSignatures } from '@vantora/studio-server/files/signature.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { createPreviewService } from '@vantora/studio-server/preview/previewService.ts';
import { installMediaEditRoutes } from '@vantora/studio-server/routes/mediaEditRoutes.ts';
import { installMediaRoutes } from '@vantora/studio-server/routes/mediaRoutes.ts';
import type { ServedProject, StudioParts } from '@vantora/studio-server/routes/parts.ts';
import { installPreviewRoutes } from '@vantora/studio-server/routes/previewRoutes.ts';
import { answerRefusal } from '@vantora/studio-server/routes/projectRoutes.ts';
import { Hono } from 'hono';
import type { AddressInfo } from 'node:net';
import { sameSecret } from '../readKey.ts';
import { routeErrorAnswer } from '../routeErrors.ts';
import { createServedFiles } from '../servedFiles.ts';
import { createPeer } from './peer.ts';
import { HELPER_SECRET_HEADER } from './studioHelper.ts';

/**
 * Arrives as one message together with the request secret, so it has to be plain data that can
 * pass between processes.
 */
export interface HelperStart {
  dataFolder: Folder;
  libraryBase: string;
  previewSecret: string | undefined;
}

/**
 * Shared by the routes and `closeServedFiles`, which must let go of the very files that the routes
 * opened.
 */
const files = createServedFiles();
/**
 * Replaced as a whole by each `state` call; before the first one no frame token matches.
 */
let frameTokens: Record<string, string> = {};

/**
 * The start message is neither a call nor an answer, so it falls through to the last argument, and
 * only then does the server begin.
 */
const main = createPeer(
  { post: (message) => void process.send!(message), onMessage: (hear) => void process.on('message', hear) },
  {
    alive: () => true,
    // The answer goes out after the assignment, so a request sent once it has arrived is checked
    // against the new tokens.
    state: (state: { frameTokens: typeof frameTokens }) => void ({ frameTokens } = state),
    closeServedFiles: (folder: Folder) => files.closeServedFiles(folder),
  },
  (start) => serve(start as HelperStart & { secret: string }),
);
// The listening server would otherwise keep this process alive after the main one is gone.
process.on('disconnect', () => process.exit());

/**
 * A line that cannot be delivered is dropped; an unhandled rejection could end the process.
 */
const log = (line: string) => void main.call('log', line).catch(() => undefined);
const onError = (failure: unknown) => log(`[studio helper] ${(failure as Error).message}`);
const noWrites = () => Promise.reject(new Refusal('Only the main process changes a project.'));

/**
 * Two secrets with two uses: `secret` proves that a request comes from the main process, while
 * `previewSecret` is handed to the preview service under the name `secret`. Taking both out first
 * keeps them out of `start`.
 */
function serve({ secret, previewSecret, ...start }: HelperStart & { secret: string }): void {
  const { routeParts } = createPreviewService({
    ...start,
    secret: previewSecret,
    signatureOf: createSharedSignatures(createSignatures()),
    media: createMediaFacts(),
    prepare: (project) => main.call('prepare', project),
    log,
    onError,
  });
  const parts: StudioParts = {
    listProjects: async () => [],
    // Nothing about projects is kept here: each lookup asks the main process, and fails with it.
    findProject: (id) => main.call<ServedProject | undefined>('findProject', id),
    writes: { change: noWrites, write: noWrites },
    serveFile: files.serveProjectFile,
    onError,
  };
  // Without the own-key test an id such as `constructor` would find an inherited value instead of
  // a token.
  const matches = (id: string, token: string) => Object.hasOwn(frameTokens, id) && sameSecret(token, frameTokens[id]!);

  const api = new Hono().onError(answerRefusal);
  installPreviewRoutes(api, { ...parts, ...routeParts, tokens: { matches } });
  installMediaRoutes(api, parts);
  installMediaEditRoutes(api, { ...parts, ...routeParts });
  const routes = new Hono().route('/api', api).onError((failure, context) => {
    const { answer, report } = routeErrorAnswer(failure, context);
    if (report) onError(failure);
    return answer;
  });
  // Other programs on this computer can reach the port too, so the secret is compared before any
  // route runs.
  const fetch = (request: Request) =>
    sameSecret(request.headers.get(HELPER_SECRET_HEADER), secret)
      ? routes.fetch(request)
      : new Response('forbidden', { status: 403 });
  // The adaptor would otherwise put its own `Request` and `Response` in place of the global ones.
  const server = createAdaptorServer({ fetch, overrideGlobalObjects: false });
  // Port 0 lets the system pick a free port, so the number is known only once the server listens
  // and is reported from there.
  server.listen(0, '127.0.0.1', () => process.send!({ listening: (server.address() as AddressInfo).port }));
}
