import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { useState, type MouseEvent, type ReactElement } from 'react';
import { useStudio } from '../studio/store/studioStore.ts';
import { LayerActions } from './LayerActions.tsx';

interface StageMenuProps {
  trigger: ReactElement;
  /** Chooses what is under the pointer; false: there is nothing to speak of. */
  choose: (event: MouseEvent) => Promise<boolean>;
}

/** The menu of the thing under the pointer. */
export function StageMenu({ trigger, choose }: StageMenuProps) {
  const [open, setOpen] = useState(false);
  const selection = useStudio((studio) => studio.stageSelection);
  return (
    <ContextMenu
      aria-label={selection?.label ?? 'Picture'}
      trigger={trigger}
      open={open && selection !== null}
      onOpenChange={(wanted, { event }) => {
        if (!wanted) setOpen(false);
        // The film has to say first what was pressed.
        else void choose(event as unknown as MouseEvent).then(setOpen);
      }}
    >
      {selection && <LayerActions selection={selection} />}
    </ContextMenu>
  );
}
