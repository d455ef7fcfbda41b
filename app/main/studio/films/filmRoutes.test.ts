import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { Hono } from 'hono';
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { ServerEnv } from '../../server/slots.ts';
import { installFilmRoutes, isFilmPart } from './filmRoutes.ts';

test('the news of a build are a sealed film that finds all that it loads', async () => {
  const routes = new Hono<ServerEnv>();
  const scenes = [{ headline: 'Cuts <b>by words</b>', seconds: 60 }, { headline: 'Faster' }];
  installFilmRoutes(routes, {
    film: async (build) => (build === '7' ? { scenes } : undefined),
    installFilm: 'gone.html',
    appMark: 'app/renderer/public/vantora.svg',
    files: { serveFileWithRange: async (_request, file) => (existsSync(file) ? new Response('') : undefined) },
  });
  const answer = await routes.request('/whats-new/film?build=7');
  const html = await answer.text();
  expect(answer.headers.get('content-security-policy')).toBe('sandbox allow-scripts');
  // The sum is 18 seconds, so the 60 that the first scene asks for are not taken as they are. The
  // markup in its headline must not arrive as a tag.
  expect([compositionFactsOf(html)?.duration, html.includes('<b>')]).toEqual([2 + 10 + 4 + 2, false]);
  // Takes the addresses from the page itself, so a newly used font or script is checked without a
  // change here.
  for (const [path] of html.matchAll(/\/(?:whats-new|install-film)\/[\w./-]+/g)) {
    const request = new Request(`http://studio.localhost${path}`);
    expect([isFilmPart(request), (await routes.request(request)).status], path).toEqual([true, 200]);
  }
  // Build 8 is unknown to the film function above, and gone.html cannot be read.
  for (const path of ['/whats-new/film?build=8', '/install-film/'])
    expect((await routes.request(path)).status).toBe(404);
});
