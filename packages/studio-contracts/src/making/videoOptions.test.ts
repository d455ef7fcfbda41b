/*
 * Checks both ways of refusing a clip's options: videoIssues, which lists all it finds by field,
 * and checkVideoOptions, which gives a tool one answer. The last test covers the text and values
 * that describeOption offers. The rows rest on the limits in the real model table.
 */
import { expect, test } from 'vitest';
import { checkVideoOptions, describeOption, videoIssues, type VideoWish } from './videoOptions.ts';

const many = (count: number) => Array.from({ length: count }, (_, at) => `assets/${at}.png`);

// Some rows sit on a boundary. NaN fails both duration checks, 0.92 s is just allowed, and 9
// pictures, 3 videos and 1 sound each keep their own limit but make 13 files, one over the total.
test.each<{ wish: VideoWish; issues: [field: string, words: string][] }>([
  { wish: { duration: 30, resolution: '2k', aspect_ratio: '16:9', prompt: 'Gulls' }, issues: [] },
  {
    wish: { resolution: '480p', aspect_ratio: '2:1' },
    issues: [
      ['resolution', 'takes 768p'],
      ['aspect_ratio', 'takes 16:9'],
    ],
  },
  { wish: { duration: 5.5 }, issues: [['duration', 'Tessel 1 takes whole seconds.']] },
  {
    wish: { duration: Number.NaN },
    issues: [
      ['duration', 'whole seconds'],
      ['duration', '5 to 30'],
    ],
  },
  { wish: { duration: 16, references: many(1) }, issues: [['duration', 'Tessel 1 takes 5 to 15 seconds.']] },
  {
    wish: { image: 'a.png', references: many(1) },
    issues: [['references', 'Tessel 1 takes a first frame or references, not both. MiniMax H3 Max takes both.']],
  },
  {
    wish: { end_frame: 'a.png', generate_audio: false },
    issues: [
      ['end_frame', 'no end frame'],
      ['generate_audio', 'Only Seedance 2.5'],
    ],
  },
  {
    wish: { model: 'minimax-h3-max', image: 'a.png', duration: 0.92 },
    issues: [['references', 'needs 1 to 12 reference files']],
  },
  {
    wish: { model: 'minimax-h3-max', references: many(9), reference_videos: many(3), reference_audio: many(1) },
    issues: [['references', 'needs 1 to 12 reference files']],
  },
  {
    wish: { model: 'seedance-2.5', seed: 1, image: 'a.png' },
    issues: [
      ['image', 'takes no exact frames; use references.'],
      ['seed', 'takes no seed.'],
    ],
  },
  {
    wish: { model: 'seedance-2.5', reference_audio: many(1), prompt: 'a'.repeat(4001) },
    issues: [
      ['prompt', 'at most 4000 characters'],
      ['reference_audio', 'Seedance 2.5 takes none.'],
    ],
  },
])('$wish: $issues', ({ issues, wish }) => {
  // Compares the whole list, so an extra issue or another order fails as well; the message needs
  // to hold just the given words.
  expect(videoIssues(wish)).toEqual(
    issues.map(([field, words]) => ({ code: 'custom', path: [field], message: expect.stringContaining(words) })),
  );
});

// The last two rows differ by a first frame alone: with it the picture gives the shape, and 1:1 at
// 2k is let through.
test.each([
  { wish: { resolution: '1080p', aspect_ratio: '9:16' }, answer: null },
  {
    wish: { model: 'tessel' },
    answer: 'Choose a Desktop video model: zentrik-tessel-1, minimax-h3-max, seedance-2.5.',
  },
  { wish: { finish_2k: 'assets/a.mp4', resolution: '9k' }, answer: null },
  {
    wish: { resolution: '720p' },
    answer:
      'In this Desktop tool, zentrik-tessel-1 supports resolution: 768p, 1080p, 2k. For 720p, choose seedance-2.5.',
  },
  {
    wish: { model: 'minimax-h3-max', aspect_ratio: '5:4' },
    answer: 'In this Desktop tool, minimax-h3-max supports aspect_ratio: 16:9, 9:16, 1:1, 4:3, 3:4, 21:9.',
  },
  {
    wish: { resolution: '2k', aspect_ratio: '1:1' },
    answer: 'At 1080p and 2k, text-to-video and reference-to-video require aspect_ratio 16:9 or 9:16.',
  },
  { wish: { resolution: '2k', aspect_ratio: '1:1', first_frame: 'assets/a.png' }, answer: null },
])('a tool that asks for $wish hears $answer', ({ answer, wish }) => {
  // A null answer stays null through `&&`, which is what an accepted wish returns.
  expect(checkVideoOptions(wish)).toEqual(answer && { answer, toolError: true, cause: 'video_option' });
});

test('the tool tells each model’s values, and offers each once', () => {
  const { description, values } = describeOption('resolution');
  // Values keep the order in which the models first name them: Tessel's three, then the two that
  // Seedance adds.
  expect(values).toEqual(['768p', '1080p', '2k', '480p', '720p']);
  expect(description).toContain('seedance-2.5 (Seedance 2.5): 480p, 720p, 1080p; default 720p. Leave it out');
});
