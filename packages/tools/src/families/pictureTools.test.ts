/*
 * Runs the picture tools end to end on a real temporary project, with real image files and a real
 * page. The engine's model is replaced by a brightness test, and history, `propose` and `report`
 * by small recorders, so results can be predicted from the pixels. A fresh project is made before
 * each test and removed after it. `open` wires the parts together and gives back a `use` that
 * parses input and calls a tool as an agent would. Video work belongs to one `open`, so repeated
 * calls must go through the same one.
 */
import { createOperations } from '@vantora/pictures/engine/operations.ts';
import type { PictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import { planeOf } from '@vantora/pictures/engine/raster.ts';
import { createRemovals } from '@vantora/pictures/removals.ts';
import { createLocalRemoval } from '@vantora/pictures/removeHere.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import type { FileHistory } from '@vantora/studio-server/history/fileHistory.ts';
import type { Writer } from '@vantora/studio-server/history/steps.ts';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createVideoCutOuts } from '../pictures/videoCutOuts.ts';
import type { ToolCall } from '../tool.ts';
import { buildPictureTools } from './pictureTools.ts';

/** A white square on dark ground is what every picture is of. */
const operations = createOperations(async (picture, part) => {
  // The plane covers only the asked part, while the picture's data covers the whole, so each index
  // is moved by the part's corner. With left 10, top 5 and width 4, index 6 is x 12, y 6, and in a
  // picture 200 wide its red byte is at (6 × 200 + 12) × 3 = 3636.
  const plane = planeOf(part);
  for (let at = 0; at < plane.data.length; at++) {
    const [x, y] = [part.left + (at % part.width), part.top + Math.floor(at / part.width)];
    // Red alone decides: white has 255 and the ground #102030 has 16, so a limit of 128 parts them
    // clearly.
    plane.data[at] = picture.data[(y * picture.width + x) * 3]! > 128 ? 1 : 0;
  }
  return plane;
});
/**
 * Runs an operation directly in this process by its name, in the shape that the tools call the
 * engine.
 */
const request = (async (name: keyof typeof operations, args: never) =>
  operations[name](args)) as PictureEngine['request'];
/**
 * Says that nothing has to be downloaded, so `open` in the tools goes straight on to the picture.
 */
const models = { missing: async () => ({ models: { subject: 0 }, runtimeBytes: 0 }), ensure: async () => true };
const propose = vi.fn();
const report = vi.fn();

let project: string;
beforeEach(async () => {
  project = mkdtempSync(join(tmpdir(), 'picture-tools-'));
  mkdirSync(join(project, 'assets'));
  // The square is 60 by 60 px and is laid at 20, 20, so it covers 20 to 79 both ways and has 3600
  // px. The areas, boxes and points in the tests rest on these numbers.
  const square = await sharp({ create: { width: 60, height: 60, channels: 3, background: '#fff' } })
    .png()
    .toBuffer();
  await sharp({ create: { width: 200, height: 100, channels: 3, background: '#102030' } })
    .composite([{ input: square, left: 20, top: 20 }])
    .png()
    .toFile(join(project, 'assets/room.png'));
  writeFileSync(
    join(project, 'index.html'),
    '<div data-composition-id="film"><img id="room" data-vna-id="r1" src="assets/room.png" data-start="0" data-duration="2"></div>\n',
  );
});
afterEach(() => rmSync(project, { recursive: true, force: true }));

/**
 * `patience` is passed on only when given; otherwise the video cut-outs keep their own default.
 */
