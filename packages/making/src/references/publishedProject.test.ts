/*
 * Publishes a small zipped project through the site's HTTP API, brings it back by its public link
 * and checks what reaches the filming step, which steps are told and where the film ends up. The
 * same link is then tried after the project is no longer shared, with and without a token, and
 * links that name no published project are read last.
 */
import { zipOf } from '@vantora/system/files/zip/zip.testkit.ts';
import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openMaking } from '../making.testkit.ts';
import { createKeptReferences } from './keptReferences.ts';
import { bringPublishedProject, publishedId } from './publishedProject.ts';

let making: Awaited<ReturnType<typeof openMaking>>;
beforeEach(async () => void (making = await openMaking()));
afterEach(() => making.close());

async function publish(files: Parameters<typeof zipOf>[0]) {
  const { token, zentrikApi: site } = (await making.access())!;
  const call = async (path: string, body: object) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const answer = await fetch(site + path, { method: 'POST', headers, body: JSON.stringify(body) });
    return ((await answer.json()) as { data: Record<string, string> }).data;
  };
  const zip = new Uint8Array(zipOf(files));
  const sha256 = createHash('sha256').update(zip).digest('hex');
  // The size and hash describe the very bytes that the PUT below sends, and `upload_key` ties that
  // upload to the project made from it.
  const { upload_key, upload_url } = await call('/v1/vantora/project-uploads', { bytes: zip.length, sha256 });
  await fetch(upload_url!, { method: 'PUT', body: zip });
  const { project_id, url } = await call('/v1/vantora/projects', { title: 'Slow/citrus', upload_key });
  return { site, url: url!, unshare: () => call(`/v1/vantora/projects/${project_id}/unshare`, {}) };
}

test('a project that somebody has published is filmed without what only its maker needs', async () => {
  const hidden = { name: 'film/.vantora/chats.json', text: '{}' };
  const film = ['film/index.html', 'film/meta.json'].map((name) => ({ name, text: '{}' }));
  const { site, unshare, url } = await publish([...film, hidden]);
  const kept = createKeptReferences(join(making.project, 'references'));
  const told: string[] = [];
  const bring = (token?: string) => {
    const parts = {
      ...{ site, kept, token: async () => token },
      async film(project: string, file: string) {
        // The outer `film/` folder and the hidden `.vantora/chats.json` are both gone by the time
        // filming starts.
        expect(await readdir(project)).toEqual(['index.html', 'meta.json']);
        await writeFile(file, 'a video');
      },
    };
    const how = {
      signal: new AbortController().signal,
      tell(at: string) {
        // Downloading and filming report many times, so repeats in a row are dropped and only the
        // order of steps is compared.
        if (told.at(-1) !== at) told.push(at);
      },
    };
    return bringPublishedProject(publishedId(new URL(url), site)!, parts, how);
  };
  const { name, path } = await bring();
  // The slash of the title "Slow/citrus" must not reach the file name, where it would mean a
  // folder.
  expect([name, await readFile(path, 'utf8')]).toEqual(['Slow-citrus.mp4', 'a video']);
  expect(told).toEqual(['waiting', 'downloading', 'filming']);

  await unshare();
  await expect(bring()).rejects.toThrow('Sign in if it was shared with you');
  await expect(bring('mine')).rejects.toThrow('Ask for a new link');
  // Both refused tries failed before a folder was made for them, so only the first film's folder
  // remains.
  expect(await readdir(kept.root)).toHaveLength(1);
  expect(publishedId(new URL('https://www.tiktok.com/p/1'), site)).toBeUndefined();
  // Another origin answers nothing, but a page of the site itself that is not under `/p/` is
  // refused aloud.
  expect(() => publishedId(new URL('/r/abc', site), site)).toThrow('Only published projects');
});
