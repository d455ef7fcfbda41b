/*
 * Answers the requests of `manyFiles.ts` on a worker thread, with synchronous file calls. The one
 * property that tells a request's kind picks the function; walking, reading facts and keeping
 * share `readFacts`, which packs its findings into one array of numbers. Signing walks the project
 * itself and remembers the hashes of texts between requests. Files that vanish during the work are
 * gaps rather than failures.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { codeOf, heldByAnotherProgram } from '@vantora/system/files/retryWhileBusy.ts';
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { createHash, randomUUID } from 'node:crypto';
import {
  type Dirent,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { factsOf, type FileFacts } from './fileFacts.ts';
import { isSignedText, signatureLine } from './signature.ts';
import {
  joined,
  numbersPerFile,
  pathsOf,
  type ManyFacts,
  type ManyFiles,
  type ManyKept,
  type ManyWalked,
} from './manyFiles.ts';
import { byName, isListed, isRecorded, spelled } from './projectFiles.ts';

answerRequests<ManyFiles, unknown>(async (request) => {
  if ('walk' in request) return walkAll(request);
  if ('facts' in request) return readFacts(pathsOf(request.facts), (path) => factsNow(request.project, path));
  if ('keep' in request) return keep(request);
  if ('sign' in request) return sign(request.project, new Set(pathsOf(request.sign)));
  if ('newest' in request) return newestChange(request.newest);
  return sizesOf(pathsOf(request.sizes));
});

const takenBy = { listed: isListed, recorded: isRecorded };

function walkAll({ walk: kind, project, withFacts }: Extract<ManyFiles, { walk: unknown }>): ManyWalked {
  const { paths, closed } = walk(project, takenBy[kind]);
  // Without facts the array stays empty, and the caller gets only paths and closed folders.
  const facts = readFacts(withFacts ? paths : [], (path) => factsNow(project, path));
  return { ...facts, paths: joined(paths), closed: joined(closed) };
}

/** As `listPaths` does where nothing may wait. */
function walk(project: string, takes: (path: string) => boolean) {
  const paths: string[] = [];
  const closed: string[] = [];
  const visit = (folder: string) => {
    let entries: Dirent[] = [];
    try {
      entries = readdirSync(`${project}/${folder}`, { withFileTypes: true });
    } catch (failure) {
      // A folder that is held is reported and its siblings are still read, but the project's own
      // folder fails the whole walk. One that has vanished counts as empty.
      if (heldByAnotherProgram(failure) && folder) closed.push(folder);
      else if (!['ENOENT', 'ENOTDIR'].includes(codeOf(failure) ?? '')) throw failure;
    }
    for (const entry of entries) {
      const path = spelled(folder ? `${folder}/${entry.name}` : entry.name);
      // Folders are tested as well, so one that isn't taken is never entered. Links are neither
      // directory nor file here and drop out.
      if (!takes(path)) continue;
      if (entry.isDirectory()) visit(path);
      else if (entry.isFile()) paths.push(path);
    }
  };
  visit('');
  return { paths: paths.sort(byName), closed };
}

function factsNow(project: string, path: string): FileFacts | undefined {
  const facts = lstatSync(`${project}/${path}`, { throwIfNoEntry: false });
  return facts?.isFile() ? factsOf(path, facts) : undefined;
}

function readFacts(paths: string[], read: (path: string, at: number) => FileFacts | undefined): ManyFacts {
  // NaN marks a gap, since 0 is a valid size. The file at place 2 has its numbers at 6, 7 and 8,
  // so places stay in step with the paths asked for.
  const numbers = new Float64Array(paths.length * numbersPerFile).fill(Number.NaN);
  const barred: number[] = [];
  for (const [at, path] of paths.entries())
    try {
      const facts = read(path, at);
      if (!facts) continue;
      numbers[at * numbersPerFile] = facts.size;
      numbers[at * numbersPerFile + 1] = facts.modifiedAtMs;
      numbers[at * numbersPerFile + 2] = facts.key;
    } catch (failure) {
      if (!heldByAnotherProgram(failure)) throw failure;
      // Its numbers stay NaN like those of a missing file; only this list tells the two apart.
      barred.push(at);
    }
  return { numbers, barred };
}

