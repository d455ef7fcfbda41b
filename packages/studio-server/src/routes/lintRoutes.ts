/*
 * Serves a project's lint findings, keyed by folder and current signature. The signature is taken
 * for each request before joining a run, so a changed project does not join the run of its former
 * state.
 */
import type { LintResult } from '@vantora/core/lint/finding.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Hono } from 'hono';
import type { SignatureOf } from '../files/signature.ts';
import { createSharedWork } from '../media/sharedWork.ts';
import type { StudioParts } from './parts.ts';
import { projectOf, Refused } from './projectRequest.ts';

interface LintRouteParts extends StudioParts {
  signatureOf: SignatureOf;
  /** Runs away from the thread that answers requests. */
  lintProject: (project: Folder, signal: AbortSignal) => Promise<LintResult>;
}

/** All who ask about the same state of a project get the findings of one run. */
export function installLintRoutes(routes: Hono, parts: LintRouteParts): void {
  const runs = createSharedWork<LintResult>();

  routes.get('/projects/:id/lint', async (context) => {
    // Stands outside the `try`, so that a refusal for an unknown project keeps its own status and
    // does not turn into a 500.
    const { dir } = await projectOf(context, parts);
    try {
      const key = JSON.stringify([dir, await parts.signatureOf(dir)]);
      // Lints under the signal that the shared work hands over, not directly under one asker's.
      const run = (signal: AbortSignal) => parts.lintProject(dir, signal);
      const { findings } = await runs.join(key, context.req.raw.signal, run);
      return context.json({ findings });
    } catch (failure) {
      throw new Refused(500, `Lint failed: ${failure instanceof Error ? failure.message : String(failure)}`);
    }
  });
}
