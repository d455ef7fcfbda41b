/*
 * Serves the catalogue from the app's own resources: it reads the shipped list, describes the
 * items, copies them for preview and adds them to films. Reading, describing and installing each
 * keep their promise, so calls that overlap share one piece of work. Previews live in a folder
 * that is emptied before the first install, and a film's items are told from its own vantora.json.
 * The finished catalogue is handed to the general installer, which answers the pages.
 */
import { blockPreviewPage, componentPreviewPage } from '@vantora/catalogue/previewPage.ts';
import { addItem } from '@vantora/cli/catalog/addItem.ts';
import { type CatalogItem as ShippedItem, readCatalog } from '@vantora/cli/catalog/readCatalog.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { mkdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { APP_VERSION } from '../vantoraCli.ts';
import type { Host } from '../host.ts';
import { type Catalog, installCatalog } from './installCatalog.ts';

interface ShippedCatalogParts {
  /** The app's shipped files. */
  resources: Folder;
  /** Where items lie that are played before they are in a film. */
  previews: Folder;
}

/**
 * Lists the items that a film's vantora.json names. Both defaults let an older or smaller file
 * pass: without "items" the list is empty, and an entry without "compositionId" gets an empty one.
 */
const listed = z.object({
  items: z.array(z.object({ name: z.string(), target: z.string(), compositionId: z.string().default('') })).default([]),
});

