/*
 * Follows the saved list of agents over two launches that share one file, with promises settled by
 * hand for the first picture and for the news of a change.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createLastEngines } from './lastEngines.ts';

const claudeAs = (state: EngineRow['state']) => async () => [{ id: 'claude', state } as EngineRow];

test('while a film opens, the agents of the last launch are the answer; the pages hear when that was wrong', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-last-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'list.json');
  // Promise constructors run at once, so the next line has replaced both functions before `launch`
  // can pass `tell` on.
  let [paint, tell] = [() => {}, () => {}];
  const [painted, told] = [new Promise<void>((go) => (paint = go)), new Promise<void>((go) => (tell = go))];
  const launch = () => createLastEngines({ file, whenQuiet: () => painted, onChanged: tell });

  expect(await launch().read(claudeAs('ready'))).toMatchObject([{ state: 'ready' }]);
  const second = launch();
  // The file now holds `ready` from the first launch. That is the answer, and the look that finds
  // `signed-out` waits for `paint`.
  expect(await second.read(claudeAs('signed-out'))).toMatchObject([{ state: 'ready' }]);
  paint();
  await told;
  expect(await second.read(claudeAs('signed-out'))).toMatchObject([{ state: 'signed-out' }]);
});
