/*
 * Lists a project's media with how often the film uses each file, and adds rows for files that are
 * named but missing. Each listing follows the references from the film's page, then joins the
 * counts with file facts, the manifest and what is learned of lengths and fonts. Learning may take
 * longer than the list waits; then the list goes out without it, and `onLearned` tells when a new
 * one is worth asking for. Texts already read and facts already learned are shared between
 * listings.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { readFontFacts } from '@vantora/parsers/fonts/fontFacts.ts';
import { hiddenFromMedia, isMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FileFacts } from '@vantora/studio-server/files/fileFacts.ts';
import { joined } from '@vantora/studio-server/files/manyFiles.ts';
import { listReadable } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { openInside, readInside } from '@vantora/system/files/insideProject.ts';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { brotliDecompress } from 'node:zlib';
import { readMediaManifest } from './mediaManifest.ts';
import type { References } from '@vantora/core/references/readReferences.ts';
import { readPage } from '@vantora/studio-server/reading/readPage.ts';
import { countUses } from './countUses.ts';
import { createKeptFacts } from './keptFacts.ts';
import { createRelistPace, relistMs } from './relistPace.ts';

export interface ListOptions {
  /** The compositions as well. */
  pages?: boolean;
  /** Everything in the project's folder. */
  allFiles?: boolean;
}

type Learned = Pick<ListedMedia, 'durationSeconds' | 'font'>;

/**
 * Stands both for files with nothing to learn and for those not learned in time.
 */
const unknown: Learned = { durationSeconds: null };
const mostTextBytes = 4 * 1024 * 1024;
const keptTexts = 500;
const probesAtOnce = 3;
/** Nobody waits longer for the lengths of films than for their names. */
const patienceMs = 250;
const isPage = (path: ProjectPath) => /\.html?$/i.test(path);
/** A few kilobytes of a stranger's font can unpack to gigabytes. */
const unpack = (bytes: Uint8Array) => promisify(brotliDecompress)(bytes, { maxOutputLength: 64 * 1024 * 1024 });

/** Pages that carry pictures in themselves grow without end; what they name stands in their first part as a rule. */
async function readBeginning(project: Folder, path: ProjectPath): Promise<string> {
  const file = await openInside(project, path);
  try {
    // `end` is the last byte read and not the one after it, hence the minus one. The stream leaves
    // closing to the `finally` below.
    const chunks = file.createReadStream({ end: mostTextBytes - 1, autoClose: false });
    return Buffer.concat((await chunks.toArray()) as Buffer[]).toString('utf8');
  } finally {
    await file.close();
  }
}

export interface MediaListParts {
  media: Pick<ProjectMediaFacts, 'secondsOf'>;
  /** Lengths of films take a process each to find out, so they are kept from launch to launch. */
  keptIn: string;
  /** Settles when nobody waits for the first picture of a film. */
  whenQuiet?: () => Promise<void>;
  /** The list is the same, but more is known of its files now. */
  onLearned?: (project: Folder) => void;
}

