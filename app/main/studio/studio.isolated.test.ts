/*
 * Runs the studio's server and bridge in a whole app started in a home of its own, and looks at
 * both from outside: HTTP answers by status and body, bridge calls by what they return, and the
 * files left on disk. All tests but the last use the one app and project made in beforeAll, so
 * what a test provides or listens to stays for those after it. The helper ask sends the proof by
 * default; without it, it sends only a null origin.
 */
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { readdir, readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createDraftPaths } from '@vantora/projects/draftPaths.ts';
import { handOver } from '@vantora/projects/handedPaths.ts';
import { startInHome, type AppInHome } from '../projects/app.testkit.ts';
import { projectsOf } from '../projects/projectService.ts';

const film = '<div id="root" data-composition-id="main" data-width="640" data-height="360" data-duration="2"></div>';
const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>';
let app: AppInHome;
let project: string;

/** As the main process itself, or with no proof at all. */
const ask = (path: string, { method = 'GET', proof = true } = {}) =>
  fetch(app.host.server.baseUrl + path, { method, headers: proof ? app.host.server.headers : { origin: 'null' } });

// The item folder serves as a catalogue entry, Pictures holds a file from outside the projects,
// and closed becomes a second project by its entry among the recent ones. The film project is
// created through the bridge and then registered as open.
beforeAll(async () => {
  app = await startInHome({
    '.pages/vantora.svg': picture,
    'item/preview.html': `<script data-vna-runtime="1">stale()</script>${film}<img src="a.svg">`,
    'item/a.svg': picture,
    'Pictures/new.svg': picture,
    'closed/index.html': film,
    'closed/its.svg': picture,
  });
  ({ path: project } = await app.call<{ path: string }>('projects.create', 'Film'));
  await projectsOf(app.host).recents.touch({ path: app.at('closed'), name: 'Closed', openedAt: '2026-01-01' });
  projectsOf(app.host).open.register(project);
});
afterAll(() => app.close());

// The first answer is false because nobody provides the joint yet, and the route accepts nothing
// but true. The provider stays in place afterwards.
test('tools count as shared only when their owner says so', async () => {
  const told = async () => (await ask('api/tool-sharing')).json();
  expect(await told()).toEqual({ sharing: false });
  app.host.joints.provide('sharesTools', () => true);
  expect(await told()).toEqual({ sharing: true });
});

test('while an agent works in a terminal the project is read, and changed by no route', async () => {
  const api = `api/projects/${projectIdOf(project)}`;
  let isAtWork = true;
  // The listener is not removed, so it looks at isAtWork at each call. Other folders stay free.
  app.host.joints.hear('lock', (folder) => (isAtWork && folder === project ? 'An agent works there.' : undefined));
  // These three requests are already under way when the read is added to them, so all four meet
  // the lock.
  const changes = ['files/notes.txt', 'import', 'relink'].map((route) => ask(`${api}/${route}`, { method: 'POST' }));
  const answers = await Promise.all([ask(`${api}/files/index.html`), ...changes]);
  const folder = await app.call('media.createFolder', project, 'clips');
  // Released before the expectations, so that a failure here does not leave the project locked for
  // the later tests that import into it.
  isAtWork = false;
  // The read passes with 200, and each of the three POST requests gets 423, the status for locked.
  expect(answers.map(({ status }) => status)).toEqual([200, 423, 423, 423]);
  // The bridge call returns the same sentence that the route puts under error. The listing shows
  // that neither way left a file or folder behind.
  expect([await answers[1]!.json(), await readdir(project)]).toEqual([
    { error: folder },
    expect.not.arrayContaining(['notes.txt', 'clips']),
  ]);
});

test('pages of the app’s own films and of the catalogue need a proof; what such sealed pages load needs none', async () => {
  const registry = { list: async () => [], install: async () => ({}) };
  const items = { still: async () => undefined, installed: async () => app.at('item'), registry };
  await app.call('catalog.list');
  // Writes onto the object the joint already gives, so the catalogue routes, which ask for it
  // again, meet these members.
  Object.assign(app.host.joints.ask('catalogItems')!, items);
  // The sources have no release whose film it could be.
  expect([(await ask('whats-new/film')).status, (await ask('whats-new/film', { proof: false })).status]).toEqual([
    404, 403,
  ]);
  // The number is the status without proof; with proof each address gives 200. An escaped p is
  // written %70, so the fourth address is the third spelt differently and must need the same
  // proof.
  for (const [path, withoutProof] of [
    ['whats-new/runtime.js', 200],
    ['install-film/icon.png', 200],
    ['catalog/iris/preview', 403],
    ['catalog/iris/%70review', 403],
    ['catalog/iris/a.svg', 200],
  ] as const)
    expect([(await ask(path)).status, (await ask(path, { proof: false })).status], path).toEqual([200, withoutProof]);
  // A name becomes part of a path, and an escaped slash makes another route of an address.
  for (const path of ['..%2Firis/a.svg', '..%5Ciris/a.svg', 'a%2Firis/preview', '..%2Firis/still.png'])
    expect([(await ask(`catalog/${path}`)).status, (await ask(`catalog/${path}`, { proof: false })).ok], path).toEqual([
      404,
      false,
    ]);
  // With plain slashes this address is open to all, as the list above shows. With escaped ones it
  // is a single path segment, and the exemption must not cover it.
  expect((await ask('catalog%2Firis%2Fa.svg', { proof: false })).status).toBe(403);
  // The item's own runtime script has to be gone from the page, and the player's has to be there.
  const page = await (await ask('catalog/iris/preview')).text();
  expect([page.includes('stale()'), page.includes('__playerReady')]).toEqual([false, true]);
});

// Both paths are handed over first, so the refusal is about what they are. The first case depends
// on closed being among the recent projects.
test.each([
  { why: 'a file of another project', path: 'closed/its.svg', says: 'lies among your projects' },
  { why: 'a folder in place of a picture', path: 'Pictures', replacement: true, says: 'Choose a file to take' },
])('$why is not taken in', async ({ path, replacement, says }) => {
  handOver([app.at(path)]);
  expect(await app.call('assets.importDropped', project, [app.at(path)], { replacement })).toContain(says);
});

// The file keeps its name and lands in the project's assets folder with the same content.
test('a handed file takes a picture’s place', async () => {
  const path = app.at('Pictures/new.svg');
  handOver([path]);
  expect(await app.call('media.check', project, { kind: 'project', path }, 'image')).toBe('ready');
  await app.call('assets.importDropped', project, [path], { replacement: true });
  expect(await readFile(`${project}/assets/new.svg`, 'utf8')).toBe(picture);
});

// In order: a poster that was not made yet gives 404, asking to make it gives 202, and asking for
// an unknown project gives 404 even with make.
test('asking for a poster to be made is no failure, showing one that is missing is', async () => {
  const asked = [projectIdOf(project), `${projectIdOf(project)}?make`, 'none?make'].map((id) => ask(`posters/${id}`));
  expect((await Promise.all(asked)).map(({ status }) => status)).toEqual([404, 202, 404]);
});

// A second object on the same file plays the restart: it can know the path only from the disk.
test('what was picked for an unsent message is known after a restart', async () => {
  await createDraftPaths(app.at('drafts.json')).keep('/code/site');
  expect(await createDraftPaths(app.at('drafts.json')).restoreDraftPaths()).toEqual(['/code/site']);
});
