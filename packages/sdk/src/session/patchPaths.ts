/** Where in a composition a patch points, as a JSON Pointer and as the key of an override. */

export interface SessionPatch {
  /** `add` puts an element in, from its record. */
  op: 'add' | 'replace' | 'remove';
  path: string;
  value?: unknown;
}

export interface ElementRecord {
  html: string;
  /** Null: the page's body. */
  parentId: string | null;
  /** Among its parent's elements. */
  siblingIndex: number;
  /** Among all of its parent's nodes, where words stand between them. */
  childNodeIndex?: number;
  /** The text right before it. Without the element, that and the text behind it are one. */
  wordsBefore?: string;
}

export type PatchPlace =
  | { kind: 'element' | 'text'; id: string }
  | { kind: 'style' | 'attribute' | 'timing' | 'hold'; id: string; field: string }
  | { kind: 'variableDeclaration' | 'variable' | 'metadata'; field: string }
  | { kind: 'script' | 'stylesheet' };

/** The fields that have paths of their own, with the attributes that hold them. */
export const FIELDS = {
  timing: { start: 'data-start', end: 'data-end', duration: 'data-duration', trackIndex: 'data-track-index' },
  hold: { start: 'data-hold-start', end: 'data-hold-end', fill: 'data-hold-fill' },
  metadata: { width: 'data-width', height: 'data-height', duration: 'data-duration' },
} as const;

/** Each kind's word in a path, and in a key. */
const OF_ELEMENTS = {
  style: ['inlineStyles', 'style'],
  attribute: ['attributes', 'attr'],
  timing: ['timing', 'timing'],
  hold: ['hold', 'hold'],
} as const;
const OF_THE_WHOLE = {
  variableDeclaration: ['variableDeclarations', 'varDecl'],
  variable: ['variables', 'var'],
  metadata: ['metadata', 'meta'],
} as const;
const TEXTS = { script: ['/script/gsap', 'script.gsap'], stylesheet: ['/style/css', 'style.css'] } as const;
const [PATH, KEY] = [0, 1] as const;

const escape = (segment: string) => segment.replaceAll('~', '~0').replaceAll('/', '~1');
const unescape = (segment: string) => segment.replaceAll('~1', '/').replaceAll('~0', '~');

export const pathOf = (place: PatchPlace): string => write(place, PATH);

/** Null for a path that points nowhere. */
export function overrideKeyOf(path: string): string | null {
  const place = readPath(path);
  return place && write(place, KEY);
}

function write(place: PatchPlace, form: 0 | 1): string {
  const join = (...parts: string[]) => (form === PATH ? `/${parts.join('/')}` : parts.join('.'));
  const element = (id: string) => (form === PATH ? `elements/${escape(id)}` : id);
  switch (place.kind) {
    case 'element':
      return join(element(place.id));
    case 'text':
      return join(element(place.id), 'text');
    case 'attribute':
      return join(element(place.id), OF_ELEMENTS.attribute[form], escape(place.field));
    case 'style':
    case 'timing':
    case 'hold':
      return join(element(place.id), OF_ELEMENTS[place.kind][form], place.field);
    case 'variableDeclaration':
    case 'variable':
    case 'metadata':
      return join(OF_THE_WHOLE[place.kind][form], place.field);
    case 'script':
    case 'stylesheet':
      return TEXTS[place.kind][form];
  }
}

export function readPath(path: string): PatchPlace | null {
  const [, id, part, field] = /^\/elements\/([^/]+)(?:\/([^/]+)(?:\/(.+))?)?$/s.exec(path) ?? [];
  if (id === undefined) return placeInWhole(path, /^\/([^/]+)\/(.+)$/s, PATH);
  if (part === undefined || (part === 'text' && field === undefined))
    return { kind: part ? 'text' : 'element', id: unescape(id) };
  return field === undefined ? null : placeInElement(unescape(id), part, field, PATH);
}

/** An id with a full stop cannot be told from a field that is unknown, so it counts only where the caller says so. */
export function pathOfOverrideKey(key: string, { dottedIds = false } = {}): string | null {
  const whole = placeInWhole(key, /^([^.]+)\.(.+)$/s, KEY);
  if (whole) return pathOf(whole);
  const [, id, part, field] = /^(.+?)\.(style|attr|timing|hold)\.(.+)$/s.exec(key) ?? [];
  const place: PatchPlace | null =
    id === undefined
      ? { kind: key.endsWith('.text') ? 'text' : 'element', id: key.replace(/\.text$/, '') }
      : placeInElement(id, part!, field!, KEY);
  return place && 'id' in place && (dottedIds || !place.id.includes('.')) ? pathOf(place) : null;
}

function kindFor<Kind extends string>(table: Record<Kind, readonly string[]>, word: string | undefined, form: 0 | 1) {
  return (Object.keys(table) as Kind[]).find((kind) => table[kind][form] === word);
}

function placeInElement(id: string, part: string, field: string, form: 0 | 1): PatchPlace | null {
  const kind = kindFor(OF_ELEMENTS, part, form);
  if (!kind || ((kind === 'timing' || kind === 'hold') && !Object.hasOwn(FIELDS[kind], field))) return null;
  return { kind, id, field: kind === 'attribute' ? unescape(field) : field };
}

function placeInWhole(text: string, shape: RegExp, form: 0 | 1): PatchPlace | null {
  const whole = kindFor(TEXTS, text, form);
  if (whole) return { kind: whole };
  const [, part, field = ''] = shape.exec(text) ?? [];
  const kind = kindFor(OF_THE_WHOLE, part, form);
  return !kind || (kind === 'metadata' && !Object.hasOwn(FIELDS.metadata, field)) ? null : { kind, field };
}
