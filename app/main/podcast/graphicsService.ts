/*
 * Gives the graphics work what it needs from the app: faces, people's names, the brand kit, fonts,
 * catalog items, moments, background removal and stills of the film. Most entries pass a call on
 * to another service; the catalog list and the looks for faces are kept here, because they are
 * asked for repeatedly. Both are kept as promises, so callers at the same time share one piece of
 * work, and both are dropped on failure so that a later call can try again.
 */
import { addItem } from '@vantora/cli/catalog/addItem.ts';
import { readCatalog } from '@vantora/cli/catalog/readCatalog.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { builtInCharacters } from '@vantora/core/build/builtInFonts.ts';
import { familyKey } from '@vantora/core/fonts/families.ts';
import { createGraphics } from '@vantora/podcast/graphics/graphicsWork.ts';
import type { GraphicItem } from '@vantora/podcast/graphics/graphicsParts.ts';
import { vettedItems } from '@vantora/podcast/graphics/vettedItems.data.ts';
import { namesOf } from '@vantora/podcast/people/namesOf.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { Folder, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { createRecentlyUsed } from '@vantora/studio-server/media/recentlyUsed.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { brandsOf } from '../brands/brandService.ts';
import { footageOf } from '../footage/footageService.ts';
import { googleFontsOf } from '../fonts/googleFonts.ts';
import type { Host } from '../host.ts';
import { backgroundsOf } from '../making/backgroundService.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { podcastOf } from './podcastService.ts';

/**
 * Longest side of a still, in pixels.
 */
const stillSide = 960;

/** Names, figures, quotes and pictures over a cut. */
export const graphicsOf = oncePerApp((host: Host) => {
  const { emit, joints, paths } = host;
  const { addressOf, filmPages, writes } = studioOf(host);
  const { runs } = podcastOf(host);
  const footage = footageOf(host);
  const looks = createRecentlyUsed<ReturnType<typeof footage.lookAt>>({ count: 500 });
  // Unset until the first request, and again after a reading that failed.
  let items: Promise<GraphicItem[]> | undefined;

  async function readItems(): Promise<GraphicItem[]> {
    const catalog = await readCatalog({ VANTORA_RESOURCES: paths.resources });
    // With hasOwn, a name such as "toString" does not pass by way of the object's prototype.
    const vetted = catalog.items.filter(({ name }) => Object.hasOwn(vettedItems, name));
    const stills = join(catalog.folder, 'stills');
    // Without a folder of stills the items are still listed, each with still set to null.
    const pictures = await readdir(stills).catch(() => []);
    return Promise.all(
      vetted.map(async ({ files, name, title }) => {
        const file = files[0]!;
        const facts = compositionFactsOf(String(await readInside(catalog.folder, file)));
        // The dash ends the name: "quote" does not pick up "quotes-1.png".
        const still = pictures.find((picture) => picture.startsWith(`${name}-`));
        // A variable without a label is shown by its id.
        const vars = (facts?.variables ?? []).map(({ id, label, type, default: value }) => ({
          ...{ id, type, label: label ?? id, default: value },
        }));
        return {
          item: name,
          title,
          file,
          seconds: facts?.duration ?? 5,
          vars,
          still: still ? join(stills, still) : null,
        };
      }),
    );
  }

  async function takeStills(project: Folder, times: readonly Seconds[], size: Size): Promise<Uint8Array[]> {
    // No times, no page: opening one only to close it again is spared.
    if (!times.length) return [];
    // Only ever makes smaller: 1920 by 1080 gives 0.5 and a still of 960 by 540, while 640 by 360
    // stays at 1.
    const scale = Math.min(1, stillSide / Math.max(size.width, size.height));
    const page = await filmPages.open({ address: addressOf(projectIdOf(project)), size, scale, queue: 'agents' });
    try {
      const pictures: Uint8Array[] = [];
      // One after another, because all pictures come from the same page, which can show only one
      // moment at a time.
      for (const at of times) pictures.push(await page.pictureAt(at, { quality: 85 }));
      return pictures;
    } finally {
      // Also runs when a picture fails, so the page does not stay open.
      await page.close();
    }
  }

  const graphics = createGraphics(
    {
      runs,
      faces: {
        lookAlong: (...asked) => footage.lookAlong(...asked),
        /** The same moments are looked at with every change of the list. */
        lookAt(file, at, signal) {
          // Three decimals make moments within the same millisecond one key: 1.23456 and 1.2349
          // both become 1.235.
          const key = `${file} ${at.toFixed(3)}`;
          const known = looks.get(key);
          if (known) return known;
          const look = looks.keep(key, footage.lookAt(file, at, signal));
          // A failed look is forgotten, so the next request looks again. The caller still gets the
          // failure, from the promise returned below.
          look.catch(() => looks.forget(key));
          return look;
        },
      },
      // Empty names are left out. Without a list of names the result is undefined, which is not
      // the same as an empty list.
      peopleOf: async (project) => (await namesOf(project))?.filter(Boolean),
      async kitOf(project) {
        // Without an account, or when signed out, there is no kit and the brands are not asked.
        if (!(await joints.ask('account')?.signedIn())) return undefined;
        const brands = brandsOf(host);
        const kit = await brands.kitFor(project);
        return kit && brands.client.read(kit.id);
      },
      // The built-in fonts are asked first; the Google list counts only for a family they do not
      // have.
      knowsFont: async (family) =>
        (await builtInCharacters(familyKey(family))) !== undefined || googleFontsOf(host).has(family),
      catalog() {
        items ??= readItems();
        // Clears the kept promise after a failure; otherwise every later call would get the same
        // error.
        items.catch(() => (items = undefined));
        return items;
      },
      async addItem(project, name) {
        const catalog = await readCatalog({ VANTORA_RESOURCES: paths.resources });
        // The kept list holds only a shortened form of each item, so the full one is read again
        // here. The name must be one from the catalog.
        const item = catalog.items.find((one) => one.name === name)!;
        return (await addItem(item, { catalog: catalog.folder, project, force: false })).written;
      },
      // Without a moment library the list is empty. Fetching has no such fallback: it needs the
      // library to be there.
      moments: async () => joints.ask('momentLibrary')?.list() ?? [],
      fetchMoment: async (project, moment) => joints.ask('momentLibrary')!.fetch(project, moment),
      removeBackground: (project, asset, span, signal) =>
        backgroundsOf(host).removals.remove({
          ...{ project, asset, span, way: 'here', signal, onProgress: () => undefined },
        }),
      takeStills,
      tellBuild: (projectPath, progress) => emit('podcast:graphicsBuild', { projectPath, progress }),
    },
    writes,
  );
  // Cancelling in the podcast service thereby reaches a build of graphics too.
  podcastOf(host).onCancel(graphics.cancelBuild);
  return graphics;
});
