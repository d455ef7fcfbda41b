import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { FileEdit } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ClipPlace } from '@vantora/studio-contracts/runs/logEntry.ts';

export type EditKind =
  | 'added'
  | 'image'
  | 'removed'
  | 'typed'
  | 'recoloured'
  | 'moved'
  | 'resized'
  | 'animated'
  | 'length'
  | 'changed';

/** What has happened to an element of the picture. `text`: what it says now. */
interface PictureChange {
  kind: 'added' | 'removed' | 'moved' | 'resized' | 'recoloured' | 'retexted';
  name: string;
  text?: string;
  tag?: string;
}

/** One thing that is different now. */
export interface EditLine {
  kind: EditKind;
  title: string;
  meta: string;
  /** The name of what has changed. */
  label: string;
  /** Seconds of the film in which it is seen. */
  range?: [number, number] | undefined;
  /** Before and after. */
  colours?: [string, string];
  /** The number of its outline on the change's picture. */
  mark?: number | undefined;
}

const timing = new Set(['data-start', 'data-duration', 'data-track-index']);

export const countOf = (count: number, word: string): string => `${count} ${word}${count === 1 ? '' : 's'}`;

export const lengthWords = (seconds: number): string => `${Math.round(seconds * 10) / 10} s`;
const quoted = (text: string) => `“${text.length > 60 ? `${text.slice(0, 59)}…` : text}”`;
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
const isColour = (value: string) => /^(?:#[\da-f]{3,8}|[a-z]+|(?:rgb|hsl|oklch|oklab)a?\([^()]*\))$/i.test(value);

/** All that has happened to one element. `places`: where its clip lay and lies, when it is one. */
export function elementLines(
  edits: readonly FileEdit[],
  label: string,
  places?: { before: ClipPlace | null; after: ClipPlace | null },
): EditLine[] {
  const { before, after } = places ?? {};
  const timed = before && after && !after.held ? clipLines(before, after, label) : [];
  const others = edits.flatMap((edit) => {
    const props = edit.props?.filter((prop) => timed.length === 0 || !timing.has(prop));
    const isTold = edit.kind === 'unmeasured-length' || (edit.kind === 'restyled' && props?.length === 0);
    return isTold ? [] : [{ label, ...fileEditTitle({ ...edit, ...(props && { props }) }, label) }];
  });
  return [...timed, ...others];
}

function clipLines(before: ClipPlace, after: ClipPlace, label: string): EditLine[] {
  const differ = (one: number, other: number) => Math.round(one * 10) !== Math.round(other * 10);
  const [startMoved, isRetracked] = [differ(before.start, after.start), before.track !== after.track];
  const meta = startMoved ? `from ${filmTime(before.start)} to ${filmTime(after.start)}` : 'to another track';
  const move: EditLine[] = startMoved || isRetracked ? [{ kind: 'moved', title: `Moved ${label}`, meta, label }] : [];
  if (!differ(before.duration, after.duration)) return move;
  // A clip that was trimmed at its beginning has not moved.
  const bothMoved = startMoved && differ(before.start + before.duration, after.start + after.duration);
  return [...(bothMoved || isRetracked ? move : []), { label, ...lengthTitle(before.duration, after.duration, label) }];
}

function lengthTitle(from: number, to: number, label: string): Omit<EditLine, 'label'> {
  const meta = `${lengthWords(from)} long, now ${lengthWords(to)}`;
  return { kind: 'length', title: `${to < from ? 'Trimmed' : 'Lengthened'} ${label}`, meta };
}

/** `typing`: it came letter by letter. */
export function changeCardLabel(
  { kind, name, tag, text }: PictureChange,
  typing = false,
): { kind: EditKind; label: string } {
  switch (kind) {
    case 'removed':
      return { kind, label: `Removed ${name}` };
    case 'moved':
      return { kind, label: `Moved ${name} on screen` };
    case 'resized':
      return { kind, label: `Resized ${name}` };
    case 'recoloured':
      return { kind, label: `Recolored ${name}` };
    case 'retexted':
      return { kind: 'typed', label: text ? `Now says ${quoted(text)}` : `Cleared ${name}` };
    case 'added':
      if (typing && text) return { kind: 'typed', label: `Typed ${quoted(text)}` };
      return { kind: tag === 'img' ? 'image' : kind, label: `Added ${name}` };
  }
}

function fileEditTitle({ from, kind, props = [], to }: FileEdit, label: string): Omit<EditLine, 'label'> {
  const [was, now] = [textOf(from), textOf(to)];
  const properties = props.map((prop) => prop.replace(/^data-|^--/, '').replaceAll('-', ' ')).join(', ');
  const seen = (change: PictureChange['kind'], meta = '') => {
    const told = changeCardLabel({ kind: change, name: label, text: now });
    return { kind: told.kind, title: told.label, meta };
  };
  switch (kind) {
    case 'added':
    case 'removed':
    case 'moved':
      return seen(kind);
    case 'retyped':
      return seen('retexted', was && `was ${quoted(was)}`);
    case 'recoloured':
      return { ...seen(kind), ...(isColour(was) && isColour(now) && { colours: [was, now] }) };
    case 'animated':
      return { kind, title: `Changed how ${label} moves`, meta: properties };
    default:
      if (kind === 'length' && typeof from === 'number' && typeof to === 'number')
        return lengthTitle(from, to, 'the film');
      return { kind: 'changed', title: `Changed ${label}`, meta: properties };
  }
}

/** Several lines in one: "Trimmed 3 clips", "2 changes". */
export function groupTitle(lines: readonly EditLine[]): string {
  const [verb, ...otherVerbs] = new Set(
    lines.map(({ kind, title }) => (kind === 'typed' ? 'Retyped' : title.split(' ')[0]!)),
  );
  const isOneThing = lines.every(({ label }) => label === lines[0]!.label);
  if (!verb || otherVerbs.length > 0 || isOneThing) return countOf(lines.length, 'change');
  const names = [...new Set(lines.map(({ label }) => label.replace(/[\s_-]*\d+$/, '').toLowerCase()))];
  return `${verb} ${lines.length} ${pluralOf((names.length === 1 && names[0]) || 'clip')}`;
}

/** Clips may have any name: "Box 1" and "Box 2" are two boxes. */
function pluralOf(name: string): string {
  if (/[^s]s$/.test(name)) return name;
  return `${name.replace(/([^aeiou])y$/, '$1ie').replace(/(ss|x|z|ch|sh)$/, '$1e')}s`;
}

/** For an element that the film does not name: by its id ("first-boat" is "First boat"), else by what it says. */
export function elementWords(edits: readonly FileEdit[]): string {
  const words = (edits[0]!.name.id ?? '').replaceAll(/[-_]+/g, ' ').trim();
  if (words) return words.charAt(0).toUpperCase() + words.slice(1);
  const says = textOf(edits.find(({ kind }) => kind === 'added' || kind === 'retyped')?.to);
  return says ? quoted(says) : 'an element';
}
