/*
 * Shows the card for saving a style in a dialog that is open while the useStyleDialog store holds
 * a project. Closing only empties the store and cancels no save. The card is keyed by path, so
 * another project starts with a fresh form.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useState } from 'react';
import { SaveStyleCard } from './SaveStyleCard.tsx';
import { useStyleDialog } from './styleDialog.ts';

const close = () => useStyleDialog.setState({ project: null });

export function SaveStyleDialog() {
  const { project } = useStyleDialog();
  // Its words stay while it goes.
  const [last, setLast] = useState(project);
  // Setting state during render makes React render again at once; a null project leaves the last
  // one in place.
  if (project && project !== last) setLast(project);
  return (
    <Dialog
      open={project !== null}
      onOpenChange={(open) => !open && close()}
      title="Save style"
      description="Keep the look of this film, and have an agent give it to other films. It takes a few minutes and goes on when you close this."
      actions={
        <Button kind="line" size="home" onClick={close}>
          Close
        </Button>
      }
    >
      <div className="mt-4">
        {last && <SaveStyleCard key={last.path} projectPath={last.path} projectName={last.name} showSaving />}
      </div>
    </Dialog>
  );
}
