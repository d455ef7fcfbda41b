import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setTimeout as wait } from 'node:timers/promises';

import type { FolderFacts } from './folderFacts.ts';
import type { FolderReads } from './folderReads.ts';
import { posterUrl } from '../pictures/posterRecord.ts';
import type { RecentRecord, Recents } from './recents.ts';

export interface HomeListParts {
  recents: Pick<Recents, 'read' | 'change'>;
  reads: Pick<FolderReads, 'read' | 'isSilent' | 'isBlocked'>;
  readFacts: (path: string, isExample: boolean) => Promise<FolderFacts>;
  idOf: (path: string) => string;
  /** When the poster's picture was made; nothing where there is none. */
  posterTime: (id: string) => Promise<Epoch | undefined>;
  /** The facts of slow folders have come: the list can be read again. */
  onLate: () => void;
  /** How long the list waits for folders. */
  patienceMs?: number;
}

/** Folders of one drive come one after the other; the list is told once for many. */
const gatherMs = 100;

interface Read {
  facts: FolderFacts | null;
  posterMtime?: Epoch;
}

/** The person's projects with what their folders tell. No drive holds up the list. */
export function createHomeList({
  recents,
  reads,
  readFacts,
  idOf,
  posterTime,
  onLate,
  patienceMs = 150,
}: HomeListParts) {
  /** What each folder told last. What came too late for its list is `unseen`, and is not asked again for the next one. */
  const last = new Map<string, { read: Read; unseen: boolean }>();
  let telling: NodeJS.Timeout | undefined;

  async function read({ path, film, posterPath }: RecentRecord): Promise<Read> {
    const posterMtime = posterPath ? await posterTime(idOf(path)) : undefined;
    const poster = posterMtime ? { posterMtime } : {};
    let isGivenUp = false;
    const facts = await reads.read(path, 'facts', async () => {
      const found = await readFacts(path, film !== undefined);
      // The drive has woken after all.
      if (isGivenUp) keep(path, { facts: found, ...poster }, true);
      return found;
    });
    isGivenUp = facts === null;
    return { facts, ...poster };
  }

  function keep(path: string, answer: Read, isLate: boolean) {
    last.set(path, { read: answer, unseen: isLate });
    if (isLate) telling ??= setTimeout(tellLate, gatherMs).unref();
  }

  async function readInTime(record: RecentRecord, deadline: Promise<unknown>): Promise<Read | undefined> {
    const { path } = record;
    const known = last.get(path);
    if (known?.unseen) {
      known.unseen = false;
      return known.read;
    }
    let inTime: Read | undefined;
    let isLate = false;
    const reading = read(record).then((answer) => {
      inTime = answer;
      if (answer.facts) keep(path, answer, isLate);
    });
    await Promise.race([reading, deadline]);
    isLate = inTime === undefined;
    reading.catch(() => {}); // the next list tries again
    return inTime ?? known?.read;
  }

  function tellLate() {
    telling = undefined;
    onLate();
  }

  async function list(): Promise<RecentProject[]> {
    const records = await recents.read();
    const giveUp = new AbortController();
    const deadline = wait(patienceMs, undefined, { ref: false, signal: giveUp.signal }).catch(() => {});
    const answers = await Promise.all(
      records.map((record) => readInTime(record, deadline).catch((): Read => ({ facts: null }))),
    );
    giveUp.abort();
    keepMarks(recents, records, answers).catch((failure: unknown) => noteError(failure, 'recentsMarks'));
    return records.map((record, at) => entryOf(record, idOf(record.path), answers[at], reads));
  }

  return {
    list,
    /** One project as the list tells of it, however long its folder takes. */
    async describe(record: RecentRecord): Promise<RecentProject> {
      return entryOf(record, idOf(record.path), await read(record), reads);
    },
  };
}

function entryOf(
  record: RecentRecord,
  id: string,
  read: Read | undefined,
  reads: HomeListParts['reads'],
): RecentProject {
  const { copiedFrom, folderMark, posterPath: made, ...kept } = record;
  // Its address goes by the id, which has changed when the project was moved.
  const posterPath = made && posterUrl(id);
  const facts = read?.facts;
  const entry: RecentProject = { ...kept, id, realPath: facts?.realPath ?? record.path };
  if (reads.isBlocked()) entry.readingBlocked = true;
  if (!facts) {
    return {
      ...entry,
      ...(posterPath && { posterPath }),
      ...(folderMark && { pendingMark: folderMark }),
      ...(reads.isSilent(record.path) && { folderSilent: true }),
    };
  }
  if (facts.gone) return { ...entry, folderGone: true, ...(posterPath && { posterPath }) };
  const { width, height, seconds, topic = record.name } = facts.composition;
  return {
    ...entry,
    folderMark: facts.mark,
    ...(copiedFrom?.folderMark === facts.mark && {
      copiedFrom: { owner: copiedFrom.owner, reviewProjectId: copiedFrom.reviewProjectId },
    }),
    ...(facts.changed !== undefined && { changed: facts.changed }),
    ...(posterPath && read.posterMtime && { posterPath, posterMtime: read.posterMtime }),
    ...(facts.createdAt > 0 && { createdAt: facts.createdAt }),
    ...(facts.editedAt > 0 && { editedAt: facts.editedAt }),
    ...(width && height && { compositionWidth: width, compositionHeight: height }),
    ...(seconds && { compositionSeconds: seconds }),
    topic: /^untitled/i.test(topic) ? '' : topic,
  };
}

/** A folder that is moved by hand can be found again by its mark. */
async function keepMarks(recents: Pick<Recents, 'change'>, records: RecentRecord[], reads: (Read | undefined)[]) {
  const marks = new Map<string, Pick<RecentRecord, 'folderMark' | 'folderDevice'>>();
  records.forEach(({ path, folderMark, folderDevice }, at) => {
    const facts = reads[at]?.facts;
    if (!facts || facts.gone || (facts.mark === folderMark && facts.device === folderDevice)) return;
    marks.set(path, { folderMark: facts.mark, folderDevice: facts.device });
  });
  if (!marks.size) return;
  await recents.change((list) => list.map((record) => ({ ...record, ...marks.get(record.path) })));
}
