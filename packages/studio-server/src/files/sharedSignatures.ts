import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { studioDiagnosticStage } from '../diagnostics/operations.ts';
import type { SignatureOf } from './signature.ts';

/**
 * Nearly every request asks for a signature. One walk runs for each project, and one more waits for all who came since: the
 * files may have changed behind the one that runs.
 */
export function createSharedSignatures(walk: SignatureOf): SignatureOf {
  const walks = new Map<Folder, { running: Promise<unknown>; queued?: Promise<string> }>();

  function start(project: Folder): Promise<string> {
    const running = walk(project);
    const entry: { running: Promise<unknown>; queued?: Promise<string> } = { running };
    walks.set(project, entry);
    const over = () => {
      if (walks.get(project) === entry && !entry.queued) walks.delete(project);
    };
    running.then(over, (failure: unknown) => {
      over();
      noteError(failure, 'signatureWalk');
    });
    return running;
  }

  function join(project: Folder): Promise<string> {
    const entry = walks.get(project);
    if (!entry) return start(project);
    const next = () => start(project);
    return (entry.queued ??= entry.running.then(next, next));
  }

  return (project) => studioDiagnosticStage('signature', null, () => join(project));
}
