/*
 * Puts the request checks and the diagnostics into named slots of the server. Account, tool
 * sharing and projects are asked of the joints at each request, so a provider that arrives after
 * this has run is still found. A lock on a project comes from whyLocked of the studio service.
 */
import { decodeValue } from '@vantora/studio-contracts/bridge/values.ts';
import { createStudioDiagnostics } from '@vantora/studio-server/diagnostics/operations.ts';
import { signedInGuard } from '../server/signedInGuard.ts';
import { writeGuard } from '../server/writeGuard.ts';
import type { Host } from '../host.ts';
import { nameRequests } from './hangReports.ts';
import { studioOf } from './studioService.ts';

/**
 * Reads the body to its end, and a body can be read only once: whoever needs it afterwards has to
 * pass a clone. The channel is the first item of the decoded list.
 */
const channelOf = async (call: Request) => (decodeValue(new Uint8Array(await call.arrayBuffer())) as string[])[0];

/** What every request passes before a project's routes see it. */
export function installGuards(host: Host): void {
  const { joints, server } = host;
  const { previewSeen, videoToolsGate, whyLocked } = studioOf(host);
  const diagnostics = createStudioDiagnostics(host.paths.data, host.log);
  host.quit.step('records', 'studio diagnostics', diagnostics.close);

  server.slot('toolSharing', (routes) => {
    routes.get('/api/tool-sharing', ({ json }) =>
      json({ sharing: joints.ask('sharesTools')?.() === true }, 200, { 'cache-control': 'no-store' }),
    );
  });
  server.slot('signedIn', (routes) => void routes.use(signedInGuard(() => joints.ask('account'), channelOf)));
  // An id that finds no project gives no sentence, just as an unlocked project does.
  const guardWrites = writeGuard(async (id) => {
    const project = await joints.ask('projects')?.byId(id);
    return project && whyLocked(project.dir);
  });
  server.slot('writeGuard', (routes) => void routes.use('/api/projects/:id/*', guardWrites));
  server.slot('videoTools', (routes) => void routes.use(videoToolsGate.middleware));
  server.slot('diagnostics', (routes) => {
    routes.use('/api/projects/*', nameRequests, diagnostics.middleware, previewSeen.middleware);
  });
}
