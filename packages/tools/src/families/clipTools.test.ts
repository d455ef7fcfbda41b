/*
 * Runs a table of inputs through both clip tools and compares what would have been ordered with
 * what is expected. Nothing is generated: the `make` handed to `clipTools` keeps the request it
 * receives, and a refusal before that point comes back as its message. Each case therefore ends in
 * a request or a sentence, and the type of `ordered` picks the comparison.
 */
import type { VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { expect, test } from 'vitest';
import { clipTools } from './clipTools.ts';

const call = { project: '/film', signal: new AbortController().signal };
/**
 * Reached by the cases that go through `callReperform`; none of the three does work of its own.
 */
const reperformances = {
  plan: async () => ({ answer: 'planned' }),
  note: async () => undefined,
  progress: async () => '',
};
/** What would be ordered, or the sentence that the agent reads. */
async function asked(name: string, input: object): Promise<VideoRequest | string> {
  // Set inside `make`, so it stays undefined when the tool refuses before ordering. The return
  // below relies on that to choose between the two.
  let ordered: VideoRequest | undefined;
  const found = clipTools(async (_call, _action, request) => (ordered = request), '', reperformances).find(
    (one) => one.name === name,
  )!;
  // `parse` fills in defaults and cleans the name before `use` sees them. Input that the schema
  // rejects throws here and fails the case, since the failure handler belongs to the promise of
  // `use` alone.
  const refusal = await found.use(found.input.parse(input) as never, call).then(
    () => '',
    (failure: Error) => failure.message,
  );
  return ordered ?? refusal;
}

test.each<{ why: string; tool?: string; input: object; ordered: object | string }>([
  {
    why: 'a mixed list of references is three',
    input: {
      prompt: 'Dance',
      model: 'minimax-h3-max',
      prompt_enhancement: 'turbo',
      references: ['a.png', 'b.mp4', 'c.mp3'],
    },
    ordered: {
      ...{ references: ['a.png'], reference_videos: ['b.mp4'], reference_audio: ['c.mp3'] },
      prompt_expansion_mode: 'balanced',
    },
  },
  {
    why: 'a move cannot begin anew at each piece',
    input: { prompt: 'Run', camera: 'orbit', segments: [{ prompt: 'Run', duration: 5 }] },
    ordered: 'An orbit runs inside one clip',
  },
  {
    why: 'a still camera can',
    input: { camera: 'static', segments: [{ prompt: 'Run', duration: 5 }] },
    ordered: { segments: [{ prompt: expect.stringMatching(/^Run The camera is locked/), duration: 5 }] },
  },
  { why: 'a copy has its camera', input: { finish_2k: 'a.mp4', camera: 'static' }, ordered: 'replays the clip' },
  {
    why: 'a planned re-performance is one order in every conversation',
    input: { reperform_job: '0123456789ab', words: [{ text: 'Hello', start: 1 }] },
    ordered: { kind: 'video', reperform_job: '0123456789ab' },
  },
  {
    why: 'whoever was filmed has their camera',
    input: { reference_video: 'a.mp4', camera: 'static' },
    ordered: 'own camera',
  },
  {
    why: 'one of two ways to be long',
    input: { reference_video: 'a.mp4', continue_from: 'b.mp4' },
    ordered: "can't be combined",
  },
  { why: 'no words', input: {}, ordered: 'Give a prompt, or segments' },
  {
    why: 'a shot says what was tested',
    tool: 'shot.make',
    input: { prompt: 'A door.', camera: 'whip-pan', camera_target: ' the key ', look: 'noir', name: 'The/door..' },
    ordered: {
      ...{ name: 'The door', prompt_enhancement: 'disabled', duration: 5 },
      prompt: expect.stringMatching(/^A door\. Halfway .* on the key\. Black and white/),
    },
  },
  {
    why: 'only two moves have a target',
    tool: 'shot.make',
    input: { prompt: 'A door', camera: 'static', camera_target: 'the key' },
    ordered: 'only for whip-pan and crash-zoom',
  },
])('$why', async ({ input, ordered, tool = 'video.generate' }) => {
  const result = await asked(tool, input);
  // A string need only be part of the refusal, and an object need only match in the fields it
  // names, so cases can leave out `kind` or `model`.
  if (typeof ordered === 'string') expect(result).toContain(ordered);
  else expect(result).toMatchObject(ordered);
});
