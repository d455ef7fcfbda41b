/*
 * Keeps styles as folders named by their id, each with a small record and a copy of the package.
 * Reads first wait for a one-time mending of what an interrupted change has left, then go by the
 * record. Changes run one after another under a lock on the whole folder. A new style is filled in
 * a working folder and renamed into place, so a half-copied one never bears a style's id.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { SavedStyle } from '@vantora/studio-contracts/styles/savedStyle.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { codeOf, retryWhileBusy } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { cp, mkdir, readdir, rename, rm, stat } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { z } from 'zod';

/**
 * The id is not in the record: the folder's name is the id, and it is added on reading.
 */
const savedStyle = z.object({ name: z.string(), projectPath: z.string(), savedAt: z.number() });
/**
 * Ids become part of paths, so this keeps other names out, and it also leaves the working folders
 * out of the list.
 */
const isStyleId = (name: string) => /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/.test(name);

const recordFile = 'style.json';
const packageFolder = 'package';
/** Folders being filled or emptied; one that is left over is of no use. */
const working = '.saving-';
/** An old style that waits for the new one to take its place. */
const replacing = '.replacing-';
const longestName = 80;

/**
 * Carries the style that holds the name, so that whoever catches it can tell which one is in the
 * way.
 */
export class StyleNameTaken extends Refusal {
  readonly style: SavedStyle;
  constructor(style: SavedStyle) {
    super(`There is a style called ${JSON.stringify(style.name)} already. Give this one another name.`);
    this.style = style;
  }
}

interface NewStyle {
  name: string;
  projectPath: Folder;
  /** Copied with everything in it. */
  packageDir: Folder;
  /**
   * The style whose id and place the new one takes; saving is refused if it is gone. Without it a
   * fresh id is made.
   */
  replaceId?: string;
}

