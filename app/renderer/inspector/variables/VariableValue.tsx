/*
 * Picks a control for a variable by its declared type and reports a new value through onCommit.
 * The value comes in as unknown, so the cases bring it into the form their control takes. Colours
 * go through VariableColor, which holds back what is picked while the wheel is open; texts and
 * pictures share the plain input at the end.
 */
import type { CompositionVariable } from '@vantora/core/contract/variables.ts';
import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { useState } from 'react';
import { ColorButton } from '../../stage/ColorButton.tsx';
import { VariableFont } from './VariableFont.tsx';

interface VariableValueProps {
  declaration: CompositionVariable;
  /** The declared one where nothing else was given. */
  value: unknown;
  disabled?: boolean;
  onCommit: (value: unknown) => void;
}

/** A variable's value, by the type that was declared for it. */
export function VariableValue({ declaration, value = declaration.default, disabled, onCommit }: VariableValueProps) {
  const { type, label, min, max, step, options = [], unit } = declaration;
  const own = { label, disabled };
  switch (type) {
    case 'boolean':
      return <Switch {...own} checked={value === true} onCommit={onCommit} />;
    case 'enum':
      return (
        <Select
          {...own}
          size="tool"
          className="min-w-0 flex-1"
          value={String(value ?? '')}
          options={options}
          onChange={onCommit}
        />
      );
    case 'color':
      return <VariableColor {...own} value={typeof value === 'string' ? value : '#000000'} onCommit={onCommit} />;
    case 'number': {
      // What cannot be read as a number shows as 0: 'abc' gives NaN and then 0, while '2.5' gives
      // 2.5.
      const number = Number(value) || 0;
      // A slider needs both ends; with one or none, the number field stands alone and takes the
      // free width.
      return (
        <>
          {min !== undefined && max !== undefined && (
            <Slider {...own} min={min} max={max} step={step} value={number} onCommit={onCommit} />
          )}
          <NumberField
            {...own}
            showLabel={false}
            min={min}
            max={max}
            step={step}
            unit={unit && ` ${unit}`}
            className={min !== undefined && max !== undefined ? 'w-[52px]' : 'flex-1'}
            value={number}
            onCommit={onCommit}
          />
        </>
      );
    }
    case 'font':
      return <VariableFont {...own} value={value} onCommit={onCommit} />;
    default:
      // A value that is no text, such as a picture's record, is shown as JSON.
      return (
        <CommitInput
          aria-label={label}
          disabled={disabled}
          size="tool"
          className="min-w-0 flex-1"
          value={typeof value === 'string' ? value : value === undefined ? '' : JSON.stringify(value)}
          maxLength={type === 'string' ? declaration.maxLength : undefined}
          placeholder={type === 'string' ? declaration.placeholder : undefined}
          onCommit={onCommit}
        />
      );
  }
}

interface ColorProps {
  label: string;
  value: string;
  disabled: boolean | undefined;
  onCommit: (value: string) => void;
}

/** Each value loads the film anew, so it is told once, when the wheel is left. */
function VariableColor({ value, onCommit, ...own }: ColorProps) {
  const [draft, setDraft] = useState<string | null>(null);
  return (
    <ColorButton
      {...own}
      value={draft ?? value}
      onChange={setDraft}
      onClose={() => {
        // Clearing the state does not change draft within this call, so the comparison below still
        // sees the last pick. Closing without a pick, or on the colour it had before, commits
        // nothing.
        setDraft(null);
        if (draft !== null && draft !== value) onCommit(draft);
      }}
    />
  );
}
