/*
 * Edits a file's name in place and ends by calling onDone, with the new path or with null. Commit
 * leaves the field open when the save is refused or fails, so another Enter or blur tries again. A
 * ref closes the box for good after the first ending.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence } from '../frame/reports.ts';

interface MediaNameBoxProps {
  label: string;
  name: string;
  ending?: string;
  save: (typed: string) => Promise<{ path: ProjectPath } | { error: string }>;
  /** Null: the person gave up. `byKey`: the keyboard was used, so the focus goes back to the file. */
  onDone: (path: ProjectPath | null, byKey: boolean) => void;
}

/** Enter or leaving the field saves, Escape does not. A name that is refused stays, with the reason. */
export function MediaNameBox({ ending = '', label, name, onDone, save }: MediaNameBoxProps) {
  const [typed, setTyped] = useState(name);
  const [error, setError] = useState<string>();
  const [saving, setSaving] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  // A ref, not state: if onDone makes the field go away, its blur can come before the next render,
  // and commit must already see that it is over.
  const isOver = useRef(false);

  useEffect(() => {
    field.current!.focus();
    field.current!.select();
  }, []);

  function end(now: ProjectPath | null, byKey: boolean) {
    isOver.current = true;
    onDone(now, byKey);
  }

  async function commit(byKey: boolean) {
    // Enter followed by a blur during the save would otherwise save twice.
    if (isOver.current || saving) return;
    setSaving(true);
    try {
      const answer = await save(typed);
      if ('error' in answer) setError(answer.error);
      else end(answer.path, byKey);
    } catch (failure) {
      setError(failureSentence(failure));
    } finally {
      setSaving(false);
    }
  }

  return (
    <Field
      ref={field}
      size="tool"
      aria-label={label}
      spellCheck={false}
      value={typed}
      suffix={ending}
      error={error}
      busy={saving}
      readOnly={saving}
      onChange={({ target }) => {
        setTyped(target.value);
        setError(undefined);
      }}
      onBlur={() => void commit(false)}
      onKeyDown={(event) => {
        // Keeps typing from reaching key handlers further up.
        event.stopPropagation();
        // While an input method is composing, Enter accepts its suggestion and must not save.
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        // Escape does nothing during a save, whose answer still decides how it ends.
        if (event.key === 'Enter') void commit(true);
        else if (!saving) end(null, true);
      }}
    />
  );
}