/** The person's styles, a folder each. A folder is the old style or the new one, whole, whatever happens meanwhile. */
export function createStyleLibrary(folder: Folder) {
  // Shared by all callers, so those that come while the mending goes on wait for the same promise.
  let mended: Promise<void> | undefined;

  /** The app may have ended between two renames. */
  async function mend() {
    for (const name of await readdir(folder).catch(() => [])) {
      const id = name.startsWith(replacing) ? name.slice(replacing.length) : undefined;
      // A style set aside is lost only if nothing stands under its id; then it goes back. If its
      // successor is in place, the old one is leftover and is removed.
      const isLost = id !== undefined && isStyleId(id) && !(await stat(join(folder, id)).catch(() => undefined));
      if (isLost) await retryWhileBusy(() => rename(join(folder, name), join(folder, id)));
      else if (id !== undefined || name.startsWith(working)) await remove(join(folder, name));
    }
  }
  const whole = () =>
    (mended ??= mend().catch((failure: unknown) => {
      // Forgotten, so that the next call tries the mending again. This one goes on with what is
      // there, as the failure is only noted.
      mended = undefined;
      noteError(failure, 'styleLibrary');
    }));

  async function read(id: string): Promise<SavedStyle | undefined> {
    if (!isStyleId(id)) return undefined;
    const record = await readJsonOr(join(folder, id, recordFile), undefined);
    // A record of the wrong shape throws, unlike a missing one, which gives undefined.
    return record === undefined ? undefined : { id, ...savedStyle.parse(record) };
  }

  async function list(): Promise<SavedStyle[]> {
    await whole();
    const names = (await readdir(folder).catch(() => [])).filter(isStyleId);
    // One unreadable style is noted and left out, so it does not take the others from the list.
    const read = await Promise.all(names.map((id) => readOrNote(id)));
    return read.filter((style) => style !== undefined).toSorted((a, b) => b.savedAt - a.savedAt);
  }
  const readOrNote = (id: string) =>
    read(id).catch((failure: unknown) => noteError(failure, 'savedStyle') as undefined);

  async function find(id: string): Promise<SavedStyle> {
    await whole();
    const style = await read(id);
    if (!style) throw new Refusal('This style is no longer saved.');
    return style;
  }

  /** `replaceId`: the style that may have the name. Answers the name as it is kept. */
  async function checkName(name: string, replaceId?: string): Promise<string> {
    const clean = cleanName(name);
    // The style being replaced or renamed does not stand in its own way, so it may keep its name
    // or change only its case.
    const holder = (await list()).find((style) => style.id !== replaceId && sameName(style.name, clean));
    if (holder) throw new StyleNameTaken(holder);
    return clean;
  }

  // Fills a working folder first, and only then touches the old style: the old one is set aside,
  // the new one takes its place, and the old one is deleted last. It relies on the caller holding
  // the lock, since the name is checked well before it is taken.
  async function place({ packageDir, replaceId, ...asked }: NewStyle): Promise<SavedStyle> {
    if (replaceId !== undefined) await find(replaceId);
    const name = await checkName(asked.name, replaceId);
    const style = { id: replaceId ?? randomUUID(), name, projectPath: asked.projectPath, savedAt: Date.now() };
    const [home, aside] = [join(folder, style.id), join(folder, `${replacing}${style.id}`)];
    // Made beside the styles, so that putting it in place is a rename and not another copy.
    const made = join(folder, `${working}${randomUUID()}`);
    try {
      await mkdir(made, { recursive: true });
      await cp(packageDir, join(made, packageFolder), { recursive: true });
      const { id: _, ...record } = style;
      await writeJson(join(made, recordFile), record);
      if (replaceId !== undefined) {
        // A filled folder left under this name would make the rename below fail.
        await remove(aside); // of an earlier time
        await retryWhileBusy(() => rename(home, aside));
      }
      try {
        await retryWhileBusy(() => rename(made, home));
      } catch (failure) {
        // The new one could not move in, so the old one returns before the failure is passed on.
        if (replaceId !== undefined) await retryWhileBusy(() => rename(aside, home));
        throw failure;
      }
      // The new style is in place by now, so a failure to delete the old one is noted and does not
      // fail the save.
      if (replaceId !== undefined) await remove(aside).catch((failure: unknown) => noteError(failure, 'styleLibrary'));
      return style;
    } finally {
      // After a success the folder has moved away and this finds nothing; after a failure it
      // clears the half-made copy.
      await remove(made);
    }
  }

  /** One change at a time. */
  const change = <Result>(work: () => Promise<Result>) => withFileLock(folder, work);
  // Does not check the id; its callers call `find` first, which refuses anything that is no saved
  // style.
  const packageOf = (id: string) => join(folder, id, packageFolder);

  return {
    list,
    find,
    checkName,
    save: (asked: NewStyle) => change(() => place(asked)),
    rename: (id: string, name: string) =>
      change(async () => {
        const { id: _, ...style } = await find(id);
        const renamed = { ...style, name: await checkName(name, id) };
        await writeJson(join(folder, id, recordFile), renamed);
        return { id, ...renamed };
      }),
    remove: (id: string) =>
      change(async () => {
        await find(id);
        const gone = join(folder, `${working}${randomUUID()}`);
        // The rename takes the style away in one step. If the app ends during the deletion, what
        // is left has a working name and the next mending clears it.
        await retryWhileBusy(() => rename(join(folder, id), gone));
        await remove(gone);
      }),
    ofProject: async (project: Folder) =>
      (await list()).filter(({ projectPath }) => pathKey(projectPath) === pathKey(project)),
    /** The film has another folder now. */
    follow: (from: Folder, to: Folder) =>
      change(async () => {
        for (const { id, ...style } of await list())
          if (pathKey(style.projectPath) === pathKey(from))
            await writeJson(join(folder, id, recordFile), { ...style, projectPath: to });
      }),
    async files(id: string): Promise<string[]> {
      await find(id);
      const entries = await readdir(packageOf(id), { recursive: true, withFileTypes: true });
      // Paths are relative to the package and have forward slashes on every platform, as in
      // "parts/title.html".
      return entries
        .filter((entry) => entry.isFile())
        .map((entry) => relative(packageOf(id), join(entry.parentPath, entry.name)).split(sep).join('/'))
        .toSorted();
    },
    async readFile(id: string, path: string): Promise<string> {
      await find(id);
      return readInside(packageOf(id), path).then(String, (failure: unknown) => {
        if (codeOf(failure) === 'ENOENT') throw new Refusal(`This style has no file ${JSON.stringify(path)}.`);
        throw failure;
      });
    },
  };
}

export type StyleLibrary = ReturnType<typeof createStyleLibrary>;

/**
 * `force` makes a missing path no error, which the clearing up after a save needs.
 */
const remove = (path: string) => retryWhileBusy(() => rm(path, { recursive: true, force: true }));

const sameName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** In one line. */
function cleanName(name: string): string {
  // " Ferry\n look " becomes "Ferry look". The second trim is for a cut that falls right after a
  // space.
  const clean = name
    .normalize('NFC')
    .replaceAll(/[\s\p{C}]+/gu, ' ')
    .trim()
    .slice(0, longestName)
    .trim();
  if (!clean) throw new Refusal('Give the style a name.');
  return clean;
}
