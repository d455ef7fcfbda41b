/*
 * Signs one scene so that its pictures can outlive edits elsewhere in the film. The returned
 * function keeps an answer for each project, scene and mount, and has it worked out again when the
 * signature of the whole changes. That work isolates the scene, follows the files it loads, and
 * signs the project with the unrelated files left out.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { withPlainNames } from '@vantora/core/references/projectPaths.ts';
import { readPage } from '../reading/readPage.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { createSignatures } from '../files/signature.ts';

const kept = 500;

/** The files that a page loads by name, through all its scenes. */
async function loadedBy(project: Folder, html: string, path: ProjectPath, found = new Set<ProjectPath>()) {
  for (const { kind, path: named } of await readPage('filesLoaded', html, path)) {
    if (found.has(named)) continue;
    // Noted before the scene is entered, so scenes that load each other do not recurse without
    // end.
    found.add(named);
    if (kind === 'scene')
      await loadedBy(project, await readInside(project, named).then(String, () => ''), named, found);
  }
  return found;
}

/** Changes only with what a scene shown alone depends on: an edit elsewhere in the film leaves its pictures good. */
export function createSceneSignatures() {
  const signatureOf = createSignatures();
  const known = new Map<string, { under: string; signature: Promise<string> }>();

  async function sign(project: Folder, path: ProjectPath, mount: string): Promise<string> {
    const [page, scene] = await Promise.all(
      [FILM_PAGE, path].map((one) => readInside(project, one).then(String, () => '')),
    );
    const alone = (await readPage('isolated', page!, path, scene!, mount)) ?? '';
    // Both walks fill one set: first from the isolated page, then from the scene's own file.
    const needed = await loadedBy(project, scene!, path, await loadedBy(project, alone, FILM_PAGE));
    // A script or style sheet may load whatever the film names elsewhere.
    const isOpen = [...needed].some((file) => /\.(?:m?js|css)$/i.test(file));
    const texts = [
      alone,
      ...(await Promise.all(
        [...needed, path].filter(isPage).map((one) => readInside(project, one).then(String, () => '')),
      )),
    ].map(withPlainNames);
    // Compares the bare file name, so a text with "boat.svg" also holds a file of that name in
    // another folder. This keeps too much rather than too little.
    const isNamed = (file: ProjectPath) => texts.some((text) => text.includes(file.slice(file.lastIndexOf('/') + 1)));
    const others = [...(await loadedBy(project, page!, FILM_PAGE))].filter(
      (file) => !needed.has(file) && file !== path,
    );
    // The film's page is left out since the hash of the isolated page stands for it.
    const leftOut = new Set([FILM_PAGE, ...others.filter((file) => isPage(file) || (!isOpen && !isNamed(file)))]);
    return `${await signatureOf(project, leftOut)}:${contentHash(alone).slice(0, 12)}`;
  }

  return function sceneSignatureOf(project: Folder, path: ProjectPath, under: string, mount = ''): Promise<string> {
    const key = `${project}\0${path}\0${mount}`;
    if (known.get(key)?.under !== under) {
      if (known.size >= kept) known.clear();
      const signature = sign(project, path, mount);
      known.set(key, { under, signature });
      // Callers share the promise while it runs; a failed one is dropped so that the next call
      // tries again.
      signature.catch(() => known.delete(key));
    }
    return known.get(key)!.signature;
  };
}

const isPage = (path: ProjectPath) => /\.html?$/i.test(path);
