/*
 * Watches a 60 s recording of the dev films with real media facts and made-up words, then asks for
 * things that must be refused. Input goes through the tool's own schema first, so defaults apply
 * as they would for an agent.
 */
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { buildRecordingTools } from './recordingTools.ts';

const project = resolve('dev/films/talk');
/**
 * The words start at 0, 10, 20, 30 and 40 s and last half a second each.
 */
const words = 'We sail today. Who comes?'.split(' ').map((text, at) => ({ text, start: at * 10, end: at * 10 + 0.5 }));
const file = 'assets/talk.mp4';

test('an agent watches a recording with its words, and learns what it cannot watch', async () => {
  const { factsOf } = createMediaFacts();
  const [watch] = buildRecordingTools({ factsOf, saidIn: async () => words }).tools;
  const call = { project, signal: new AbortController().signal };
  const ask = async (input: object) =>
    (await watch!.use(watch!.input.parse(input) as never, call)) as { parts: { type: string; text?: string }[] };
  const { parts } = await ask({ file, from: 15, to: 45, frames: 2 });
  expect(parts.map(({ type }) => type)).toEqual(['text', 'image']);
  // The stretch from 15 to 45 leaves out the words at 0 and 10. 'Who' opens a line because
  // 'today.' ends a sentence, and 'comes?' does because 9.5 s of silence come before it.
  expect(parts[0]!.text).toMatch(/15.* to 45.* of 60.*1280x720\.\n20.*today\.\n30.*Who\n40.*comes\?$/s);
  await expect(ask({ file, from: 70 })).rejects.toThrow('must lie before');
  await expect(ask({ file: 'index.html' })).rejects.toThrow('index.html is no video');
  await expect(ask({ file: '../launch/index.html' })).rejects.toThrow('inside the project');
});
