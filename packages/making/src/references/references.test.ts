/*
 * Runs the reference helpers against temporary folders, real FFmpeg and a small local web server.
 * The first test follows a guide from file to base64 part and probes what came out. The second
 * checks when guides that show people are turned down, with a stub doing the looking. The third is
 * one sequence on a single project: an example video and its template are brought in, then uploads
 * holding that video in many wrappings are tried, so later steps rest on earlier ones.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { checkGuides } from './checkGuides.ts';
import { importExample } from './importExample.ts';
import { refuseReference, uploadRefusal } from './referenceGuard.ts';
import { referenceParts } from './referenceParts.ts';

/**
 * The folder is deleted when the calling test ends, passed or failed. Because onTestFinished
 * belongs to the current test, this may only be called while one runs.
 */
async function newFolder() {
  const folder = await mkdtemp(join(tmpdir(), 'references-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  return folder;
}

test('a guide leaves as its picture alone, in even sizes, and not when it is too long', async () => {
  const project = await newFolder();
  // Each property of this input has a check below: 65x49 must become 64x48, the tone must go, and
  // the title and location must not survive. The 4:4:4 format lets x264 encode odd sizes at all;
  // 4:2:0 needs even ones.
  await runFfmpeg([
    ...['-f', 'lavfi', '-i', 'testsrc=s=65x49:r=10:d=2', '-f', 'lavfi', '-i', 'sine=d=2'],
    ...['-metadata', 'title=Harbour talk', '-metadata', 'location=+59.9+10.7/', '-pix_fmt', 'yuv444p'],
    join(project, 'guide.mp4'),
  ]);
  const [part] = await referenceParts(project, ['guide.mp4']);
  const sent = Buffer.from(part!.data, 'base64');
  for (const trace of ['Harbour', '+59.9', 'x264 - core', 'Lavf']) expect(sent.includes(trace), trace).toBe(false);
  await writeFile(join(project, 'sent.mp4'), sent);
  expect(await probe(join(project, 'sent.mp4'))).toMatchObject({ audio: null, video: { width: 64, height: 48 } });
  await expect(referenceParts(project, ['guide.mp4'], { longest: 1 })).rejects.toThrow('a guide is at most 1 s');
  await writeFile(join(project, 'words.mp4'), 'no video');
  await expect(referenceParts(project, ['words.mp4'])).rejects.toThrow("words.mp4 couldn't be read as a video");
  await expect(referenceParts(project, ['../a.png'])).rejects.toThrow('not a path inside');
});

test('whoever is seen in a guide is not seen in the clip', async () => {
  const project = await newFolder();
  // The stub sees people in any file with dance in its name, so no video has to exist. The calls
  // pin the count: one guide with people and one picture pass, one without a picture fails, and
  // two with one picture fail, naming the second.
  const check = async (guides: string[], pictures: string[]) =>
    checkGuides(
      project,
      { kind: 'video', prompt: 'She dances', reference_videos: guides, references: pictures },
      async (file) => file.includes('dance'),
    );
  await check(['waves.mp4', 'dance.mp4'], ['ada.png']);
  await expect(check(['dance.mp4'], [])).rejects.toThrow('dance.mp4 shows people');
  await expect(check(['dance.mp4', 'dance2.mp4'], ['ada.png'])).rejects.toThrow('dance2.mp4 shows people');
});

test('the video that a film follows comes with its template, and no program hands it to a service', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const [project, served] = [await newFolder(), await newFolder()];
  const video = Buffer.from('the video that is followed, long enough to be told from a word'.repeat(3));
  await writeFile(join(served, 'film.mp4'), video);
  await mkdir(join(served, 'parts'));
  await writeFile(join(served, 'parts/title.html'), '<h1>Title</h1>');
  await runFile('tar', ['-czf', join(served, 'parts.tgz'), '-C', join(served, 'parts'), '.']);
  const server = createServer((asked, answer) =>
    readFile(join(served, asked.url!)).then(
      (bytes) => answer.end(bytes),
      () => answer.writeHead(404).end(),
    ),
  ).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  // Port 0 lets the system choose, so the address can be built only once the server listens. No
  // await may come between listen and this line, or the event could pass unheard.
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const recordReceived = vi.fn(async () => undefined);
  const bring = (more: object) =>
    importExample(
      project,
      { id: 'a', name: 'A', reference: `${address}/film.mp4`, referenceName: 'Slow citrus.mp4', ...more },
      {
        serviceAddress: async () => address,
        recordReceived,
        signal: new AbortController().signal,
        async importFile(_project, file, name) {
          await copyFile(file, join(project, name));
          return name;
        },
      },
    );
  // Worked out at run time, because tar stores file times and the archive differs from run to run.
  const sha256 = createHash('sha256')
    .update(await readFile(join(served, 'parts.tgz')))
    .digest('hex');
  const template = { url: `${address}/parts.tgz`, sha256, slug: 'citrus' };
  const withoutTemplate = { name: 'Slow citrus.mp4' };
  expect(await bring({}), 'most examples have none').toEqual(withoutTemplate);
  // Only the last hex digit changes, 0 to 1 and all others to 0, so the digest keeps its form yet
  // cannot match. This has to come before the successful import: afterwards the existing folder
  // alone would give the same result.
  expect(await bring({ template: { ...template, sha256: sha256.replace(/.$/, (last) => (last === '0' ? '1' : '0')) } })) //
    .toEqual(withoutTemplate);
  expect(await bring({ template })).toEqual({ ...withoutTemplate, template: 'citrus' });
  expect(recordReceived).toHaveBeenCalledWith(project, ['templates/citrus']);
  expect(await readFile(join(project, 'templates/citrus/title.html'), 'utf8')).toBe('<h1>Title</h1>');
  expect(await bring({ template }), 'a folder of the film is never replaced').toEqual(withoutTemplate);
  await expect(bring({ reference: 'http://elsewhere.example/film.mp4' })).rejects.toThrow('not offered any more');

  await expect(refuseReference(project, 'Slow citrus.mp4')).rejects.toThrow('somebody else made it');
  // No expect is needed, as a rejection would fail the test. The video is barred as a reference,
  // while this file of its template may be used.
  await refuseReference(project, 'templates/citrus/title.html');

  const form = new FormData();
  form.set('file', new File([video], 'mine.mp4'));
  // The Response turns the form into multipart bytes. Its content type names the boundary, so
  // header and body must both come from this one object.
  const sent = new Response(form);
  const encoded = video.toString('base64');
  const json = (value: unknown) => ({ type: 'application/json', body: Buffer.from(JSON.stringify(value)) });
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><image href="data:image/png;base64,${encoded}"/></svg>`;
  // Without `refused` an upload must pass. The drawing of a drawing starts with a comment of 5000
  // spaces and breaks its base64 every 76 letters with a line break written as a number. The one
  // after it puts 20 million letters in front and writes the first letter of the video's base64,
  // d, as the number 100.
  const cases = {
    whole: { type: 'video/mp4', body: video, refused: 'somebody else made it' },
    'in a form': {
      ...{ type: sent.headers.get('content-type')!, body: Buffer.from(await sent.arrayBuffer()) },
      refused: 'somebody else made it',
    },
    'in JSON': {
      ...json({ images: [{ data: `data:video/mp4;base64,${encoded}` }] }),
      refused: 'somebody else made it',
    },
    'in a drawing': { type: 'image/svg+xml', body: Buffer.from(drawing), refused: 'somebody else made it' },
    'in a drawing of a drawing': {
      type: 'image/svg+xml',
      body: Buffer.from(
        `<!--${' '.repeat(5000)}--><svg><image href="data:image/svg+xml;base64,${Buffer.from(drawing)
          .toString('base64')
          .replaceAll(/.{76}/g, '$&&#10;')}"/></svg>`,
      ),
      refused: 'somebody else made it',
    },
    'in a drawing with a large picture, letters written as numbers': {
      type: 'image/svg+xml',
      body: Buffer.from(
        `<svg><image href="data:image/png;base64,${'A'.repeat(2e7)}"/>${drawing.replace(encoded, `&#${encoded.charCodeAt(0)};${encoded.slice(1)}`)}</svg>`,
      ),
      refused: 'somebody else made it',
    },
    'in an archive': {
      ...{ type: 'application/gzip', body: await readFile(join(served, 'parts.tgz')), refused: 'not archives' },
    },
    'where nobody looks': { ...json({}), path: '/v3/assets/direct-uploads', refused: 'looked at first' },
    'not readable': { type: 'application/json', body: Buffer.from('{'), refused: 'cannot be read' },
    'only read': { type: 'video/mp4', body: video, method: 'GET' },
    'a wish': json({ prompt: 'a red boat '.repeat(20) }),
  } as Record<string, { type: string; body: Buffer; path?: string; method?: string; refused?: string }>;
  for (const [name, { body, method = 'POST', path = '/v3/assets', refused, type }] of Object.entries(cases)) {
    const upload = { method, path, headers: new Headers({ 'content-type': type }), body };
    expect(await uploadRefusal(project, upload), name).toEqual(refused ? expect.stringContaining(refused) : undefined);
    // `served` holds the same film as a plain file but had no example imported into it, so even
    // the archive and the unreadable body pass there.
    expect(await uploadRefusal(served, upload), `${name}, in a project of its own`).toBeUndefined();
  }
});
