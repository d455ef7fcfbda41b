import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useChatPlace } from './ReplyContext.ts';

/** A file of the project among the words. A browser tab cannot open files, so there it is a name. */
export function ReplyFileLink({ path, label }: { path: ProjectPath; label: string }) {
  const { project } = useChatPlace();
  const [failed, setFailed] = useState(false);
  if (!('open' in desktop.media)) return <span title={path}>{label}</span>;
  return (
    <>
      <button
        type="button"
        data-reply-file={path}
        title={path}
        aria-label={`Open ${label}`}
        onClick={(event) => {
          event.stopPropagation();
          setFailed(false);
          desktop.media.open(project.path, path).catch(() => setFailed(true));
        }}
        className="underline decoration-line-control underline-offset-[2.5px] hover:decoration-current"
      >
        {label}
      </button>
      {failed && (
        <span role="status" className="block text-tool text-ink-3">
          Couldn’t open that file. It may have moved.
        </span>
      )}
    </>
  );
}
