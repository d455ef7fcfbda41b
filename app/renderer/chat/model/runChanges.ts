import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { AgentJob, FileEdit } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { hiddenFromMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Epoch, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { callKind } from './callWords.ts';
import {
  countOf,
  elementLines,
  elementWords,
  groupTitle,
  lengthWords,
  type EditKind,
  type EditLine,
} from './fileEditWords.ts';
import { fileName, fileWords, isLoosePage, isPage } from '../../media/fileWords.ts';

export type Entry<Kind extends LogEntry['kind']> = Extract<LogEntry, { kind: Kind }>;

export interface RunChange {
  key: string;
  /** Empty for something of the film whose file is not known. */
  path: ProjectPath;
  /** What has changed inside the film's page; none for a scene or file as a whole. */
  element?: FileEdit['name'] | undefined;
  title: string;
  meta: string;
  /** None: only the file is known to be another. */
  lines: EditLine[];
  range?: Entry<'edit'>['range'] | undefined;
  /** Pictures of it can be had, where it has none yet. */
  isPictured?: boolean;
  still?: Entry<'still'> | undefined;
  strip?: Entry<'strip'> | undefined;
  writes: number;
  failed: boolean;
  /** The run has taken the file away. */
  isGone?: true;
  at?: Epoch | undefined;
}

type Changed = Pick<AgentJob, 'changedFiles' | 'fileEdits' | 'lineCounts' | 'log' | 'video'> & {
  /** Its step of the history, which knows what is new or gone also where nobody heard it being written. */
  step?: Pick<HistoryStep, 'files'> | undefined;
};

/** What the screen knows of the film. */
export interface FilmNames {
  name: string;
  seconds: Seconds;
  /** What the timeline calls an element of the film's page. */
  labelOf: (name: FileEdit['name']) => string | undefined;
  /** The clip that shows a file. */
  clipOf: (path: ProjectPath) => { label: string; duration: Seconds } | undefined;
}

/** When more than this has changed in the film's page, it is told as one. */
const mostElements = 4;

export const entriesOf = <Kind extends LogEntry['kind']>(log: readonly LogEntry[], kind: Kind): Entry<Kind>[] =>
  log.filter((entry): entry is Entry<Kind> => entry.kind === kind);

/**
 * What a run has changed, as the person knows it: the film and its scenes before files, each kind in the order of time.
 */
export function runChanges(job: Changed, film?: FilmNames): RunChange[] {
  const { changedFiles = [], log } = job;
  const paths = new Set([...entriesOf(log, 'write').map(({ path }) => path), ...changedFiles]);
  // Those have cards of their own.
  for (const { asset } of entriesOf(log, 'picture')) paths.delete(asset);
  const shown = [...paths].filter(
    (path) => !hiddenFromMedia(path) || (path.startsWith('renders/') && kindOf(path) === 'video'),
  );
  // Style sheets and licences say nothing beside the pages that they came with.
  const seen = shown.filter((path) => isPage(path) || kindOf(path) !== 'other');
  const measured = (seen.length > 0 ? seen : shown)
    .sort((one, other) => rank(one) - rank(other))
    .flatMap((path) => changesOf(path, job, film));
  const staged = stagedChanges(job);
  const isToldBetter = ({ lines, path }: RunChange) => lines.length === 0 && staged.some((row) => row.path === path);
  return [...staged, ...measured.filter((change) => !isToldBetter(change))];
}

/** What a step of the app has told of the film, unless the files say the same. */
function stagedChanges({ fileEdits = {}, log }: Changed): RunChange[] {
  const measured = new Set(Object.values(fileEdits).flatMap((edits) => edits.map(({ name }) => name.id)));
  const writes = entriesOf(log, 'write');
  const latest = new Map(entriesOf(log, 'stage').map((entry) => [entry.row.key, entry]));
  return [...latest.values()]
    .filter(({ row: { id } }) => id === undefined || !measured.has(id))
    .map(({ at, row: { from, id, key, kind, label, to }, write }) => {
      const { path = '' } =
        (write !== undefined && writes.find((one) => (one.times ?? [one.at]).includes(write))) || {};
      const line: EditLine = { kind: stagedKinds[kind] ?? 'changed', title: label, meta: path, label };
      const range = from === undefined || to === undefined ? undefined : ([from, to] as [number, number]);
      const element = id === undefined ? undefined : { id };
      return {
        key: `stage:${key}`,
        path,
        element,
        ...told([line], ''),
        lines: [line],
        range,
        writes: 1,
        failed: false,
        at,
      };
    });
}

const stagedKinds: Record<string, EditKind> = { added: 'added', removed: 'removed', text: 'typed', image: 'image' };

const rank = (path: ProjectPath) => (path === FILM_PAGE ? 0 : isPage(path) ? 1 : kindOf(path) === 'other' ? 3 : 2);

/** Whether a file came or went with the run; a film that it has made counts as new, whatever its empty page held. */
function fateOf(path: ProjectPath, { lineCounts = {}, log, step, video }: Changed): 'new' | 'gone' | undefined {
  const [file, lines] = [step?.files.find((one) => one.path === path), lineCounts[path]];
  if (file ? file.after === null : lines && lines.added === undefined) return 'gone';
  const isCreated = entriesOf(log, 'write').some((write) => write.path === path && write.created);
  const isNew = file ? file.before === null : isCreated || (lines && lines.removed === undefined);
  return isNew || (video && path === FILM_PAGE) ? 'new' : undefined;
}

const newWords = { image: 'picture', video: 'video', audio: 'sound', font: 'font', other: 'file' };

/** The two lines of a new file: its name, and what it is, as in "Timetable card" and "New scene, 9.6 s". */
function toldAsNew(path: ProjectPath, film?: FilmNames): Pick<RunChange, 'meta' | 'title'> {
  const clip = film?.clipOf(path);
  const lasting = (what: string, seconds = 0) => `New ${what}${seconds > 0 ? `, ${lengthWords(seconds)}` : ''}`;
  if (path === FILM_PAGE) return { title: film?.name ?? 'The film', meta: lasting('film', film?.seconds) };
  if (!isPage(path)) return { title: fileName(path), meta: lasting(newWords[kindOf(path)]) };
  const what = !clip && isLoosePage(path) ? 'page' : 'scene';
  return { title: clip?.label ?? fileWords(path), meta: lasting(what, clip?.duration) };
}

function changesOf(path: ProjectPath, job: Changed, film?: FilmNames): RunChange[] {
  const { fileEdits = {}, log } = job;
  const write = entriesOf(log, 'write').find((entry) => entry.path === path);
  const lastTry = entriesOf(log, 'step').findLast((step) => step.file === path && /write|edit/.test(callKind(step)));
  const writes = Math.max(1, write?.times?.length ?? 0);
  const file = { path, writes, failed: lastTry?.failed === true, at: write?.times?.at(-1) ?? write?.at };
  const fate = fateOf(path, job);
  if (fate === 'new') return [{ ...file, key: path, lines: [], ...toldAsNew(path, film) }];
  if (fate === 'gone')
    return [{ ...file, key: path, lines: [], isGone: true, title: `Removed ${fileWords(path)}`, meta: '' }];

  /** In the order of the outlines on their picture. */
  const outlined = (key: string) =>
    entriesOf(log, 'edit').filter((edit) => edit.frame && edit.range && (edit.section?.key ?? edit.key) === key);
  const pictured = (key: string) => ({
    key,
    isPictured: outlined(key).length > 0,
    still: entriesOf(log, 'still').find((entry) => entry.key === key),
    strip: entriesOf(log, 'strip').find((entry) => entry.key === key),
  });

  const byElement = new Map<string, FileEdit[]>();
  for (const [place, edit] of (fileEdits[path] ?? []).entries()) {
    const key = `${path}#${edit.name.id ?? edit.name.vna ?? ` ${place}`}`;
    byElement.set(key, [...(byElement.get(key) ?? []), edit]);
  }
  const elements = [...byElement]
    .map(([key, edits]) => {
      const element = edits[0]!.name;
      const placed = entriesOf(log, 'edit').find((entry) => entry.key === key);
      const label = (path === FILM_PAGE && film?.labelOf(element)) || elementWords(edits);
      const mark = outlined(path).indexOf(placed!) + 1 || undefined;
      return {
        key,
        element,
        label,
        range: placed?.range,
        lines: elementLines(edits, label, placed).map((line) => ({ ...line, range: placed?.range, mark })),
      };
    })
    .filter(({ lines }) => lines.length > 0);

  if (elements.length === 0) {
    const title = `Edited ${fileWords(path)}`;
    const folder = path.slice(0, -fileName(path).length - 1);
    const meta = [path.includes('/') && folder, countOf(writes, 'write')].filter(Boolean).join(' · ');
    return [{ ...file, key: path, title, meta, lines: [] }];
  }
  if (path === FILM_PAGE && elements.length <= mostElements)
    return elements.map(({ key, label, ...own }) => ({ ...file, ...own, ...pictured(key), ...told(own.lines, label) }));
  const lines = elements.flatMap((element) => element.lines);
  const range = path === FILM_PAGE ? undefined : elements.find((element) => element.range)?.range;
  return [
    { ...file, lines, range, ...pictured(path), ...told(lines, path === FILM_PAGE ? 'The film' : fileWords(path)) },
  ];
}

function told(lines: readonly EditLine[], where: string): Pick<RunChange, 'meta' | 'title'> {
  if (lines.length === 1) return { title: lines[0]!.title, meta: lines[0]!.meta };
  const title = groupTitle(lines);
  // A mere count says less than the name of what it counts.
  return title === countOf(lines.length, 'change') ? { title: where, meta: title } : { title, meta: where };
}

/** "5 changes in 2 scenes", "Changed 3 files"; nothing for a run that has changed nothing. */
export function changeSummaryLine(changes: readonly RunChange[], pictures = 0): string | undefined {
  const count = changes.reduce((sum, { lines }) => sum + lines.length, pictures);
  if (count === 0) return changes.length > 0 ? `Changed ${countOf(changes.length, 'file')}` : undefined;
  const inScenes = changes.filter(({ lines, path }) => lines.length > 0 && path && path !== FILM_PAGE);
  const scenes = new Set(inScenes.map(({ path }) => path)).size;
  return `${countOf(count, 'change')}${scenes > 0 ? ` in ${countOf(scenes, 'scene')}` : ''}`;
}
