import type { CatalogItem, catalogBridge } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { type StillParts, createCatalogStills } from '@vantora/catalogue/catalogStills.ts';
import { join } from 'node:path';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import type { CatalogItems } from '../joints.ts';
import { stepOf } from '../media/mediaService.ts';
import { studioOf } from '../studio/studioService.ts';
import { captureStill } from './captureStill.ts';

/** Transitions, looks and blocks that can be added to a film, wherever they come from. */
export interface Catalog extends Pick<CatalogItems, 'installed'>, Pick<StillParts, 'contentKey'> {
  list: () => Promise<CatalogItem[]>;
  /** The picture that an item has brought along: then none has to be made. */
  ownStill?: (name: string) => Promise<{ key: string; file: string } | undefined>;
  /** Fetches the app's own copy of an item, unless it is there. */
  install: (name: string) => Promise<void>;
  installedIn: (project: Folder) => Promise<CatalogItem[]>;
  targetsIn: (project: Folder) => Promise<{ name: string; target: string; compositionId: string }[]>;
  /** `target`: the item's own page among what it brings. */
  add: (
    project: Folder,
    name: string,
  ) => Promise<{ title: string; tags: string[]; written: ProjectPath[]; target: ProjectPath; snippet?: string }>;
  preview: (name: string) => Promise<Record<string, unknown>>;
  /** The copies of items that play on a page are not cleared away. */
  setPlaying: (page: string, names: string[]) => void;
}

const manifests = ['vantora.json', 'vantora.lock.json'];

/** Brings a catalogue to the pages: its list with pictures, and adding an item as one step of the person's. */
export function installCatalog(host: Host, catalog: Catalog): void {
  const { cleanup, handlers, links, log, mainWindow, paths, shell } = host;
  const { open } = projectsOf(host);
  const studio = studioOf(host);
  const life = new AbortController();
  cleanup.add(() => life.abort());

  async function capture(name: string) {
    catalog.setPlaying('catalog-still', [name]);
    try {
      await catalog.install(name);
      // Hidden pages have no rights: like a browser tab, this one comes by a link.
      const address = new URL(links.toApp());
      address.pathname = '/catalog-still.html';
      address.searchParams.set('name', name);
      return await captureStill(shell.hidden, address.href, life.signal);
    } finally {
      catalog.setPlaying('catalog-still', []);
    }
  }

  const stills = createCatalogStills({
    root: join(paths.data, 'catalog-stills'),
    contentKey: catalog.contentKey,
    capture,
    log,
  });
  async function addTo(folder: Folder, name: string, undo?: unknown) {
    const add = () => catalog.add(folder, name).then((result) => ({ result, paths: result.written }));
    return (await studio.writes.change(folder, { label: `Added ${name}`, ...stepOf(undo) }, manifests, add)).result;
  }

  host.joints.provide('catalogItems', {
    async still(name, key) {
      const own = await catalog.ownStill?.(name);
      return own?.key === key ? own.file : stills.fileOf(name, key);
    },
    installed: catalog.installed,
    registry: { list: catalog.list, install: addTo },
  });
  void mainWindow.opened.then(() => stills.sweep(async () => (await catalog.list()).map(({ name }) => name)));

  handlers.add({
    async 'catalog:list'() {
      const withKeys = (await catalog.list()).map(async (item) => {
        const still = (await catalog.ownStill?.(item.name))?.key ?? (await stills.keyOf(item.name));
        return { ...item, ...(still && { still }) };
      });
      return Promise.all(withKeys);
    },
    'catalog:installed': async (_event, project) => catalog.installedIn(await open.check(project)),
    'catalog:targets': async (_event, project) => catalog.targetsIn(await open.check(project)),
    async 'catalog:add'(_event, project, name, undo) {
      const folder = await open.check(project);
      studio.assertProjectWritable(folder);
      return addTo(folder, String(name), undo);
    },
    'catalog:still': async (_event, name) => (await stills.still(String(name))) ?? null,
    'catalog:preview': (_event, name) => catalog.preview(name),
    'catalog:playing'({ sender }, names) {
      const playing = Array.isArray(names) ? names.filter((name) => typeof name === 'string') : [];
      catalog.setPlaying(sender.kind === 'window' ? sender.windowId : 'browser', playing);
    },
  } satisfies Handlers<typeof catalogBridge>);
}
