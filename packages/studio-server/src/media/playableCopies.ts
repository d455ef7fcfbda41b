import { PROXY_CACHE_BYTES } from '@vantora/core/limits.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import type { Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { mkdirInside, replaceUnder } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { createHash } from 'node:crypto';
import { lstat, readdir, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { readFacts, sideFolder } from '../files/projectFiles.ts';
import { copyBox } from './copyBox.ts';
import { encodeCopy, type CopyVariant } from './encodeCopy.ts';
import { createSharedWork } from './sharedWork.ts';
import { createSlots } from './slots.ts';

const folder = `${sideFolder}/playable`;
const atOnce = 2;
const failureHoldsMs = 60_000;
const idleMs = 30 * 86_400_000;
const unfinishedMs = 86_400_000;
/** Another copy of the app may be at the same film; if it has ended, its lock gives way at once. */
const longestWaitMs = 60 * 60_000;

export interface CopyOptions {
  box?: Size;
  /** Also when it has failed a moment ago. */
  again?: boolean;
}

export interface PlayableCopiesParts {
  factsOf: (project: Folder, path: ProjectPath) => Promise<MediaFacts | null>;
  onError: (failure: unknown) => void;
}

/** What was not used for long goes, and the oldest when all of it takes too much room. */
async function sweep(project: Folder): Promise<void> {
  const names = (await unlessMissing(readdir(join(project, folder)))) ?? [];
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(project, folder, name);
      const facts = await unlessMissing(lstat(path));
      return { path, size: facts?.size ?? 0, usedAt: facts?.mtimeMs ?? 0 };
    }),
  );
  let bytes = files.reduce((sum, { size }) => sum + size, 0);
  for (const { path, size, usedAt } of files.toSorted((a, b) => a.usedAt - b.usedAt)) {
    if (/\.(?:lock|pieces)$/.test(path) && Date.now() - usedAt < unfinishedMs) continue; // somebody may be at it
    if (bytes <= PROXY_CACHE_BYTES && Date.now() - usedAt < idleMs) return;
    await rm(path, { recursive: true, force: true });
    bytes -= size;
  }
}

/** Copies of films that the browser cannot show, kept beside the project and made once. */
export function createPlayableCopies({ factsOf, onError }: PlayableCopiesParts) {
  const work = createSharedWork<ProjectPath>();
  const inSlot = createSlots(atOnce);
  const failed = new Map<string, { failure: unknown; at: number }>();
  /** Places of copies that somebody waits for. */
  const wanted = new Set<string>();
  const quit = new AbortController();

  async function make(
    project: Folder,
    path: ProjectPath,
    copy: ProjectPath,
    variant: CopyVariant,
    box: Size,
    signal: AbortSignal,
  ) {
    const media = await factsOf(project, path);
    if (!media?.video) throw new Error(`${path} holds no film.`);
    const place = join(project, copy);
    await mkdirInside(project, folder);
    const encode = async () => {
      if (await readFacts(project, copy)) return; // another copy of the app has made it
      const request = { file: join(project, path), media, variant, box, pieces: `${place}.pieces`, signal };
      await replaceUnder(project, copy, (temporary) =>
        encodeCopy({ ...request, background: !wanted.has(place) }, temporary),
      );
    };
    await withLockFile(`${place}.lock`, encode, { signal, limitMs: longestWaitMs });
    await sweep(project);
    return copy;
  }

  async function findOrMake(
    project: Folder,
    path: ProjectPath,
    variant: CopyVariant,
    signal: AbortSignal,
    { box = copyBox(undefined), again = false, isWanted = true }: CopyOptions & { isWanted?: boolean } = {},
  ): Promise<ProjectPath> {
    const facts = await readFacts(project, path);
    if (!facts) throw new Error(`${path} is not there.`);
    const key = JSON.stringify([path, facts.size, facts.modifiedAtMs, variant, box]);
    const name = createHash('sha256').update(key).digest('hex').slice(0, 32);
    const copy = `${folder}/${name}.${variant === 'vp8' ? 'webm' : 'mp4'}`;
    if (await readFacts(project, copy)) {
      const now = new Date();
      await utimes(join(project, copy), now, now); // its age counts from its last use
      return copy;
    }
    const place = join(project, copy);
    const before = failed.get(place);
    if (before && !again && Date.now() - before.at < failureHoldsMs) throw before.failure;
    if (isWanted) wanted.add(place);
    try {
      return await work.join(place, signal, (stop) =>
        inSlot(() => make(project, path, copy, variant, box, stop)).catch((failure: unknown) => {
          if (!stop.aborted) failed.set(place, { failure, at: Date.now() });
          throw failure;
        }),
      );
    } finally {
      wanted.delete(place);
    }
  }

  return {
    copyOf: (project: Folder, path: ProjectPath, variant: CopyVariant, signal: AbortSignal, options?: CopyOptions) =>
      findOrMake(project, path, variant, signal, options),
    /** Begins before anybody asks, and goes on when the page that asked is gone. */
    prepare(project: Folder, path: ProjectPath, variant: CopyVariant): void {
      findOrMake(project, path, variant, quit.signal, { isWanted: false }).catch((failure: unknown) => {
        if (!quit.signal.aborted) onError(failure);
      });
    },
    end: () => quit.abort(),
  };
}

export type PlayableCopies = ReturnType<typeof createPlayableCopies>;