function open(patience?: number) {
  const here = createLocalRemoval({ engine: { request }, models, folder: join(project, 'kept') });
  const removals = createRemovals({ here: here.remove, service: here.remove }, () => undefined);
  const videoCutOuts = createVideoCutOuts({ removals, ...(patience !== undefined && { patience }) });
  const steps: (string | undefined)[] = [];
  // The work is really carried out, so files and page do change; only the writer's name is kept,
  // for the check of who made a step.
  const history = {
    record: async (who: Writer, _info: object, _paths: object, work: () => Promise<object>) => {
      steps.push(who.name);
      return { ...(await work()), step: null };
    },
  };
  const writes = createProjectWrites({ historyOf: async () => history as unknown as FileHistory });
  const { tools } = buildPictureTools({
    ...{ pictures: { engine: { request }, models }, videoCutOuts, propose },
    ...{ films: { writes }, runs: { controls: { report } } },
  });
  // Parsing first applies the schema's defaults, such as pick 0. A given `by` replaces the default
  // whole, so passing only a caller also means that there is no job.
  const use = async (name: string, input: object, by: Partial<ToolCall> = { job: 'run' }) => {
    const tool = tools.find((one) => one.name === name)!;
    const call = { project, signal: new AbortController().signal, ...by };
    return (await tool.use(tool.input.parse(input) as never, call)) as Record<string, unknown> & {
      parts?: { type: string; text?: string }[];
    };
  };
  // The second part holds a summary followed by JSON, so everything before the first brace is cut
  // away. A brace in the summary would break this.
  const facts = ({ parts }: Awaited<ReturnType<typeof use>>) =>
    JSON.parse(parts![1]!.text!.replace(/^[^{]*/, '')) as { file: string; correction: string; area: number };
  return { use, facts, steps, videoCutOuts };
}

test('an agent cuts a thing out of what an element shows, corrects it, and takes it off', async () => {
  const { facts, steps, use } = open();
  const first = facts(await use('media.cutOut', { target: '#room', label: 'square' }));
  // The true area is 3600 px; the range leaves room for an edge that is not exact to the pixel.
  expect(first.area).toBeGreaterThan(3000);
  expect(first.area).toBeLessThan(4200);
  const page = () => readFileSync(join(project, 'index.html'), 'utf8');
  expect(page()).toContain(first.file);

  const box = [10, 10, 90, 90];
  const again = { target: 'r1', label: 'square', region: { box }, corrects: first.correction };
  const second = facts(await use('media.cutOut', again));
  expect(page()).toContain(second.file);
  // The name is looked for within its quotes, so only a whole attribute value counts as the old
  // cut-out still being shown.
  expect(page()).not.toContain(`"${first.file}"`);
  // The person can go on from there.
  const shownBy = { vnaId: 'r1', file: 'index.html' };
  // `from` is expected because the element has a data-vna-id of its own, and the prompts carry the
  // box as it was given.
  const told = {
    asset: second.file,
    from: 'assets/room.png',
    selection: { prompts: { box }, label: 'square' },
    shownBy,
  };
  expect(report).toHaveBeenLastCalledWith('run', [expect.objectContaining({ kind: 'picture' })]);
  expect(report.mock.lastCall![1]).toMatchObject([told]);

  const erased = facts(await use('image.erase', { target: 'assets/room.png', label: 'square', region: { box } }));
  const { data } = await sharp(join(project, erased.file)).raw().toBuffer({ resolveWithObject: true });
  // The pixel at 50, 50 lies inside the square and was 255 before. A red value under 100 shows
  // that the hole was filled from the dark ground.
  expect(data[(50 * 200 + 50) * 3]).toBeLessThan(100);

  // An agent's turn is the step; another program has none.
  expect(steps).toEqual([]);
  // This call has a caller but no job, so its write goes through the history under the caller's
  // name.
  await use('media.cutOut', { target: 'assets/room.png', label: 'square' }, { caller: 'Claude' });
  expect(steps).toEqual(['Claude']);
});

// Each row is refused at a different check, with the words that the agent gets to read. The point
// at x 200 is just outside, since the columns of a picture 200 px wide run from 0 to 199.
test.each([
  [{ target: 'nobody' }, 'Neither a file nor an element'],
  [{ target: 'index.html' }, 'neither a picture nor a video'],
  [{ target: '../secret.png' }, 'Neither a file nor an element'],
  [{ target: '#room', region: { points: [[200, 5]], labels: [1] } }, 'outside the picture, which is 200×100 px'],
  [{ target: '#room', region: { points: [[1, 1]], labels: [] } }, 'one label for each point'],
])('what it cannot do leaves the film alone: %j', async (input, why) => {
  // The page is compared whole and the folder by its names, so a refusal that came after a write
  // would show up here.
  const before = readFileSync(join(project, 'index.html'), 'utf8');
  await expect(open().use('media.cutOut', input)).rejects.toThrow(why);
  expect(readFileSync(join(project, 'index.html'), 'utf8')).toBe(before);
  expect(readdirSync(join(project, 'assets'))).toEqual(['room.png']);
});

test('a found thing is handed to the person who has the picture open; nothing is written', async () => {
  // One point without a box is the case in which the asked pick is kept; with more marks it would
  // arrive as 0.
  const region = { points: [[50, 50]], labels: [1] };
  await open().use('image.proposeSelection', { asset: 'assets/room.png', region, pick: 1, label: 'square' });
  expect(propose).toHaveBeenCalledWith(
    expect.objectContaining({ projectPath: project, asset: 'assets/room.png', pick: 1, label: 'square' }),
  );
  expect(readdirSync(join(project, 'assets'))).toEqual(['room.png']);
});

test('a video is waited for in several calls, made once, and left when the request ends', async () => {
  // A white clip of one second at five frames a second is enough to work on and quick to make.
  const source = ['-f', 'lavfi', '-i', 'color=white:s=64x64:r=5:d=1'];
  await runFfmpeg([...source, join(project, 'assets/clip.mp4')]);
  const impatient = open(1);
  const call = { target: 'assets/clip.mp4' };
  // With so little patience the first call returns before the work is done, and the same call is
  // then repeated until it is.
  expect(await impatient.use('media.cutOut', call)).toMatchObject({ status: 'working' });
  await vi.waitFor(
    async () => expect(await impatient.use('media.cutOut', call)).toMatchObject({ status: 'done' }),
    60_000,
  );
  const made = () => readdirSync(join(project, 'assets')).filter((name) => name.endsWith('.webm'));
  expect(made()).toHaveLength(1);
  // Deleting the result shows that a finished cut-out is put back by the next call, which answers
  // `done` at once.
  rmSync(join(project, 'assets', made()[0]!));
  // It is at hand for as long as the request, also after an undo.
  expect(await impatient.use('media.cutOut', call)).toMatchObject({ status: 'done' });
  expect(made()).toHaveLength(1);

  const shown = '<video id="clip" src="assets/clip.mp4" data-start="0" data-duration="1"></video>';
  const film = `<div data-composition-id="film">${shown}</div>\n`;
  const page = join(project, 'index.html');
  writeFileSync(page, film);
  const patient = open();
  const first = await patient.use('media.cutOut', { target: '#clip' });
  expect(readFileSync(page, 'utf8')).toContain(`${first.path}`);
  // The page now shows the cut-out instead of the clip, and the same selector must still lead to
  // the same answer.
  expect(await patient.use('media.cutOut', { target: '#clip' })).toEqual(first);
  // Writing the old page back acts as an undo; the next call has to place the video in it again.
  writeFileSync(page, film);
  expect(await patient.use('media.cutOut', { target: '#clip' })).toMatchObject({ status: 'done' });
  expect(readFileSync(page, 'utf8')).toContain('.webm');
  // Clears the finished videos, so that the last count can only find one made by the abandoned
  // work.
  for (const name of made()) rmSync(join(project, 'assets', name));

  // Work is started and never collected, then all three are told that their request was cancelled.
  const left = open(1);
  await left.use('media.cutOut', call);
  for (const { videoCutOuts } of [impatient, patient, left])
    videoCutOuts.follow({ id: 'run', status: 'cancelled' } as AgentJob);
  // Reading a folder that is not there throws, and waitFor retries on that too. An empty folder
  // means that the half-made files are gone.
  await vi.waitFor(() => expect(readdirSync(join(project, '.vantora/incoming'))).toEqual([]), 60_000);
  expect(made()).toHaveLength(0);
});
