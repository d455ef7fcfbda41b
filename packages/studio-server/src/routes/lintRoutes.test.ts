/*
 * Checks that the lint route shares one run among requests for the same state of a project, and
 * starts anew once a file has changed. It counts calls to a wrapped `lintProject`, and works on a
 * real temporary folder with real signatures. The steps depend on their order, since each writes
 * the `index.html` that the next requests see.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { createSignatures } from '../files/signature.ts';
import { createFrameTokens } from '../preview/frameTokens.ts';
import { lintProjectFolder } from '../lint/lintProjectFolder.ts';
import { createSharedWork } from '../media/sharedWork.ts';
import { installLintRoutes } from './lintRoutes.ts';
import type { StudioParts } from './parts.ts';
import { createProjectRoutes } from './projectRoutes.ts';

const dir = mkdtempSync(join(tmpdir(), 'lint-route-'));
afterEach(() => rmSync(dir, { recursive: true }));

test('all who ask about one state of a project get one run', async () => {
  let runs = 0;
  const parts: StudioParts = {
    listProjects: async () => [],
    findProject: async (id) => (id === 'film' ? { id, dir, title: 'Film' } : undefined),
    writes: undefined as never, // nothing here writes
    serveFile: async () => undefined,
    onError() {},
  };
  // Those who ask at once learn the state at once: else the first run may be over before the second asker has come.
  const [signatures, walks] = [createSignatures(), createSharedWork<string>()];
  // `AbortSignal.any([])` never aborts, so no asker can end a walk that others wait for.
  const signatureOf = (project: string) => walks.join(project, AbortSignal.any([]), () => signatures(project));
  const routes = createProjectRoutes({ ...parts, signatureOf, tokens: createFrameTokens() });
  // Counts the runs, then does the real lint, with a stub that knows no media facts.
  const lintProject = (project: string) => {
    runs++;
    return lintProjectFolder(project, { factsOf: async () => null });
  };
  installLintRoutes(routes, { ...parts, signatureOf, lintProject });
  const ask = async () => {
    const answer = await routes.request('/projects/film/lint');
    const { findings } = (await answer.json()) as { findings: { code: string }[] };
    return findings.map(({ code }) => code);
  };

  writeFileSync(join(dir, 'index.html'), '<p></p>');
  expect(await Promise.all([ask(), ask()])).toEqual([['missing_composition_id'], ['missing_composition_id']]);
  // Both requests got the finding, yet the linter ran once; without sharing this would be 2.
  expect(runs).toBe(1);
  const film = '<p data-composition-id="a" data-width="9" data-height="9" data-no-timeline></p>';
  writeFileSync(join(dir, 'index.html'), film);
  // The new text gives another signature and so another key; the earlier finding must not come
  // back.
  expect(await ask()).toEqual([]);
  expect((await routes.request('/projects/none/lint')).status).toBe(404);
});
