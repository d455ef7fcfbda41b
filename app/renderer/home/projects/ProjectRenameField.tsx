import { Field } from '@vantora/kit/controls/Field.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';
import { renameFrom } from '../../frame/project/renames.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { useRenaming } from './projectActions.ts';

/** Stands in the place of a project's name. A name that is refused stays, with the reason. */
export function ProjectRenameField({ project }: { project: RecentProject }) {
  const { pathKeyed } = useAppParts();
  const [typed, setTyped] = useState(project.name);
  const [error, setError] = useState<string>();
  const [saving, setSaving] = useState(false);
  const close = () => useRenaming.setState({ path: null });

  async function commit() {
    const name = typed.trim();
    if (saving) return;
    if (!name || name === project.name) return close();
    setSaving(true);
    try {
      await renameFrom(project.path, () => desktop.projects.rename(project.path, name), pathKeyed);
      close();
    } catch (failure) {
      setError(failureSentence(failure));
    } finally {
      setSaving(false);
    }
  }

  return (
    <Field
      autoFocus
      size="tool"
      aria-label={`Name of ${project.name}`}
      spellCheck={false}
      value={typed}
      error={error}
      busy={saving}
      readOnly={saving}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onChange={({ currentTarget }) => {
        setTyped(currentTarget.value);
        setError(undefined);
      }}
      onBlur={() => void commit()}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        event.stopPropagation();
        if (event.key === 'Enter') void commit();
        else close();
      }}
    />
  );
}
