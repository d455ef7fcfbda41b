/*
 * Checks how media ids are numbered and how a project's list is appended to and read. The
 * numbering cases pass plain text and names to nextMediaId; the others work on real files, one of
 * them from two child processes at once. Their projects lie under one temporary folder, which is
 * removed after the last test.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, expect, test } from 'vitest';
import { appendMediaRecords, nextMediaId, readMediaManifest } from './mediaManifest.ts';

const base = mkdtempSync(join(tmpdir(), 'manifest-'));
afterAll(() => rmSync(base, { recursive: true }));
const makeProject = (name: string) => {
  mkdirSync(join(base, name, '.media/image'), { recursive: true });
  return join(base, name);
};

// In the last case the torn line does not parse and is skipped, so 999 is the highest number;
// padding to three digits leaves 1000 whole.
test.each([
  { why: 'nothing yet', text: '', names: [], id: 'image_001' },
  { why: 'a file without its line', text: '', names: ['image_041_small.png'], id: 'image_042' },
  { why: 'other types do not count', text: '{"type":"video","id":"video_007"}', names: [], id: 'image_001' },
  { why: 'more than three digits', text: 'torn {\n{"type":"image","id":"image_999"}', names: [], id: 'image_1000' },
])('the next id: $why', ({ text, names, id }) => {
  expect(nextMediaId('image', text, names)).toBe(id);
});

test('writers of several processes never give an id twice, and keep what others wrote', async () => {
  const project = makeProject('busy');
  // Without a line break at the end, the first record would be glued to this text and could not be
  // parsed, unless the append adds the break itself.
  writeFileSync(join(project, '.media/manifest.jsonl'), 'no record, and no end of the line');
  const module = fileURLToPath(new URL('mediaManifest.ts', import.meta.url));
  // Five appends start together in each process, so the lock has to hold within a process as well
  // as between the two: 2 × 5 gives the ten ids expected below.
  const script = `
    const { appendMediaRecords } = await import(${JSON.stringify(module)});
    const record = { type: 'image', path: 'assets/a.png', source: 'derived' };
    await Promise.all(Array.from({ length: 5 }, () => appendMediaRecords(${JSON.stringify(project)}, async () => [record])));`;
  const write = () => runFile(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script]);
  await Promise.all([write(), write()]);
  const [first, ...lines] = readFileSync(join(project, '.media/manifest.jsonl'), 'utf8').trim().split('\n');
  expect(first).toBe('no record, and no end of the line');
  expect(new Set(lines.map((line) => (JSON.parse(line) as { id: string }).id)).size).toBe(10);
});

test('the last line of a path counts, and a list that is a link is never followed', async () => {
  const project = makeProject('film');
  const secret = join(base, 'secret');
  writeFileSync(secret, '{"path":"assets/a.png","description":"not of this project"}\n');
  symlinkSync(secret, join(project, '.media/manifest.jsonl'));
  // The link itself is examined, not its target, so it is no regular file and the list reads as
  // empty.
  expect(await readMediaManifest(project)).toEqual(new Map());
  const record = { type: 'video', path: 'assets/a.mp4' };
  await appendMediaRecords(project, async () => [
    { ...record, source: 'derived', description: 'first' },
    { ...record, source: 'ingested', description: ' downloads/clip.mp4 ' },
  ]);
  expect(readFileSync(secret, 'utf8')).not.toContain('video_001');
  // Both records share a path, so the later one replaces the first. Its source is "ingested",
  // which gives a name from the last part of the trimmed description and no agent.
  expect(await readMediaManifest(project)).toEqual(
    new Map([['assets/a.mp4', { name: 'clip.mp4', description: 'downloads/clip.mp4' }]]),
  );
});
