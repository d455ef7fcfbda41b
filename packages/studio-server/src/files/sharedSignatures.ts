import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { studioDiagnosticStage } from '../diagnostics/operations.ts';
import type { SignatureOf } from './signature.ts';

/** Above this a walk has so many files that it no longer goes by unnoticed. */
const slowMs = 40;

export interface SharedSignatureParts {
  here: SignatureOf;
  /** The same on a thread of its own; fails where there is none. */
  onThread: SignatureOf;
}

/**
 * Nearly every request asks for a signature. One walk runs for each project, and one more waits for all who came since: the
 * files may have changed behind the one that runs.
 */
export function createSharedSignatures({ here, onThread }: SharedSignatureParts): SignatureOf {
  const walks = new Map<Folder, { running: Promise<unknown>; queued?: Promise<string> }>();
  const slow = new Set<Folder>();

  async function walk(project: Folder): Promise<string> {
    if (slow.has(project)) return onThread(project).catch(() => here(project));
    const began = performance.now();
    const signature = await here(project);
    if (performance.now() - began > slowMs) slow.add(project);
    return signature;
  }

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