function keep({ keep: joined, project, blobs, incoming }: Extract<ManyFiles, { keep: unknown }>): ManyKept {
  const paths = pathsOf(joined);
  const hashes: (string | null)[] = paths.map(() => null);
  const made = new Set<string>();
  const facts = readFacts(paths, (path, at) => {
    const before = factsNow(project, path);
    if (!before) return undefined;
    const content = readFileSync(join(project, path));
    const hash = contentHash(content);
    const folder = join(blobs, hash.slice(0, 2));
    const blob = join(folder, hash);
    // A blob is named by its content's hash, so one that exists needs no second writing, and equal
    // files share it.
    if (!existsSync(blob)) {
      if (!made.has(folder)) mkdirSync(folder, { recursive: true });
      made.add(folder);
      const temporary = join(incoming, randomUUID());
      writeFileSync(temporary, content);
      // Written under a temporary name first, so a blob's final name never stands for half a
      // content. Both folders must be on one drive for the rename to work.
      renameSync(temporary, blob);
    }
    hashes[at] = hash;
    // What is kept is what was hashed; whether the file still holds it is another matter.
    const isSame = factsNow(project, path)?.key === before.key;
    // The size is that of the bytes read. When the file changed meanwhile its key becomes 0, so
    // these facts can't vouch for it later.
    return { ...before, size: content.length, key: isSame ? before.key : 0 };
  });
  return { ...facts, hashes };
}

const mostTexts = 100_000;
/** Each text's hash, as it was under the key of its file. */
const texts = new Map<string, { key: number; hash: string }>();

function sign(project: string, leftOut: ReadonlySet<string>): string {
  const digest = createHash('sha256');
  // The walk sorts its paths, so the same files give the same digest whatever order the disk lists
  // them in.
  for (const path of walk(project, isRecorded).paths)
    try {
      const facts = leftOut.has(path) ? undefined : factsNow(project, path);
      if (facts) digest.update(signatureLine(facts, isSignedText(facts) ? hashOf(project, facts) : undefined));
    } catch (failure) {
      // A file that is held adds no line to the digest, as if it were left out.
      if (!heldByAnotherProgram(failure)) throw failure;
    }
  return digest.digest('hex');
}

function hashOf(project: string, { path, key }: FileFacts): string {
  const file = `${project}/${path}`;
  const known = texts.get(file);
  // Key 0 means that the file may change without a sign, so its text is read again each time.
  if (known && key && known.key === key) return known.hash;
  if (!existsSync(file)) return 'missing';
  const hash = contentHash(readFileSync(file));
  // All are forgotten at once when the limit is reached; that costs only reading them again.
  if (texts.size >= mostTexts) texts.clear();
  texts.set(file, { key, hash });
  return hash;
}

/** Neither part of the film, nor small. */
const passedOver = new Set(['node_modules', 'renders', '__pycache__']);
/** Written by the app without the film changing. */
const records = new Set(['project.json', 'meta.json', 'vantora.json', 'package.json']);
/**
 * The project's folder has depth 0, so "a/b/c/x.json" still counts, while "a/b/c/d" is not looked
 * at.
 */
const deepest = 3;

/**
 * The time of the topmost folder is left out, because files passed over below would change it too.
 * Times are compared with their fractions and rounded down at the end.
 */
function newestChange(folder: string, depth = 0): number {
  // Adding or removing a file changes its folder's time.
  let newest = depth > 0 ? statSync(folder).mtimeMs : 0;
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.name.startsWith('.') || passedOver.has(entry.name) || records.has(entry.name)) continue;
    const path = `${folder}/${entry.name}`;
    if (entry.isDirectory()) {
      if (depth < deepest) newest = Math.max(newest, newestChange(path, depth + 1));
    } else if (entry.isFile()) newest = Math.max(newest, lstatSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0);
  }
  return Math.floor(newest);
}

function sizesOf(files: string[]): Float64Array {
  const numbers = new Float64Array(files.length * 2);
  for (const [at, file] of files.entries()) {
    const facts = statSync(file, { throwIfNoEntry: false });
    // Two numbers for each file, so the file at place 3 has its size at 6 and its count of names
    // at 7. A size of -1 keeps a missing file apart from an empty one.
    numbers.set(facts ? [facts.size, facts.nlink] : [-1, 0], at * 2);
  }
  return numbers;
}
