/*
 * Publishes a one-second film, imports it again by its link and checks the size of the video and
 * the source that came with it. A link to a video is then imported, analysed and copied into the
 * project. The calls go to the app's `desktop` object through `ask`, not through buttons, and
 * later ones need the link or path that earlier ones returned. The app and the house are closed
 * even if a check fails.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab } from './appInTab.testkit.ts';

/**
 * Its size and its teal background are what the checks look for after the import.
 */
const page =
  '<!doctype html><body data-composition-id="main" data-start="0" data-duration="1" data-width="320" data-height="180" style="margin:0"><div data-start="0" data-duration="1" style="position:absolute;inset:0;background:teal"></div></body>';

test('a film that somebody has published is filmed and read, and so is a video behind a link', async () => {
  const house = await openHouse();
  const app = await openAppInTab(
    {},
    {
      env: { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' },
      async prepare(projects) {
        await mkdir(join(projects, 'Boat'));
        await writeFile(join(projects, 'Boat/index.html'), page);
        await writeFile(join(projects, 'Boat/project.json'), '{"name":"Boat"}');
      },
    },
  );
  // The function runs inside the page and cannot see variables from here, so area, method and
  // arguments travel as one value. `ask('share', 'publish', film)` calls
  // `desktop.share.publish(film)` there.
  const ask = <Answer>(area: string, method: string, ...args: unknown[]) =>
    app.page().evaluate(
      ([of, name, given]) => {
        const { desktop } = globalThis as unknown as {
          desktop: Record<string, Record<string, (...a: unknown[]) => unknown>>;
        };
        return desktop[of]![name]!(...given);
      },
      [area, method, args] as const,
    ) as Promise<Answer>;
  try {
    const film = join(app.projects, 'Boat');
    const { link } = await ask<{ link: { url: string } }>('share', 'publish', film);
    const published = await ask<{ path: string; source: string }>('assets', 'importLink', { url: link.url });
    expect((await probe(published.path)).video).toMatchObject({ width: 320, height: 180 });
    expect(await readFile(join(published.source, 'index.html'), 'utf8')).toContain('background:teal');

    const video = await ask<{ path: string }>('assets', 'importLink', { url: 'tiktok.com/@mara/video/1' });
    expect(await ask('assets', 'analyzeReference', { path: video.path })).toMatchObject({ kind: 'aroll' });
    const { name } = await ask<{ name: string }>('assets', 'importReference', film, video.path);
    expect((await probe(join(film, name))).video).toMatchObject({ width: 320 });
  } finally {
    await app.close();
    await house.close();
  }
}, 240_000);
