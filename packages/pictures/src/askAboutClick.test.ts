/*
 * Plays whole conversations between `askAboutClick` and a scripted agent, with a stub in place of
 * the picture engine. Each case lists the agent's replies, and the test checks the answer as well
 * as the words the agent was sent.
 */
import { expect, test } from 'vitest';
import { askAboutClick } from './askAboutClick.ts';
import type { PictureEngine } from './engine/pictureEngine.ts';

const picture = { file: '/a.jpg', imageKey: 'k', width: 2000, height: 1000 };
const points = (count: number) => ({ points: Array(count).fill([500, 100]), labels: Array(count).fill(1) });

test.each([
  { why: 'the second candidate', replies: [{ choice: 'B', label: 'cup' }], answer: { pick: 1, label: 'cup' } },
  { why: 'nothing sensible', replies: [], answer: null },
  {
    why: 'too much at first, then a box that cuts through the thing, then enough',
    replies: [{ ...points(17), label: 'dog' }, { box: [100, 50, 300, 200] }, { choice: 'finish' }],
    said: [/^That didn't work: Use at most 16 points\. Reply again\.$/, /box's left edge, so the object/],
    answer: { prompts: { points: [], labels: [], box: [200, 100, 600, 400] }, pick: 0, label: 'dog' },
  },
])('an agent that answers $why', async ({ answer, replies, said = [] }) => {
  const heard: string[] = [];
  const left = replies.map((reply) => `Here: ${JSON.stringify(reply)}`);
  // The stub's images are half as wide as the picture, so the scale is 0.5: the click at (300,
  // 200) is told as (150, 100), and the agent's box [100, 50, 300, 200] comes back as [200, 100,
  // 600, 400].
  const request = (async (_name: string, { wanted }: { wanted: { box?: object } | null }) => ({
    ...{ width: 1000, height: 500, jpeg: new Uint8Array() },
    clipped: wanted?.box ? ['left'] : [],
  })) as unknown as PictureEngine['request'];
  const found = await askAboutClick({
    engine: { request },
    agent: {
      async turn(content) {
        heard.push((content as { text?: string }[]).map(({ text = '' }) => text).join(''));
        // Gives undefined once the replies have run out, which ends the talk.
        return left.shift();
      },
    },
    ...{ picture, at: [300, 200], onStage: () => {}, signal: new AbortController().signal },
  });
  if (answer) expect(found).toMatchObject(answer);
  else expect(found).toBeNull();
  expect(heard[0]).toContain('The images are 1000×500 px. The person clicked at (150, 100).Candidate A:');
  // `heard[0]` is the opening message, so what follows the first reply stands at index 1.
  for (const [at, words] of said.entries()) expect(heard[at + 1]).toMatch(words);
});