/** The ready-made pieces that come with the app: they are there without a connection, and without the maker's services. */
function createShippedCatalog({ resources, previews }: ShippedCatalogParts): Catalog {
  let reading: ReturnType<typeof readCatalog> | undefined;
  const read = () => {
    reading ??= readCatalog({ VANTORA_RESOURCES: resources });
    // A failed read is forgotten, so the next call reads the files again instead of getting the
    // same failure.
    reading.catch(() => (reading = undefined));
    return reading;
  };
  const described = new Map<string, Promise<CatalogItem>>();
  const installing = new Map<string, Promise<Folder>>();
  // One removal for the whole catalogue: installs that start together wait for the same promise,
  // so none of them deletes what another has just copied.
  let cleared: Promise<void> | undefined;

  // Only a block has its size and length read from its first file; other items pass through as
  // they are. A block that states no duration is listed with 5 seconds.
  async function describe(folder: Folder, item: ShippedItem): Promise<CatalogItem> {
    const facts = item.type === 'block' ? compositionFactsOf(String(await readInside(folder, item.files[0]!))) : null;
    return { ...item, ...(facts && { width: facts.width, height: facts.height, duration: facts.duration ?? 5 }) };
  }

  // Takes whatever a page has sent: a name that matches no item ends in a refusal, which quotes at
  // most 60 characters of it.
  async function find(name: unknown) {
    const { folder, items } = await read();
    const item = items.find((one) => one.name === name);
    if (!item) throw new Refusal(`The catalogue has no item “${String(name).slice(0, 60)}”.`);
    return { folder, item };
  }

  async function list(): Promise<CatalogItem[]> {
    const { folder, items } = await read();
    return Promise.all(
      items.map((item) => {
        // The promise is kept rather than its result, so two lists asked for at once read each
        // item's file once.
        const known = described.get(item.name) ?? describe(folder, item);
        described.set(item.name, known);
        return known;
      }),
    );
  }

  /** Anew in each launch: the app may have been updated. */
  async function install(name: string): Promise<Folder> {
    await (cleared ??= rm(previews, { recursive: true, force: true }));
    const { folder, item } = await find(name);
    const place = join(previews, item.name);
    await mkdir(place, { recursive: true });
    try {
      await addItem(item, { catalog: folder, project: place, force: true });
      const path = item.files[0]!;
      const html = String(await readInside(folder, path));
      const facts = item.type === 'block' ? compositionFactsOf(html) : null;
      const page = facts
        ? blockPreviewPage({ ...facts, path, isTransition: item.tags.includes('transition') })
        : componentPreviewPage(html);
      // Written after the item's own files, since the page plays what was copied beside it.
      await writeInside(place, 'index.html', page);
      return place;
    } catch (failure) {
      // Half a copy must not stay behind. The failure goes on to the caller, which then forgets
      // this install so that a later one can start afresh.
      await rm(place, { recursive: true, force: true, maxRetries: 5 });
      throw failure;
    }
  }

  /** Each once, however many ask for it. */
  function installed(name: string): Promise<Folder> {
    // The promise is stored before anything is awaited, so a second caller finds it. Only a
    // failure takes it out again; a finished copy serves until the app ends.
    const known = installing.get(name) ?? install(name);
    installing.set(name, known);
    known.catch(() => installing.delete(name));
    return known;
  }

  /** Changes with the item's files. */
  async function stateOf(name: string): Promise<string | undefined> {
    const { folder, items } = await read();
    const item = items.find((one) => one.name === name);
    const texts = await Promise.all(item?.files.map((file) => readInside(folder, file)) ?? []);
    // Hashes each file first and then the joined hashes: an item with two files gives two lines,
    // whose hash is cut to 12 characters. An unknown item gives undefined, not the hash of
    // nothing.
    return item && contentHash(texts.map(contentHash).join('\n')).slice(0, 12);
  }

  async function targetsIn(project: Folder) {
    const text = await unlessMissing(readInside(project, 'vantora.json'));
    const read = () => listed.parse(text ? JSON.parse(String(text)) : {}).items;
    // Starting from a resolved promise turns an exception from JSON.parse or the schema into a
    // rejection, which the catch makes an empty list.
    const items = await Promise.resolve()
      .then(read)
      .catch(() => []); // damaged: adding an item says so
    // The history leaves this file alone, so it may name what an undo has taken out.
    const there = await Promise.all(items.map(({ target }) => unlessMissing(readInside(project, target))));
    return items.filter((_item, at) => there[at] !== undefined);
  }

  async function add(project: Folder, name: string) {
    const { folder, item } = await find(name);
    const { written, snippet } = await addItem(item, { catalog: folder, project, force: false });
    return {
      title: item.title,
      tags: item.tags,
      written,
      target: item.files[0]!,
      ...(snippet !== undefined && { snippet }),
    };
  }

  return {
    list,
    async install(name) {
      await installed(name);
    },
    // Unlike install, this never rejects: an item that cannot be copied is answered with
    // undefined.
    installed: async (name) => installed(name).catch(() => undefined),
    async contentKey(name) {
      const state = await stateOf(name);
      // The version is part of the key, so stills are made anew after an update even where the
      // item's files are the same.
      return state && `${APP_VERSION}-${state}`;
    },
    async ownStill(name) {
      const key = await stateOf(name);
      // The file name carries the state of the item it shows. Once the item's files differ, the
      // name no longer matches, and the shipped picture is passed over.
      const file = join(resources, 'catalog', 'stills', `${name}-${key}.webp`);
      return key !== undefined && (await unlessMissing(stat(file))) ? { key, file } : undefined;
    },
    async installedIn(project) {
      const names = new Set((await targetsIn(project)).map(({ name }) => name));
      return (await list()).filter(({ name }) => names.has(name));
    },
    targetsIn,
    add,
    async preview(name) {
      await installed(name);
      // The install before this has already refused unknown names, so the item is in the list. A
      // block without a duration arrives here with 5 seconds, and the 3 apply to items that have
      // none at all.
      const { width = 1920, height = 1080, duration = 3 } = (await list()).find((one) => one.name === name)!;
      return { width, height, duration };
    },
    // Their copies are small, and go with the next launch.
    setPlaying: () => {},
  };
}

/** The catalogue that comes with the app. */
export const installShippedCatalog = (host: Host): void =>
  installCatalog(
    host,
    createShippedCatalog({ resources: host.paths.resources, previews: join(host.paths.data, 'catalog-previews') }),
  );
