/*
 * Runs the client, the caches and the notes for agents against a development service that is
 * opened anew for every test, so requests, revisions and failures are real ones. `open` wires the
 * parts together around one changeable sign-in, and `tell` orders the service to fail or to scan
 * faster. Most changes pass the revision that was read before them, and a stale one is refused.
 * The later tests follow a kit's files from a person's folder through the service to the folders
 * that agents read.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, mkdtemp, readFile, readdir, rm, stat, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { writePdf } from '../../../dev/service/brandKits/writePdf.ts';
import { openHouse } from '../../../dev/service/house.ts';
import { createKitClient } from './client/kitClient.ts';
import { collectContextFiles } from './context/collectContextFiles.ts';
import { createContextFileOps } from './context/contextFileOps.ts';
import { createContextFolders } from './context/contextFolder.ts';
import { contextFiles } from './context/kitFiles.ts';
import { createKitFileAdder } from './files/kitFileAdder.ts';
import { createKitFileCache } from './files/kitFileCache.ts';
import { createKitMediaSource } from './files/kitMediaSource.ts';
import { readFont } from './files/readFont.ts';
import { type KitForRequest, createBrandKitNotes } from './note/brandKitNotes.ts';
import type { CopyIntoProject } from './note/placeKitFiles.ts';

const holm = 'kit-holm';

async function open() {
  const house = await openHouse();
  const folder = await mkdtemp(join(tmpdir(), 'brands-'));
  onTestFinished(async () => {
    await house.close();
    await rm(folder, { recursive: true, force: true });
  });
  // Read again at every call, so `signIn` changes the person for parts that are already built,
  // also while their requests are under way.
  let who = 'ada';
  const person = { access: async () => house.access(who), signInNow: () => who };
  const client = createKitClient(person);
  const source = createKitMediaSource(person.access);
  const cache = createKitFileCache(join(folder, 'cache'), { source });
  const adder = createKitFileAdder({ person });
  const contextFor = createContextFolders({ root: join(folder, 'context'), cache, held: () => [] });
  const project = join(folder, 'film');
  await mkdir(project);
  let copies = 0;
  // Does the copying itself and counts it, so that a test can tell files placed anew from files
  // that were there. `onLanded` is called after a file is complete.
  const copy: CopyIntoProject = async (at, files, onLanded) => {
    for (const { from, path } of files) {
      await mkdir(dirname(join(at, path)), { recursive: true });
      await copyFile(from, join(at, path));
      copies++;
      onLanded(path);
    }
  };
  const noteWith = (kit: KitForRequest | null) =>
    createBrandKitNotes({ client, cache, copy, contextFor, kitFor: async () => kit, signInNow: person.signInNow });
  const tell = (what: 'orders' | 'scans', wish: object) =>
    fetch(`${house.address}/dev/${what}`, { method: 'POST', body: JSON.stringify(wish) });
  const parts = { client, cache, adder, context: createContextFileOps(client, adder), contextFor, person };
  return {
    ...parts,
    ...{ folder, project, noteWith, tell },
    // A function, because a plain number would be fixed at the moment the object is made.
    copies: () => copies,
    signIn: (id: string) => void (who = id),
  };
}
let app: Awaited<ReturnType<typeof open>>;
beforeEach(async () => {
  app = await open();
});

test('of two who change a kit at once one is told, and nothing is merged', async () => {
  const { client } = app;
  const { revision = 0 } = await client.read(holm);
  const changed = await client.setColorRole(holm, revision, 'Buoy', 'primary');
  const primary = ({ doc }: BrandKit) =>
    doc!.spec!.colors!.flatMap(({ name, role }) => (role === 'primary' ? name : []));
  expect(primary(changed)).toEqual(['Buoy']);
  // Both calls use the revision from before the colour changed. They touch other parts of the kit
  // and are refused all the same, as the revision stands for the whole kit. The last read shows
  // that neither left a trace.
  await expect(client.setRules(holm, revision, ['Never shout.'])).rejects.toThrow('The kit changed.');
  await expect(client.add(holm, revision, { category: 'colors', name: 'Sand' })).rejects.toMatchObject({ status: 409 });
  expect(await client.read(holm)).toEqual(changed);
});

test('a kit whose scan did not start is the next try’s', async () => {
  const { client, tell } = app;
  await tell('scans', { scanMs: 1 });
  // The kit gets made and then its scan is refused. The second `create` has to take up that kit,
  // which is why the list must show one Acme and not two.
  await tell('orders', { path: '/v1/brand/scan', how: 'refuse', status: 500, body: {} });
  await expect(client.create('acme.example')).rejects.toThrow('can’t be reached');
  const { brand_kit_id: id, job_id: job } = await client.create('acme.example');
  expect((await client.list()).kits.filter(({ name }) => name === 'Acme')).toHaveLength(1);
  expect(await client.job(job)).toMatchObject({ status: 'done' });
  expect((await client.read(id)).doc?.spec?.colors).toHaveLength(3);
});

test('the workspace’s kit is its own, and forgotten with the kit', async () => {
  const { client } = app;
  expect(await client.defaultKit()).toBe(holm);
  expect(await client.setDefault('kit-nattlys')).toEqual({ at: 'picked', kitId: 'kit-nattlys' });
  expect(await client.defaultKit()).toBe('kit-nattlys');
  expect(await client.remove('kit-nattlys')).toEqual({ at: 'done' });
  // Removing twice is an answer and not an error, and so is choosing a kit that is gone.
  expect(await client.remove('kit-nattlys')).toEqual({ at: 'gone' });
  expect(await client.defaultKit()).toBeNull();
  expect(await client.setDefault('kit-nattlys')).toEqual({ at: 'refused', why: 'not-openable' });
});

test('what one person was told is nobody else’s', async () => {
  const { client, signIn } = app;
  // Not awaited yet: both requests start as ada and finish after studio has signed in. Their
  // answers must be filed under the person who asked, so studio finds nothing kept and ada finds
  // her kit on return.
  const asked = Promise.all([client.list(), client.read(holm)]);
  signIn('studio');
  await asked;
  expect(client.kept(holm)).toBeUndefined();
  expect(await client.defaultKit()).not.toBe(holm);
  signIn('ada');
  expect(client.kept(holm)?.name).toBe('Holm Ferries');
});

test('a kit has one primary colour, also when a new one comes as that', async () => {
  const { client } = app;
  const { revision = 0 } = await client.read(holm);
  const { doc } = await client.add(holm, revision, {
    category: 'colors',
    name: 'Buoy',
    hex: '#C8A26B',
    role: 'primary',
  });
  // Holm starts with Fjord as its primary colour, so adding Buoy in that role has to take it from
  // Fjord in the same change.
  expect(doc!.spec!.colors!.filter(({ role }) => role === 'primary').map(({ hex }) => hex)).toEqual(['#C8A26B']);
});

test('a folder comes in as what its files are, and PDFs can be read', async () => {
  const { client, context, contextFor, folder, signIn } = app;
  const brief = join(folder, 'brief');
  await mkdir(brief);
  await writeFile(join(brief, '.hidden.md'), 'x');
  await writeFile(join(brief, 'tone.MD'), 'Calm.');
  // The second page is empty. It is left out of the text but still counted, so the last page is
  // marked 3 and the numbers agree with the PDF.
  await writeFile(join(brief, 'guide.pdf'), writePdf(['Sand and\nsalt', '', 'The end']));
  await writeFile(join(brief, 'scan.pdf'), writePdf(['']));
  await writeFile(join(brief, 'broken.pdf'), 'no PDF');
  await writeFile(join(brief, 'beach.png'), 'png');
  await writeFile(join(brief, 'notes.bin'), 'x');
  const found = await collectContextFiles([brief]);
  // Four for context: `tone.MD` and the three PDFs, the broken one included. `beach.png` is the
  // image, while the hidden file and `notes.bin` are passed over. The upper-case ending shows that
  // case doesn't matter.
  expect([found.context.length, found.images.length, found.videos.length]).toEqual([4, 1, 0]);

  const { revision = 0 } = await client.read('kit-nattlys');
  const kit = (await context.addCollected('kit-nattlys', revision, found))!;
  // One revision for each item added: four context files and one image.
  expect(kit.revision).toBe(revision + 5);
  expect(kit.doc!.spec!.product_surfaces!.at(-1)).toMatchObject({ owner_added: true, label: 'beach.png' });
  const made = await contextFor(kit);
  expect(made.names).toContain('brief/tone.MD');
  const read = (name: string) => readFile(join(made.folder!, name), 'utf8');
  expect(await read('brief/guide.pdf.txt')).toBe('[page 1]\nSand and\nsalt\n\n[page 3]\nThe end');
  // A PDF without readable text still gets its text file, which tells the agent why there is
  // nothing to read.
  expect(await read('brief/scan.pdf.txt')).toContain('it may be pictures of pages');
  expect(await read('brief/broken.pdf.txt')).toContain('Open the PDF itself.');
  expect(await read('rules.md')).toBe('- Show coffee being made, never people drinking it.\n');

  const tone = contextFiles(kit).find(({ name }) => name === 'brief/tone.MD')!;
  // The new file keeps the item's place and stem but brings its own ending, so `tone.MD` becomes
  // `tone.pdf` and the count stays at four.
  const replaced = await context.replaceFile('kit-nattlys', kit.revision!, tone.itemId, join(brief, 'guide.pdf'));
  expect(contextFiles(replaced).map(({ name }) => name)).toContain('brief/tone.pdf');
  expect(contextFiles(replaced)).toHaveLength(4);
  signIn('studio');
  await expect(contextFor(kit)).resolves.toMatchObject({ missing: [] }); // what is here stays readable
});

test('a file that does not arrive whole adds nothing', async () => {
  const { adder, client, folder, tell } = app;
  const file = join(folder, 'LOGO.PNG');
  await writeFile(file, 'png');
  // Stretches three bytes to 300,000, filled with zeros. The upload is then clearly larger than
  // the 3 bytes that the service is told to report below.
  await truncate(file, 300_000);
  const { revision = 0 } = await client.read(holm);
  const add = (path: string) =>
    adder.addFiles(holm, revision, [{ path, fields: { category: 'marks', kind: 'symbol' } }]);
  await tell('orders', { path: '/brand-storage/', how: 'drop' });
  await expect(add(file)).rejects.toThrow('The file could not be uploaded. Choose it again to retry.');
  // A success by its status, with a byte count that doesn't match the file. The count has to be
  // compared before the item is added to the kit.
  await tell('orders', { path: '/v1/brand/uploads/', how: 'refuse', status: 200, body: { bytes: 3 } });
  await expect(add(file)).rejects.toThrow('The whole file did not arrive. Choose it again to retry.');
  await expect(add(join(folder, 'a.exe'))).rejects.toThrow('Choose a PNG');
  await expect(add(folder)).rejects.toThrow('Choose a PNG');
  // Four failed tries have left the revision where it was, so no half-added item remains.
  expect((await client.read(holm)).revision).toBe(revision);
  // Somebody has changed the kit while the file was on its way.
  await client.verdict(holm, revision, 'colors/Buoy', 'drop');
  // Still passes the old `revision`, and succeeds: unlike a direct edit, adding an uploaded file
  // copes with a change made in between. Holm had four marks, so this is the fifth.
  expect((await add(file))!.doc!.spec!.marks).toHaveLength(5);
});

test('an agent gets a brand’s look, its rules, and files that lie in the project', async () => {
  const { copies, noteWith, project, signIn, tell } = app;
  const noteFor = noteWith({ id: holm, isPicked: true, isNamed: false });
  const { contexts, text } = await noteFor(project, undefined);
  expect(text).toContain('Colors: Fjord #12343B (primary), Buoy #F26B38 (accent)');
  expect(text).toContain('headline: Fraunces 600; body: Inter 400');
  expect(text).toContain('- Never put the logo on a photograph.');
  const [, logos = ''] = /Logos \(paths from this project's folder\): (.*)/.exec(text)!;
  const all = logos.split(', ');
  expect(all).toHaveLength(4);
  // The note's paths start at the project's folder, and the files must be there with real content
  // by the time the text is returned.
  for (const path of all) expect((await stat(join(project, path))).size).toBeGreaterThan(100);
  expect(existsSync(join(project, 'assets/brand-kit/kit-holm/Inter-400.woff2'))).toBe(true);
  expect(await readFont(join(project, 'assets/brand-kit/kit-holm/Inter-400.woff2'))).toMatchObject({ weight: 400 });
  expect(text).toContain(`keeps for this kit, in ${contexts[0]} (read only`);
  expect(await readdir(join(contexts[0]!, 'guide'))).toEqual(['brand-guide.pdf', 'brand-guide.pdf.txt']);

  // With the service dropping the request, the note has to come out word for word the same from
  // what is kept, and without copying a file again.
  const before = copies();
  // The same while the service is out of reach.
  await tell('orders', { path: '/v1/brand-kits/kit-holm', how: 'drop' });
  expect((await noteFor(project, undefined)).text).toBe(text);
  expect(copies()).toBe(before);

  const picked = { path: 'p', kind: 'brand', brand: { id: holm, section: 'colors', key: 'Foam' } };
  // The first item names one colour and gets that line alone, without the logos. The second points
  // to a kit that can't be loaded, which is told in the text instead of failing the message.
  const items = await noteFor(project, undefined, [picked, { ...picked, brand: { id: 'gone' } }]);
  expect(items.text).toMatch(/^\n\nSelected brand items for this message.*\nColors: Foam #F4EFE6 \(background\)\n/);
  expect(items.text).toContain("Selected brand references couldn't be loaded from gone.");
  expect(items.text).not.toContain('Logos');

  // Started as ada and overtaken by the sign-in on the next line. It has to reject, or one
  // person's brand would go out with another person's message.
  const asked = noteFor(project, undefined);
  signIn('studio');
  await expect(asked).rejects.toThrow('Your sign-in changed. Send your message again.');
  // The studio's account does not have the kit, and its projects show none.
  expect((await noteFor(project, undefined)).text).toBe('');
});

test('of a kit’s earlier states the newest stay, and those that agents still read', async () => {
  const { cache, client, folder } = app;
  let now = 0;
  const root = join(folder, 'states');
  // Handed over as a function and filled later, so the folder of revision 1 counts as held from
  // the moment it is pushed.
  const held: string[] = [];
  const contextFor = createContextFolders({ root, cache, held: () => held, now: () => now });
  const kit = await client.read(holm);
  for (const revision of [1, 2, 3, 4, 5, 6]) {
    const made = await contextFor({ ...kit, revision });
    if (revision === 1) held.push(made.folder!);
    // Moves the clock without waiting. When revision 6 is made, the states are 55, 44, 33, 22, 11
    // and 0 minutes old.
    now += 11 * 60_000;
  }
  // 4, 5 and 6 stay as the newest, and 1 because it is held. 2 and 3 are neither, so they go.
  expect((await readdir(join(root, holm))).toSorted()).toEqual(['1', '4', '5', '6']);
});
