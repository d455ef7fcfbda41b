/*
 * Checks the way between a declaration and its form draft in both directions. The table feeds
 * drafts to draftToDeclaration and expects a reason or some members of the declaration; the last
 * test sends whole declarations through declarationToDraft and back.
 */
import type { CompositionVariable } from '@vantora/core/contract/variables.ts';
import { expect, test } from 'vitest';
import { declarationToDraft, draftToDeclaration, NEW_VARIABLE, type VariableDraft } from './variableDraft.ts';

/**
 * Gives the converted result, not a draft: the changes are laid over an empty text variable with
 * the id 'v'.
 */
const draft = (changed: Partial<VariableDraft>) => draftToDeclaration({ ...NEW_VARIABLE, id: 'v', ...changed });

test.each<[Partial<VariableDraft>, string | object]>([
  [{ id: ' ', type: 'enum' }, 'Variable id is required.'],
  [
    { type: 'enum', optionsRaw: ' a\n:b\nc:See: more\n' },
    {
      default: 'a',
      options: [
        { value: 'a', label: 'a' },
        { value: 'c', label: 'See: more' },
      ],
    },
  ],
  [{ type: 'enum', optionsRaw: ':b' }, 'Enum needs at least one option (one per line, value:Label).'],
  [{ type: 'enum', optionsRaw: 'a', defaultRaw: 'b' }, 'Default must be one of the options.'],
  [{ type: 'boolean', defaultRaw: ' true ' }, { default: true }],
  [{ type: 'boolean', defaultRaw: 'True' }, { default: false }],
  [{ defaultRaw: ' as typed ' }, { default: ' as typed ', label: 'v' }],
  [
    { type: 'number', defaultRaw: '2,5', min: '1' },
    { default: 2.5, min: 1 },
  ],
  [{ type: 'number', defaultRaw: '12', max: '10' }, 'The default lies outside of its range.'],
  [{ type: 'number', min: 'few' }, '"few" is no number.'],
])('%o', (changed, declared) => {
  // A reason has to match exactly, while an object names only the members that matter to its row.
  expect(draft(changed)).toEqual(typeof declared === 'string' ? declared : expect.objectContaining(declared));
});

// The font's source has no field in the form; it comes back because the draft carries the original
// declaration.
test('a declaration comes back as it was, with all that its form does not show', () => {
  const all: CompositionVariable[] = [
    { id: 'face', type: 'font', label: 'Face', default: { name: 'Archivo', source: 'maker' } },
    { id: 'size', type: 'number', label: 'Size', default: 4, min: 1, max: 9, step: 0.5 },
    {
      id: 'look',
      type: 'enum',
      label: 'Look',
      default: 'b',
      options: [
        { value: 'a', label: 'A' },
        { value: 'b', label: 'B' },
      ],
    },
  ];
  expect(all.map(declarationToDraft).map(draftToDeclaration)).toEqual(all);
});
