/*
 * Asks before one or more kits are deleted, and words itself for one or for several. With
 * `refused` it only tells the reason: the list and the delete button are left out, and "Cancel"
 * becomes "Close". It deletes nothing itself but calls `onDelete`, and closing is left to the
 * caller through `onClose`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useState } from 'react';
import { KitsToDelete } from './KitsToDelete.tsx';

interface DeleteKitsDialogProps {
  open: boolean;
  ids: readonly string[];
  names: (id: string) => string;
  /** Why none of them can be deleted. */
  refused?: string | undefined;
  /** What goes with a single kit. */
  contents?: string;
  onClose: () => void;
  onDelete: () => void;
}

export function DeleteKitsDialog({ contents, ids, names, onClose, onDelete, open, refused }: DeleteKitsDialogProps) {
  // Its words stay while it goes.
  const [shown, setShown] = useState(ids);
  // Set while rendering, so React renders again at once with the new ids. They are compared as
  // text because a caller may pass a new array each time; comparing the arrays themselves could
  // then repeat without end.
  if (open && String(ids) !== String(shown)) setShown(ids);
  const isOne = shown.length === 1;
  const title = isOne ? `Delete ${names(shown[0]!)}?` : `Delete ${shown.length} brand kits?`;
  const what = isOne
    ? `Its ${contents || 'contents'} go with it.`
    : 'Their colours, type, logos and files go with them.';
  return (
    <Dialog
      open={open}
      onOpenChange={(isOpen) => !isOpen && onClose()}
      title={title}
      description={refused ?? `${what} Films that were made with ${isOne ? 'it' : 'them'} stay as they are.`}
      actions={
        <>
          <Button kind="line" size="home" onClick={onClose}>
            {refused ? 'Close' : 'Cancel'}
          </Button>
          {!refused && (
            <Button kind="danger" size="home" onClick={onDelete}>
              {isOne ? 'Delete brand kit' : 'Delete brand kits'}
            </Button>
          )}
        </>
      }
    >
      {!refused && <KitsToDelete ordered={shown} names={names} />}
    </Dialog>
  );
}
