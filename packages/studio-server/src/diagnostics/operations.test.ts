/*
 * Drives the diagnostics middleware through a small Hono app and reads the snapshot back from a
 * temporary folder. The route holds each request in its stage until `letGo` is called, so a test
 * can look at the disk while work is still under way.
 */
import { Hono } from 'hono';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createStudioDiagnostics, studioDiagnosticStage, type OperationRecord } from './operations.ts';

function start() {
  const data = mkdtempSync(join(tmpdir(), 'diagnostics-'));
  onTestFinished(() => rmSync(data, { recursive: true }));
  const warnings: string[] = [];
  const diagnostics = createStudioDiagnostics(data, (line) => warnings.push(line));
  // The promise runs its callback at once, so `letGo` is already the real release when it is
  // returned below.
  let letGo = () => {};
  const held = new Promise<void>((settle) => (letGo = settle));
  const routes = new Hono().use(diagnostics.middleware).get('*', async ({ text }) => {
    await studioDiagnosticStage('build', 12, () => held);
    return text('');
  });
  const ask = async () => (await routes.request('/api/projects/secret/preview')).status;
  return { folder: join(data, 'studio-diagnostics'), warnings, diagnostics, letGo, ask };
}

test('what the server is at lies on the disk while it works, up to a number, and names no project', async () => {
  const { folder, diagnostics, letGo, ask } = start();
  const text = () => readFileSync(join(folder, readdirSync(folder)[0]!), 'utf8');
  const snapshot = () => JSON.parse(text()) as { overflow: number; operations: OperationRecord[] };
  // With room for 32 records, the 33rd request is answered without one and only raises `overflow`
  // to 1.
  const answers = Promise.all(Array.from({ length: 33 }, ask));
  await vi.waitFor(() => expect(snapshot().overflow).toBe(1), { timeout: 30_000 });
  expect(snapshot().operations).toHaveLength(32);
  expect(snapshot().operations[0]).toMatchObject({ operation: 'preview', stage: 'build', input_bytes: 12 });
  expect(text()).not.toContain('secret');
  letGo();
  expect(new Set(await answers)).toEqual(new Set([200]));
  diagnostics.close();
  expect(snapshot()).toMatchObject({ state: 'closed', operations: [] });
});

test('a folder that cannot be made costs one warning and no request', async () => {
  const { folder, warnings, letGo, ask } = start();
  // A plain file where the folder should be makes the first save fail. That ends saving, so the
  // later saves of both requests return early and add no second warning.
  writeFileSync(folder, 'in the way');
  letGo();
  expect([await ask(), await ask(), warnings]).toEqual([200, 200, ['Studio diagnostic snapshot could not be saved']]);
});
