import { Field } from '@vantora/kit/controls/Field.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { renameFrom } from '../../frame/project/renames.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { useRenaming, type ListedAs } from './projectActions.ts';

const marks: Record<ListedAs, string> = { row: 'data-session-row', tile: 'data-session-tile' };

/** Stands in the place of a project's name. A name that is refused stays, with the reason. */
export function ProjectRenameField({ as = 'row', project }: { project: RecentProject; as?: ListedAs }) {
  const { pathKeyed } = useAppParts();
  const [typed, setTyped] = useState(project.name);
  const [error, setError] = useState<string>();
  const [saving, setSaving] = useState(false);
  /** `byKey`: the keys go on from where the name stands now. */
  function close(byKey: boolean) {
    useRenaming.setState({ path: null });
    if (byKey) focusListed(as, project.path);
  }

  async function commit(byKey: boolean) {
    const name = typed.trim();
    if (saving) return;
    if (!name || name === project.name) return close(byKey);
    setSaving(true);
    try {
      let { path } = project;
      const rename = async () => {
        const renamed = await desktop.projects.rename(project.path, name);
        ({ path } = renamed);
        return renamed;
      };
      await renameFrom(project.path, rename, pathKeyed);
      close(byKey);
      await refreshProjects();
      if (byKey && document.activeElement === document.body) focusListed(as, path);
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
      className="min-w-0 flex-1"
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
      onBlur={() => void commit(false)}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        event.stopPropagation();
        if (event.key === 'Enter') void commit(true);
        else close(true);
      }}
    />
  );
}

function focusListed(as: ListedAs, path: Folder) {
  requestAnimationFrame(() => document.querySelector<HTMLElement>(`[${marks[as]}="${CSS.escape(path)}"]`)?.focus());
}