export function createMediaList({ media, keptIn, whenQuiet, onLearned }: MediaListParts) {
  const known = createKeptFacts<Learned>(keptIn);
  // For all projects together, by full path.
  const texts = new Map<string, { key: string; found: References }>();

  const inTurn = createSlots(probesAtOnce);
  const secondsOf = (project: Folder, path: ProjectPath) =>
    inTurn(async () => {
      // Awaited inside the slot, so films that wait for quiet hold their slots, and no more than
      // three probes start once it comes.
      await whenQuiet?.();
      return media.secondsOf(project, path);
    });

  async function learn(project: Folder, { path, size, modifiedAtMs }: FileFacts): Promise<Learned> {
    const kind = kindOf(path);
    if (kind === 'image' || kind === 'other') return unknown;
    const find = async (): Promise<Learned | undefined> => {
      if (kind === 'font') {
        const font = await readFontFacts(await readInside(project, path), unpack);
        // A font that tells nothing still gives a fact, so it is kept and not read again.
        return { ...unknown, ...(font && { font: { ...font } }) };
      }
      const durationSeconds = await secondsOf(project, path);
      // No length, or a length of 0, is not kept, so the next list asks again.
      return durationSeconds ? { durationSeconds } : undefined;
    };
    // Size and time are part of the key, so a file that changed is learned anew.
    return (await known.get(`${join(project, path)}\n${size}:${modifiedAtMs}`, find)) ?? unknown;
  }

  const relistDue = createRelistPace();
  const heldBack = new Set<Folder>();

  /** A recording that still grows is new to every list: pages would list, hear of it and list again without a pause. */
  function tellLearned(project: Folder, paths: readonly ProjectPath[]): void {
    // `filter` asks about every path, so each one's clock is set; `some` would stop at the first
    // that is due.
    if (paths.filter((path) => relistDue(join(project, path))).length) return onLearned?.(project);
    // One timer for each project is enough, however many files are held back.
    if (heldBack.has(project)) return;
    heldBack.add(project);
    // Without `unref` this timer could keep the process alive.
    setTimeout(() => heldBack.delete(project) && onLearned?.(project), relistMs).unref();
  }

  return async function listProjectMedia(project: Folder, options: ListOptions = {}): Promise<ListedMedia[]> {
    const [files, manifest] = await Promise.all([listReadable(project), readMediaManifest(project)]);
    const byPath = new Map(files.map((file) => [file.path, file]));
    const has = (path: ProjectPath) => byPath.has(path);
    let paths: string | undefined;

    const { uses, restorable } = await countUses(FILM_PAGE, async (path) => {
      const facts = byPath.get(path);
      if (!facts) return undefined;
      const file = join(project, path);
      const before = texts.get(file);
      // What a text names depends on which files there are, so it is read anew when one has come or gone.
      const key = `${facts.key}\n${files.length}`;
      // A file without a key is read for every list.
      if (facts.key && before?.key === key) return before.found;
      const text = await readBeginning(project, path);
      // Made at most once for a list, and only if some text has to be read.
      paths ??= joined(byPath.keys());
      const found = await readPage('references', text, path, paths).catch(() => undefined);
      // What can't be read is not kept, so the next list tries it again.
      if (!found) return undefined;
      // Emptied whole at 500, which also drops texts of files that are long gone.
      if (texts.size >= keptTexts) texts.clear();
      texts.set(file, { key, found });
      return found;
    });

    const isShown = (path: ProjectPath) =>
      (isMedia(path) || (options.pages === true && isPage(path))) && !hiddenFromMedia(path);
    const listed = files.filter(({ path }) => options.allFiles || isShown(path));
    const late = new Map<ProjectPath, Promise<Learned>>();
    // One timer for all files, so the rows wait 250 ms together and not each in turn.
    const patience = wait(patienceMs);
    const learnSoon = async (file: FileFacts): Promise<Learned> => {
      const learning = learn(project, file);
      const learned = await Promise.race([learning, patience]);
      // The timer gives undefined and `learn` never does, so undefined means that time ran out.
      // The learning goes on.
      if (!learned) late.set(file.path, learning);
      return learned ?? unknown;
    };
    const rows = await Promise.all(
      listed.map(async (file): Promise<ListedMedia> => {
        const { path, size, modifiedAtMs } = file;
        const { name = basename(path), ...made } = manifest.get(path) ?? {};
        const facts = {
          path,
          name,
          kind: kindOf(path),
          sizeBytes: size,
          modifiedAtMs,
          ...(await learnSoon(file)),
        };
        const marks = {
          ...(restorable.has(path) && { restorable: restorable.get(path)! }),
          ...(!isShown(path) && { folderOnly: true as const }),
        };
        // The order matters: fields from the manifest replace those found here, and the marks come
        // last.
        return { ...facts, usedCount: uses.get(path) ?? 0, ...made, ...marks };
      }),
    );
    // Tells once, when all late files have ended, those that failed included.
    if (late.size) void Promise.allSettled(late.values()).then(() => tellLearned(project, [...late.keys()]));
    // A render that is named but gone is not reported as missing.
    const gone = [...uses].filter(([path]) => !has(path) && !path.startsWith('renders/'));
    for (const [path, usedCount] of gone)
      rows.push({
        path,
        name: basename(path),
        kind: kindOf(path),
        sizeBytes: 0,
        modifiedAtMs: 0,
        durationSeconds: null,
        usedCount,
        missing: true,
      });
    const order = new Map([...uses.keys()].map((path, index) => [path, index]));
    // Files that the film doesn't name share the last place; the sort is stable, so they keep the
    // order of the listing.
    const placeOf = ({ path }: ListedMedia) => order.get(path) ?? order.size;
    return rows.toSorted((one, other) => placeOf(one) - placeOf(other));
  };
}

export type ListProjectMedia = ReturnType<typeof createMediaList>;
