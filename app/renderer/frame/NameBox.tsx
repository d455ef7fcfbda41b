import { Field } from '@vantora/kit/controls/Field.tsx';
import { useEffect, useRef, useState } from 'react';
import { failureSentence } from './reports.ts';

interface NameBoxProps {
  label: string;
  name: string;
  ending?: string;
  /** Answers where the named thing lies now. */
  save: (typed: string) => Promise<{ path: string } | { error: string }>;
  /** Null: the person gave up. `byKey`: the keyboard was used, so the focus goes back to what was named. */
  onDone: (path: string | null, byKey: boolean) => void;
}

/** Enter or leaving the field saves, Escape does not. A name that is refused stays, with the reason. */
export function NameBox({ ending = '', label, name, onDone, save }: NameBoxProps) {
  const [typed, setTyped] = useState(name);
  const [error, setError] = useState<string>();
  const [saving, setSaving] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const isOver = useRef(false);

  useEffect(() => {
    field.current!.focus();
    field.current!.select();
  }, []);

  function end(now: string | null, byKey: boolean) {
    isOver.current = true;
    onDone(now, byKey);
  }

  async function commit(byKey: boolean) {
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
      className="min-w-0 flex-1"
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
        event.stopPropagation();
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        if (event.key === 'Enter') void commit(true);
        else if (!saving) end(null, true);
      }}
    />
  );
}
