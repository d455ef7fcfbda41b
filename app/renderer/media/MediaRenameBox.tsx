import { Field } from '@vantora/kit/controls/Field.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { failureSentence } from '../frame/reports.ts';
import { checkMediaName, endingOf, renameMediaFile } from './mediaNames.ts';

interface MediaRenameBoxProps {
  projectId: string;
  path: ProjectPath;
  /** Given for a folder: the files in it. */
  below?: readonly ProjectPath[];
  /** Gets the file's path, new or old. `byKey`: the keyboard was used, so the focus goes back to the file. */
  onDone: (path: ProjectPath, byKey: boolean) => void;
}

/** Enter or leaving the field renames, Escape does not. A name that is refused stays, with the reason. */
export function MediaRenameBox({ below, onDone, path, projectId }: MediaRenameBoxProps) {
  const isFolder = below !== undefined;
  const ending = isFolder ? '' : endingOf(path);
  const [typed, setTyped] = useState(path.slice(path.lastIndexOf('/') + 1, path.length - ending.length));
  const [error, setError] = useState<string>();
  const [saving, setSaving] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const isOver = useRef(false);

  useEffect(() => {
    field.current!.focus();
    field.current!.select();
  }, []);

  function end(now: ProjectPath, byKey: boolean) {
    isOver.current = true;
    onDone(now, byKey);
  }

  async function commit(byKey: boolean) {
    if (isOver.current || saving) return;
    const checked = checkMediaName(path, typed, isFolder, below);
    if ('error' in checked) return setError(checked.error);
    if (checked.path === path) return end(path, byKey);
    setSaving(true);
    try {
      const answer = await renameMediaFile(projectId, path, checked.path, isFolder);
      if (answer.ok) end(checked.path, byKey);
      else setError(answer.message);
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
      aria-label={isFolder ? 'Folder name' : 'File name'}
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
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        event.stopPropagation();
        if (event.key === 'Enter') void commit(true);
        else if (!saving) end(path, true);
      }}
    />
  );
}
