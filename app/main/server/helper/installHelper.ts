/*
 * Starts the studio helper if its flag is on and puts the forwarding in front of the project
 * routes. The routes are installed while the flag is still being read, so they reach the helper
 * through a function: as long as it yields undefined, requests go on in this process. The quit
 * step and `closeServedFiles` read the same variable when they are called.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { StudioParts } from '@vantora/studio-server/routes/parts.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { startHelper } from '@vantora/system/process/startHelper.ts';
import { fileURLToPath } from 'node:url';
import type { Host } from '../../host.ts';
import { forwardToHelper } from './forwardToHelper.ts';
import type { HelperStart } from './studioHelper.process.ts';
import { createStudioHelper, type StudioHelper } from './studioHelper.ts';

export interface HelperHostParts extends Pick<StudioParts, 'findProject'> {
  start: HelperStart;
  prepare: (project: Folder) => Promise<unknown>;
  frameTokens: () => Record<string, string>;
}

/**
 * The helper's program must have the same ending as this module: `ts` when run from source, else
 * `mjs`.
 */
const ending = import.meta.url.endsWith('.ts') ? 'ts' : 'mjs';

/** Behind a flag, previews and media are answered by a process of their own. */
export function installHelper(
  { server, quit, log }: Pick<Host, 'server' | 'quit' | 'log'>,
  { start, findProject, prepare, frameTokens }: HelperHostParts,
) {
  const program = fileURLToPath(new URL(`./studioHelper.process.${ending}`, import.meta.url));
  let helper: StudioHelper | undefined;

  void flagOn('desktop-studio-helper').then(
    (isOn) => {
      // A quit may begin while the flag is read; a helper created after the quit step has run
      // would not be stopped by it.
      if (!isOn || quit.begun) return;
      const fork = () => startHelper(program, 'vantora-studio');
      helper = createStudioHelper({ fork, operations: { findProject, prepare, log }, startData: start, log });
    },
    () => undefined,
  );
  quit.step('work', 'studio helper', () => helper?.stop());
  // Both arguments are functions, so each forwarded request takes along the frame tokens of that
  // moment.
  const forward = forwardToHelper(
    () => helper,
    () => ({ frameTokens: frameTokens() }),
  );
  server.slot('helper', (routes) => void routes.use('/api/projects/*', forward));

  /** A helper that is not there, or does not answer, cannot be asked to let go. */
  return { closeServedFiles: (folder: Folder) => helper?.ask('closeServedFiles', folder).catch(() => undefined) };
}
