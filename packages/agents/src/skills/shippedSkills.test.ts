/*
 * Checks the skill folders under app/resources/skills as they are, reading the real guides and
 * running their real scripts with Node instead of mocks. The guide test just reads; the others
 * work in a temporary folder that is made before a test and removed after it, so nothing is
 * written among the resources. Scripts are judged from outside, by their printed output, by the
 * sound file they leave or by their failing. The remake cases first write the files that the
 * judging script reads, then start it.
 */
import { appendJsonLines, writeJson } from '@vantora/system/files/jsonFile.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { repository } from '@vantora/runs/runs.testkit.ts';
import { copySkillsIntoProject } from './projectCopies.ts';
import { readPicks } from './skillPicks.ts';

const source = join(repository, 'app/resources/skills');
let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'vna-shipped-'))));
afterEach(() => rm(folder, { recursive: true, force: true }));

test('every skill goes by the name of its folder, and every link in a guide leads somewhere', async () => {
  const guides = (await readdir(source, { recursive: true }))
    .filter((path) => path.endsWith('.md'))
    .map((path) => join(source, path));
  for (const file of guides) {
    const text = await readFile(file, 'utf8');
    // Takes the path out of a Markdown link and drops a fragment: `[x](../a.md#part)` gives
    // `../a.md`. Web links and links within the page are passed over. What remains is resolved
    // from the guide's own folder, so moving a guide can break its links.
    const links = [...text.matchAll(/\]\((?!https?:|#)([^)#\s]+)/g)].map(([, path]) => path!);
    expect(
      links.filter((path) => !existsSync(join(dirname(file), path))),
      file,
    ).toEqual([]);
    // The front matter has to open with `name` and go on with `description`, in that order and
    // with plain line feeds. A valid block with its fields swapped fails here too.
    if (basename(file) === 'SKILL.md')
      expect(text).toMatch(new RegExp(`^---\nname: ${basename(dirname(file))}\ndescription: \\S`));
  }
});

const music = join(source, 'media-use');
/**
 * Cases that run side by side must pass their own `to`, or they would write over each other's
 * sound.
 */
const play = (score: string, to = 'music.wav') =>
  runFile(process.execPath, [join(music, 'scripts/score.mjs'), score, join(folder, to)]);

test('each score that agents are shown can be heard, and tells where its bars begin', async () => {
  const scores = await readdir(join(music, 'scores'));
  expect(scores.length).toBeGreaterThan(0);
  const hear = async (name: string) => {
    const { stdout } = await play(join(music, 'scores', name), `${name}.wav`);
    expect(stdout).toMatch(/bars begin at 0, \d/);
    const sound = await readFile(join(folder, `${name}.wav`));
    // Skips a header of 44 bytes and reads the rest as 16-bit samples, two bytes each, hence the
    // halved length. `byteOffset` counts because a Buffer may be a view into a larger block of
    // memory.
    const samples = new Int16Array(sound.buffer, sound.byteOffset + 44, (sound.length - 44) / 2);
    // Root mean square as a share of full scale, so 0.05 stands for about 1,638 of 32,768. The sum
    // starts from a plain number and doesn't wrap at 16 bits.
    const loudness = Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length) / 32_768;
    expect(loudness, name).toBeGreaterThan(0.05);
    expect(Math.max(...samples.subarray(-4)), name).toBeLessThan(40); // it ends in silence, not in a click
  };
  await Promise.all(scores.map(hear));
});

// The sentence is looked for within the error of the failed script, so a score with a slip has to
// end the process with a failure, and a warning in its output would not do.
test.each([
  [{ bpm: 90, seconds: 2, chords: 'H7' }, '"H7" is no chord'],
  [{ bpm: 90, seconds: 2, parts: [{ play: 'tuba' }] }, 'no instrument "tuba"'],
  [{ bpm: 90, seconds: 2, parts: [{ play: 'piano', notes: '1 ? 3' }] }, '"?" in the notes of piano'],
])('a slip in a score is told: %j', async (score, sentence) => {
  await writeJson(join(folder, 'score.json'), score);
  await expect(play(join(folder, 'score.json'))).rejects.toThrow(sentence);
});

test('a converted project has the guide for converting, switched on', async () => {
  const digests = await copySkillsIntoProject({ source, project: folder, converted: true });
  expect(Object.keys(digests).toSorted()).toEqual((await readdir(join(folder, '.claude/skills'))).toSorted());
  // Four skills with four different digests: adding a skill for converted projects changes this
  // number.
  expect(new Set(Object.values(digests)).size).toBe(4);
  expect(await readPicks(folder)).toEqual({ 'workflow:remotion-to-vantora': true });
});

const question = 'In promo, opening moves differently from the reference.';
// The rows cover three sources of a verdict: what was built, what the person answered, and what a
// look at the result found. An answer of yes settles an item that is known to differ, but not a
// piece whose `build` is empty.
test.each([
  { why: 'built as the reference', build: [{ item: 'falls', done: true }], pass: true },
  { why: 'built otherwise', build: [{ item: 'falls', done: false }], pass: false },
  {
    why: 'built otherwise with a yes',
    build: [{ item: 'falls', done: false }],
    answer: 'Keep it as it is',
    pass: true,
  },
  { why: 'built otherwise with a no', build: [{ item: 'falls', done: false }], answer: 'Mend it', pass: false },
  { why: 'not answered, whatever the person says', build: [], answer: 'Keep it as it is', pass: false },
  { why: 'looked at and found alike', build: [], look: { differences: [{ severity: 'minor' }] }, pass: true },
  { why: 'looked at and found another kind', build: [], look: { differences: [{ severity: 'major' }] }, pass: false },
])('a remake is judged: $why', async ({ answer, build, look, pass }) => {
  await writeJson(join(folder, 'windows.json'), {
    template: 'promo',
    windows: [{ name: 'opening', build: ['falls'] }],
  });
  await writeJson(join(folder, 'scores.json'), { template: 'promo', pieces: [{ name: 'opening', build, look }] });
  const env = { VNA_RUN_ANSWERS: join(folder, 'answers.jsonl') };
  await appendJsonLines(env.VNA_RUN_ANSWERS, [{ question, answer }]);
  const judged = runFile(process.execPath, [join(source, 'workflows/viral-clone/scripts/pieces-judge.mjs'), folder], {
    env,
  });
  // A script that fails counts as not passed, the same as one that prints no `"pass": true`.
  expect(
    await judged.then(
      ({ stdout }) => stdout.includes('"pass": true'),
      () => false,
    ),
  ).toBe(pass);
});
