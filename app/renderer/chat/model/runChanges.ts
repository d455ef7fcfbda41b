import type { AgentJob, FileEdit } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/jobs/logEntry.ts';
import { hiddenFromMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Epoch, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { callKind } from './callWords.ts';
import { countOf, elementLines, elementWords, groupTitle, type EditKind, type EditLine } from './fileEditWords.ts';
import { fileName, fileWords, FILM_PAGE, isPage } from './fileWords.ts';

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
  at?: Epoch | undefined;
}

/** `created`: files that the history knows to be new, also where nobody heard them being written. */
type Changed = Pick<AgentJob, 'changedFiles' | 'fileEdits' | 'log'> & { created?: readonly ProjectPath[] };
/** What the timeline calls an element of the film's page, where it shows it. */
export type LabelOf = (name: FileEdit['name']) => string | undefined;

/** When more than this has changed in the film's page, it is told as one. */
const mostElements = 4;

export const entriesOf = <Kind extends LogEntry['kind']>(log: readonly LogEntry[], kind: Kind): Entry<Kind>[] =>
  log.filter((entry): entry is Entry<Kind> => entry.kind === kind);

/** What a run has changed, as the person knows it: the film and its scenes before files, each kind in the order of time. */
export function runChanges(job: Changed, labelOf?: LabelOf): RunChange[] {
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
    .flatMap((path) => changesOf(path, job, labelOf));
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

function changesOf(path: ProjectPath, { created = [], fileEdits = {}, log }: Changed, labelOf?: LabelOf): RunChange[] {
  const write = entriesOf(log, 'write').find((entry) => entry.path === path);
  const isNew = write?.created || created.includes(path);
  const lastTry = entriesOf(log, 'step').findLast((step) => step.file === path && /write|edit/.test(callKind(step)));
  const writes = Math.max(1, write?.times?.length ?? 0);
  const file = { path, writes, failed: lastTry?.failed === true, at: write?.times?.at(-1) ?? write?.at };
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
  for (const edit of isNew ? [] : (fileEdits[path] ?? [])) {
    const key = `${path}#${edit.name.id ?? edit.name.vna ?? ''}`;
    byElement.set(key, [...(byElement.get(key) ?? []), edit]);
  }
  const elements = [...byElement]
    .map(([key, edits]) => {
      const element = edits[0]!.name;
      const placed = entriesOf(log, 'edit').find((entry) => entry.key === key);
      const label = (path === FILM_PAGE && labelOf?.(element)) || elementWords(element);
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
    const title = `${isNew ? 'Created' : 'Edited'} ${fileWords(path)}`;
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

/** "5 changes in 2 sections", "Changed 3 files"; nothing for a run that has changed nothing. */
export function changeSummaryLine(changes: readonly RunChange[], pictures = 0): string | undefined {
  const count = changes.reduce((sum, { lines }) => sum + lines.length, pictures);
  if (count === 0) return changes.length > 0 ? `Changed ${countOf(changes.length, 'file')}` : undefined;
  const scenes = changes.filter(({ lines, path }) => lines.length > 0 && path && path !== FILM_PAGE);
  const sections = new Set(scenes.map(({ path }) => path)).size;
  return `${countOf(count, 'change')}${sections > 0 ? ` in ${countOf(sections, 'section')}` : ''}`;
}
