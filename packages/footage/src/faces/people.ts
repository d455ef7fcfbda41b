/** Who is seen in a project's footage. What faces look like stays with the app: a project is shared and synced. */
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import { type Face, type FaceLook, normalized, samePerson, similarity } from './face.ts';

/**
 * What is kept of a person besides the embedding: how many faces were grouped into them, and their
 * middle face width as a whole number.
 */
const fact = z.object({ faces: z.number(), size: z.number() });
const store = z.object({
  /** By the hash of a file's content, as all of these. */
  people: z.record(z.string(), z.array(z.array(z.number()))).default({}),
  facts: z.record(z.string(), z.array(fact)).default({}),
  pending: z.record(z.string(), z.string()).default({}),
  files: z.record(z.string(), z.string()).default({}),
});
type Store = z.infer<typeof store>;

export interface KnownPerson {
  /** Where the person was seen before. */
  file: ProjectPath;
  score: number;
  faces: number;
}

interface PeopleParts {
  folder: Folder;
  /** The faces of a file at moments spread over it, or closely around one second. */
  looksOf: (file: string, around?: Seconds) => Promise<(FaceLook & { at: Seconds })[]>;
  fileOf: (project: Folder, path: ProjectPath) => Promise<string>;
  hashOf: (project: Folder, path: ProjectPath) => Promise<string>;
}

/**
 * The similarity from which a face counts as a person of other footage. Grouping the faces within
 * one file goes by `samePerson` instead.
 */
const least = 0.945;

export function createPeople({ fileOf, folder, hashOf, looksOf }: PeopleParts) {
  // Scans under way, by project and content hash, so that callers asking at the same time share
  // one. An entry goes when its scan ends, failed or not, and a later call can then start anew.
  const scans = new Map<string, { noted: Promise<void>; done: Promise<void> }>();
  // For a project and file without a match, the digest of the people it was compared with. It
  // lives in memory and spares looking again while those stay the same.
  const checked = new Map<string, string>();
  const placeOf = (project: Folder) =>
    join(folder, `${createHash('sha256').update(project).digest('hex').slice(0, 24)}.json`);
  // Content of the wrong shape is replaced by an empty object, and the outer parse then fills in
  // the four empty records. Callers can index each of them without a check.
  const read = async (file: string): Promise<Store> =>
    store.parse(store.safeParse(await unlessDamaged(readJsonOr(file, {}), {})).data ?? {});
  // Reads, edits and writes under one lock, so that two changes to the same store cannot overwrite
  // each other. `edit` has to be synchronous, as its result is not awaited.
  const change = (project: Folder, edit: (known: Store) => void) => {
    const file = placeOf(project);
    return withFileLock(file, async () => {
      const known = await read(file);
      edit(known);
      await writeJson(file, known, { mode: 0o600 });
    });
  };

  /** Settles once the file is noted; `done` once its faces are. */
  function note(project: Folder, path: ProjectPath, hash: string) {
    const key = `${project}\n${hash}`;
    const running = scans.get(key);
    if (running) return running;
    // Asked before anything is written. Both the noting and the scan go by this one answer, so a
    // hash whose people are stored is neither marked as pending nor scanned again.
    const isKnown = read(placeOf(project)).then(({ people }) => Object.hasOwn(people, hash));
    const noted = isKnown.then(async (known) => {
      if (!known) await change(project, (all) => void (all.pending[hash] = all.files[hash] = path));
    });
    const scan = async () => {
      await noted;
      if (await isKnown) return;
      // The slow look at the footage happens outside the lock; the store is held just for the
      // short change after it.
      const people = identitiesOf((await looksOf(await fileOf(project, path))).flatMap(({ faces }) => faces));
      await change(project, (all) => {
        // People and facts are written in the same order, because `knownPersonIn` pairs them by
        // index. A file without faces gets an empty list, which still marks it as known. If the
        // scan fails before this, the pending entry stays.
        all.people[hash] = people.map(({ embedding }) => embedding);
        all.facts[hash] = people.map(({ faces, size }) => ({ faces, size }));
        delete all.pending[hash];
      });
    };
    const done = scan()
      .catch((failure: unknown) => noteError(failure, 'notePeople'))
      .finally(() => scans.delete(key));
    const entry = { noted, done };
    scans.set(key, entry);
    return entry;
  }

  return {
    async notePeopleOf(project: Folder, path: ProjectPath) {
      return note(project, path, await hashOf(project, path));
    },

    /** Whether somebody of the project's other footage is seen in a file. */
    async knownPersonIn(project: Folder, path: ProjectPath): Promise<KnownPerson | null> {
      const { facts, files, people } = await read(placeOf(project));
      const hash = await hashOf(project, path);
      // The file's own hash is left out, or it would match itself, also when the same content lies
      // at another path.
      const known = Object.entries(people).flatMap(([from, embeddings]) =>
        from === hash ? [] : embeddings.map((embedding, at) => ({ from, embedding, facts: facts[from]?.[at] })),
      );
      if (!known.length) return null;
      // Each person contributes their file's hash, so the digest changes when a file with people
      // is added and also when a file's count of people does.
      const among = createHash('sha256')
        .update(JSON.stringify(known.map(({ from }) => from)))
        .digest('hex');
      if (checked.get(`${project}\n${hash}`) === among) return null;
      const file = await fileOf(project, path);
      const matchIn = ({ at, faces }: FaceLook & { at: Seconds }) => {
        for (const person of known) {
          // A look without faces scores -1 and can never match. The first person to reach the
          // limit is taken, even if a later one would score higher.
          const score = Math.max(-1, ...faces.map(({ embedding }) => similarity(embedding, person.embedding)));
          if (score >= least) return [{ at, person, score }];
        }
        return [];
      };
      const looks = await looksOf(file);
      let matches = looks.flatMap(matchIn);
      // One look among many may be a chance likeness: the frames around it tell.
      if (matches.length === 1 && looks.length > 1) {
        // With a single match at second 12, say, the frames around second 12 are looked at, and at
        // least two of them must match too. Otherwise the file counts as having nobody known.
        const closer = (await looksOf(file, matches[0]!.at)).flatMap(matchIn);
        matches = closer.length >= 2 ? closer : [];
      }
      const [first] = matches;
      if (!first) {
        checked.set(`${project}\n${hash}`, among);
        return null;
      }
      const { from, facts: seen } = first.person;
      return { file: files[from] ?? '', score: first.score, faces: seen?.faces ?? 0 };
    },
  };
}

export type People = ReturnType<typeof createPeople>;

/**
 * Puts each face into the first group whose mean direction is similar enough, or else starts a new
 * one, so the order of the faces can affect the result. Sums are kept unscaled to weigh every face
 * equally and are normalized for comparing. Adding builds a new array, which leaves the first
 * face's own embedding untouched.
 */
function identitiesOf(faces: readonly Face[]) {
  const groups: { all: Face[]; sum: number[] }[] = [];
  for (const face of faces) {
    const group = groups.find(({ sum }) => similarity(normalized(sum), face.embedding) >= samePerson);
    if (group) {
      group.all.push(face);
      group.sum = group.sum.map((value, at) => value + face.embedding[at]!);
    } else groups.push({ all: [face], sum: face.embedding });
  }
  return groups.map(({ all, sum }) => {
    // The middle width, which one unusually near or far face hardly moves. Of an even count the
    // upper middle is taken: 40, 60, 100, 120 gives 100.
    const widths = all.map(({ w }) => w).toSorted((a, b) => a - b);
    return { embedding: normalized(sum), faces: all.length, size: Math.round(widths[widths.length >> 1]!) };
  });
}
