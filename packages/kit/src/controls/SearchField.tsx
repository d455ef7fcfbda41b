import type { ComponentProps, RefObject } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { Field } from './Field.tsx';

interface SearchFieldProps extends Omit<ComponentProps<typeof Field>, 'icon' | 'onChange' | 'value'> {
  value: string;
  onSearch: (words: string) => void;
  /** It stands there only while something is looked for: the button that shows it, and what takes it away. */
  opened?: { by: RefObject<HTMLElement | null>; onClose: () => void };
}

/** Words that narrow a list. Escape takes them away; without any, it is for what lies around. */
export function SearchField({ onSearch, opened, value, ...field }: SearchFieldProps) {
  const takesEscape = opened !== undefined || value !== '';
  return (
    <Field
      autoComplete="off"
      spellCheck={false}
      icon={<Icon name="search" size={14} />}
      {...field}
      data-takes-escape={takesEscape ? '' : undefined}
      value={value}
      onChange={({ currentTarget }) => onSearch(currentTarget.value)}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !takesEscape || event.nativeEvent.isComposing) return;
        event.preventDefault();
        event.stopPropagation();
        onSearch('');
        opened?.onClose();
        opened?.by.current?.focus();
      }}
      onBlur={({ relatedTarget }) => {
        // A press on the button itself takes it away too.
        if (opened && value === '' && relatedTarget !== opened.by.current) opened.onClose();
      }}
    />
  );
}
