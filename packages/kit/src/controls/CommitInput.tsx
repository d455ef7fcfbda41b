import type { ComponentPropsWithRef } from 'react';
import { Field } from './Field.tsx';
import { useDraft } from './useDraft.ts';

interface CommitInputProps extends Omit<
  ComponentPropsWithRef<typeof Field>,
  'value' | 'onChange' | 'onBlur' | 'onKeyDown'
> {
  value: string;
  /** The whole text, once the field is left or Enter pressed, and only when it changed. */
  onCommit: (text: string) => void;
}

/** A field that commits nothing while the person types. Escape brings the old text back. */
export function CommitInput({ value, onCommit, ...field }: CommitInputProps) {
  const draft = useDraft(value, onCommit);
  return (
    <Field
      {...field}
      value={draft.text}
      onChange={(event) => draft.type(event.currentTarget.value)}
      onBlur={draft.settle}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') event.currentTarget.blur();
        if (event.key === 'Escape' && draft.typing) {
          event.stopPropagation();
          draft.drop();
        }
      }}
    />
  );
}
