/** A variable's declaration as a form holds it, all in texts. */
import type { CompositionVariable } from '@vantora/core/contract/variables.ts';
import { readNumber } from '@vantora/kit/controls/numberText.ts';

export interface VariableDraft {
  /** What is being changed; null for a new one. */
  original: CompositionVariable | null;
  id: string;
  label: string;
  type: CompositionVariable['type'];
  description: string;
  defaultRaw: string;
  min: string;
  max: string;
  step: string;
  /** A line for each option: its value, a colon, its label. */
  optionsRaw: string;
}

export const NEW_VARIABLE: VariableDraft = {
  original: null,
  id: '',
  label: '',
  type: 'string',
  description: '',
  defaultRaw: '',
  min: '',
  max: '',
  step: '',
  optionsRaw: '',
};

/** The member of a default that is an object in which the text stands. */
const HOLDERS: Partial<Record<CompositionVariable['type'], string>> = { font: 'name', image: 'url' };

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/**
 * Turns the members into the texts that the fields show. Limits and options are filled only for
 * the types that use them. A default of 0 or false becomes '0' or 'false', since only null and
 * undefined turn into an empty text.
 */
export function declarationToDraft(declaration: CompositionVariable): VariableDraft {
  const { id, label, type, description = '', options = [], default: usual } = declaration;
  const number = (name: 'min' | 'max' | 'step') => (type === 'number' ? String(declaration[name] ?? '') : '');
  // For a font or picture whose default is a record, the text is one member of it: { name:
  // 'Archivo', source: 'maker' } gives 'Archivo'.
  const holder = HOLDERS[type];
  return {
    original: declaration,
    id,
    label,
    type,
    description,
    defaultRaw: String((holder && isRecord(usual) ? usual[holder] : usual) ?? ''),
    min: number('min'),
    max: number('max'),
    step: number('step'),
    optionsRaw: type === 'enum' ? options.map(({ value, label: name }) => `${value}:${name}`).join('\n') : '',
  };
}

/** A text is the reason why it cannot be. */
export function draftToDeclaration(draft: VariableDraft): CompositionVariable | string {
  const id = draft.id.trim();
  if (!id) return 'Variable id is required.';
  const { type, defaultRaw, original } = draft;
  const description = draft.description.trim();
  // A blank name falls back to the id, and a blank description leaves that member out altogether.
  const base = { id, type, label: draft.label.trim() || id, ...(description && { description }) };
  switch (type) {
    case 'number':
      return withNumbers(base, draft);
    case 'boolean':
      return { ...base, default: defaultRaw.trim() === 'true' };
    case 'enum':
      return parseEnumDraft(base, draft);
    case 'font':
    case 'image': {
      // The old record is reused only while the type is the same, so a font's members do not end
      // up in a picture. Its members that have no field are carried over.
      const before = original?.type === type ? original.default : undefined;
      return { ...base, default: isRecord(before) ? { ...before, [HOLDERS[type]!]: defaultRaw } : defaultRaw };
    }
    default:
      // The text is kept as typed, spaces at its ends included.
      return { ...base, default: defaultRaw };
  }
}

function withNumbers(base: CompositionVariable, draft: VariableDraft): CompositionVariable | string {
  const read = { min: readNumber(draft.min), max: readNumber(draft.max), step: readNumber(draft.step) };
  // A blank text means no limit and is no mistake; the first of the three that holds something
  // unreadable is named in the reason.
  const unread = (['min', 'max', 'step'] as const).find((name) => draft[name].trim() !== '' && read[name] === null);
  if (unread) return `"${draft[unread]}" is no number.`;
  const { min, max, step } = read;
  if (min !== null && max !== null && min > max) return 'The smallest value is above the largest.';
  if (step !== null && step <= 0) return 'A step is above 0.';
  // A blank default takes the minimum, or 0 where there is none: with min '3' it becomes 3.
  const usual = draft.defaultRaw.trim() === '' ? (min ?? 0) : readNumber(draft.defaultRaw);
  if (usual === null) return `"${draft.defaultRaw}" is no number.`;
  // A missing limit counts as infinite, and the limits themselves are allowed: with max 10 a
  // default of 10 passes and 12 does not.
  if (usual < (min ?? -Infinity) || usual > (max ?? Infinity)) return 'The default lies outside of its range.';
  return {
    ...base,
    default: usual,
    ...(min !== null && { min }),
    ...(max !== null && { max }),
    ...(step !== null && { step }),
  };
}

function parseEnumDraft(
  base: CompositionVariable,
  { optionsRaw, defaultRaw }: VariableDraft,
): CompositionVariable | string {
  // Only the first colon divides, as the later parts are joined again: 'c:See: more' gives the
  // value 'c' and the label 'See: more'. A line without a value, such as ':b' or an empty one, is
  // dropped.
  const options = optionsRaw.split('\n').flatMap((line) => {
    const [first = '', ...rest] = line.split(':');
    const value = first.trim();
    return value ? [{ value, label: rest.join(':').trim() || value }] : [];
  });
  if (options.length === 0) return 'Enum needs at least one option (one per line, value:Label).';
  // A blank default takes the first option, which is sure to exist after the check above; a typed
  // one is compared with the values, not the labels.
  const usual = defaultRaw.trim() || options[0]!.value;
  if (!options.some(({ value }) => value === usual)) return 'Default must be one of the options.';
  return { ...base, options, default: usual };
}
