/*
 * Asks again about a project whose move to the trash failed. It is open as long as `useTrash`
 * holds a project. Trying again runs `moveToTrash`, which ends by clearing the project, so the
 * dialog closes, or by storing the new reason.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useState } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { moveToTrash, useTrash } from './projectActions.ts';

const { trashBody, trashName } = systemWords;
/**
 * Does nothing while a move runs, because `moveToTrash` sets the project itself when it ends.
 */
const close = () => !useTrash.getState().busy && useTrash.setState({ project: null });

/** Tells why a project is still there, and tries again. */
export function TrashDialog() {
  const { busy, failure, project } = useTrash();
  // Its words stay while it goes.
  const [last, setLast] = useState(project);
  // Setting state during render makes React render again at once; the comparison ends that, as
  // `last` is then `project`.
  if (project && project !== last) setLast(project);
  return (
    <Dialog
      open={project !== null}
      onOpenChange={(open) => !open && close()}
      failure={failure}
      title={`Move to ${trashName}?`}
      description={trashBody}
      actions={
        <>
          <Button kind="line" size="home" onClick={close}>
            Cancel
          </Button>
          <Button kind="danger" size="home" busy={busy} onClick={() => project && void moveToTrash(project)}>
            Move to {trashName}
          </Button>
        </>
      }
    >
      <p className="mt-3 truncate font-strong">{last?.name}</p>
    </Dialog>
  );
}
