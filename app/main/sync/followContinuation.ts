/*
 * Listens to what happens in projects and passes each sign of continued work on, with its kind, to
 * the record in continued.json. The record object is handed back so that the caller can also tell
 * it of installed projects.
 */
import { createContinuation } from '@vantora/sync/continuation.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { rendersOf } from '../exports/renderService.ts';
import type { Host } from '../host.ts';
import type { Account } from '../joints.ts';

/** Hears when somebody goes on with a project that came from the cloud. */
export function followContinuation(host: Host, account: Account) {
  const { joints, paths } = host;
  const continuation = createContinuation({
    file: join(paths.data, 'composition-sync', 'continued.json'),
    who: async () => (await account.readAccess())?.owner ?? undefined,
  });
  // The listeners do not wait for the note, so a failure is reported here and never disturbs the
  // edit or job behind it.
  const note = (...told: Parameters<typeof continuation.noteContinued>) =>
    void continuation.noteContinued(...told).catch((failure: unknown) => noteError(failure, 'syncContinued'));
  joints.hear('historyChanged', (project, by) => {
    // Changes by anyone but a person are passed over.
    if (by?.kind === 'person') note(project, 'edit');
  });
  joints.hear('wordsEdited', (project) => note(project, 'script'));
  joints.hear('job', ({ projectPath, status }) => {
    if (status === 'running') note(projectPath, 'zibbo_run');
  });
  rendersOf(host).onEnd(({ job }) => note(job.options.project.dir, 'export'));
  return continuation;
}
