/*
 * Edits one declaration as a draft of texts and hands it on only when the texts make a valid
 * declaration. The controls write into the draft, submitting passes it to draftToDeclaration, and
 * the result is either a reason, shown under the fields, or a declaration for onSave. The form
 * does not close itself; whoever shows it does that from onSave and onCancel.
 */
import { COMPOSITION_VARIABLE_TYPES } from '@vantora/core/contract/names.ts';
import type { CompositionVariable } from '@vantora/core/contract/variables.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { useState } from 'react';
import { draftToDeclaration, type VariableDraft } from './variableDraft.ts';

interface VariableFormProps {
  draft: VariableDraft;
  onSave: (declaration: CompositionVariable) => void;
  onCancel: () => void;
}

/**
 * The Record type asks for a label for each declared type, so a new type without one fails the
 * type check.
 */
const TYPES: Record<CompositionVariable['type'], string> = {
  string: 'Text',
  number: 'Number',
  color: 'Colour',
  boolean: 'Yes or no',
  enum: 'One of several',
  font: 'Font',
  image: 'Picture',
};
const types = COMPOSITION_VARIABLE_TYPES.map((value) => ({ value, label: TYPES[value] }));
/**
 * The values are texts, not booleans, because the draft keeps a default as text in defaultRaw.
 */
const answers = [
  { value: 'false', label: 'No' },
  { value: 'true', label: 'Yes' },
];

/** What a variable is called, what it can be, and what it is when nobody says. */
export function VariableForm({ draft: first, onSave, onCancel }: VariableFormProps) {
  // Only the first draft is taken; a later change of the prop does not reset what was typed.
  const [draft, setDraft] = useState(first);
  const [refusal, setRefusal] = useState<string | null>(null);
  // Builds the props with which a text field reads and writes one member: field('min') shows
  // draft.min, and typing 3 stores '3' there.
  const field = (name: 'id' | 'label' | 'defaultRaw' | 'description' | 'min' | 'max' | 'step') => ({
    value: draft[name],
    size: 'tool' as const,
    onChange: ({ currentTarget }: { currentTarget: { value: string } }) =>
      setDraft({ ...draft, [name]: currentTarget.value }),
  });

  function save() {
    const declaration = draftToDeclaration(draft);
    if (typeof declaration === 'string') setRefusal(declaration);
    else onSave(declaration);
  }

  // Changing the kind leaves the other texts in the draft, so options typed for an enum are there
  // again after a detour through another kind.
  return (
    <form
      className="my-1.5 flex flex-col gap-2 rounded-panel bg-sunk p-2.5"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        save();
      }}
    >
      {!draft.original && <Field label="Id" autoFocus {...field('id')} />}
      <Field label="Name" {...field('label')} />
      <Select
        showLabel
        label="Kind"
        size="tool"
        value={draft.type}
        options={types}
        onChange={(type) => setDraft({ ...draft, type })}
      />
      {draft.type === 'enum' && (
        <TextArea
          label="Options"
          hint="One per line, value:Label"
          rows={3}
          value={draft.optionsRaw}
          onChange={({ currentTarget }) => setDraft({ ...draft, optionsRaw: currentTarget.value })}
        />
      )}
      {draft.type === 'boolean' ? (
        <Select
          showLabel
          label="Usually"
          size="tool"
          value={draft.defaultRaw === 'true' ? 'true' : 'false'}
          options={answers}
          onChange={(defaultRaw) => setDraft({ ...draft, defaultRaw })}
        />
      ) : (
        <Field label="Usually" {...field('defaultRaw')} />
      )}
      {draft.type === 'number' && (
        <span className="flex gap-2">
          <Field label="Least" {...field('min')} />
          <Field label="Most" {...field('max')} />
          <Field label="Step" {...field('step')} />
        </span>
      )}
      <Field label="What it is for" {...field('description')} />
      {refusal && (
        <p role="alert" className="text-failed">
          {refusal}
        </p>
      )}
      <span className="flex justify-end gap-2">
        <Button kind="plain" onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit">Save</Button>
      </span>
    </form>
  );
}
