/*
 * Draws a project file named in a reply as a button, or as bare words where a press could do
 * nothing useful. A press first asks the desktop whether the file is there, then picks a way to
 * show it: a dialog for a page, the app's own viewer, or the system. A missing file leaves a
 * message under the link.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { canView, typeOf } from '../../media/fileTypes.ts';
import { PageDialog } from '../files/PageCard.tsx';
import { showFile } from '../../composer/showFile.ts';
import { usePress } from '../usePress.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';

/** A file of the project among the words. What the app can show it shows; a browser tab cannot open the others. */
export function ReplyFileLink({ path, label }: { path: ProjectPath; label: string }) {
  const { project } = useChatPlace();
  const [failed, setFailed] = useState(false);
  const [isPageShown, setPageShown] = useState(false);
  const { press } = usePress(() => setFailed(true));
  const isPage = typeOf(path) === 'page';
  // This return stands after the hooks because React needs the same hooks in the same order on
  // each draw.
  if (path === FILM_PAGE || (!isPage && !canView(path) && !('open' in desktop.media)))
    return <span title={path}>{label}</span>;

  async function open() {
    // Asked at each press, since a file can move after the reply was written. A later press that
    // finds it clears the message.
    const isThere = (await desktop.media.check(project.path, path)) === 'ready';
    setFailed(!isThere);
    if (!isThere) return;
    if (isPage) setPageShown(true);
    else if (canView(path)) await showFile(project.path, { path, label });
    // What the system would run is never opened, only shown where it lies.
    else await desktop.media.open(project.path, path).catch(() => desktop.media.reveal(project.path, path));
  }

  return (
    <>
      <button
        type="button"
        data-reply-file={path}
        title={path}
        aria-label={`Open ${label}`}
        onClick={() => press(open)}
        className="rounded-clip text-left underline decoration-line-control underline-offset-[2.5px] hover:decoration-current"
      >
        {label}
      </button>
      {failed && (
        <span role="status" className="block text-tool text-ink-3">
          Couldn’t open that file. It may have moved.
        </span>
      )}
      {isPageShown && <PageDialog file={{ path, label }} onClose={() => setPageShown(false)} />}
    </>
  );
}
