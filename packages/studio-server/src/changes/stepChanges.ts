import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { FileEdit, LineCount } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FileHistory } from '../history/fileHistory.ts';
import type { ClipEdit } from './clipEdits.ts';
import { countLines, isPeekable, peekAt } from './countLines.ts';
import { readPage } from '../reading/readPage.ts';

const largestText = 2 * 1024 * 1024;
const largestPage = 400_000;
const mostFacts = 40;
const textFile =
  /\.(?:html?|css|s[ac]ss|less|[cm]?[jt]sx?|json[5cl]?|svg|txt|mdx?|vtt|srt|ass|[ct]sv|xml|ya?ml|toml|ini|py|sh|glsl|frag|vert|cube)$/i;

export interface StepChanges {
  lineCounts: Record<ProjectPath, LineCount>;
  fileEdits: Record<ProjectPath, FileEdit[]>;
}

/** Null for what is no text, or no longer kept. */
async function readText(history: Pick<FileHistory, 'readBlob'>, hash: string | null): Promise<string | null> {
  if (hash === null) return '';
  const bytes = await history.readBlob(hash).catch(() => null);
  return !bytes || bytes.length > largestText || bytes.includes(0) ? null : bytes.toString('utf8');
}

/** Whether the film's page has changed, and its length can only be told by running it. */
export async function hidesItsLength(
  history: Pick<FileHistory, 'readBlob'>,
  { files }: Pick<HistoryStep, 'files'>,
): Promise<boolean> {
  const film = files.find(({ path }) => path === FILM_PAGE);
  if (!film) return false;
  const texts = await Promise.all([film.before, film.after].map((hash) => readText(history, hash)));
  const facts = await Promise.all(texts.map(async (html) => (html ? readPage('facts', html) : null)));
  return facts.every((one) => one !== null) && facts.some((one) => one.duration === null);
}

/** Where in the film's time those changes lie. `readFilm`: the film's page, for a step that has left it alone. */
export async function placedEdits(
  history: Pick<FileHistory, 'readBlob'>,
  { files }: Pick<HistoryStep, 'files'>,
  { fileEdits }: StepChanges,
  readFilm: () => Promise<Buffer>,
): Promise<ClipEdit[]> {
  if (Object.keys(fileEdits).length === 0) return [];
  const film = files.find(({ path }) => path === FILM_PAGE);
  const after = film ? await readText(history, film.after) : await readFilm().then(String, () => null);
  const before = film ? await readText(history, film.before) : after;
  // A film that was just made has no before to be seen beside.
  if (!before || !after || Math.max(before.length, after.length) > largestPage) return [];
  const changed = Object.entries(fileEdits).filter(([path]) => files.some((file) => file.path === path && file.before));
  return readPage('clipEdits', before, after, Object.fromEntries(changed));
}

/** What a step changed, in lines and in a film's own terms. */
export async function stepChanges(
  history: Pick<FileHistory, 'readBlob'>,
  { files }: Pick<HistoryStep, 'files'>,
): Promise<StepChanges> {
  const changes: StepChanges = { lineCounts: {}, fileEdits: {} };
  for (const { path, before, after } of files) {
    if (!textFile.test(path)) continue;
    const [old, now] = [await readText(history, before), await readText(history, after)];
    if (old === null || now === null) continue;
    const { added, removed } = countLines(old, now);
    const peek = isPeekable(path) ? peekAt(old, now) : [];
    changes.lineCounts[path] = {
      ...(after !== null && { added }),
      ...(before !== null && { removed }),
      ...(peek.length && { peek }),
    };
    if (!/\.html?$/i.test(path) || Math.max(old.length, now.length) > largestPage) continue;
    const facts = (await readPage('changes', old, now, { isFilm: path === FILM_PAGE })).slice(0, mostFacts);
    if (facts.length) changes.fileEdits[path] = facts;
  }
  return changes;
}
