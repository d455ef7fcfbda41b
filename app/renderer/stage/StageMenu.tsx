import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useState, type MouseEvent, type ReactElement } from 'react';
import { useStudio } from '../studio/store/studioStore.ts';
import { LayerActions } from './LayerActions.tsx';

interface StageMenuProps {
  trigger: ReactElement;
  /** Chooses what is under the pointer, and answers where on the film that is; false: there is nothing to speak of. */
  choose: (event: MouseEvent) => Promise<Point | boolean>;
}

/** The menu of the thing under the pointer. */
export function StageMenu({ trigger, choose }: StageMenuProps) {
  const [at, setAt] = useState<Point | boolean>(false);
  const selection = useStudio((studio) => studio.stageSelection);
  return (
    <ContextMenu
      aria-label={selection?.label ?? 'Picture'}
      trigger={trigger}
      open={at !== false && selection !== null}
      onOpenChange={(wanted, { event }) => {
        if (!wanted) setAt(false);
        // The film has to say first what was pressed.
        else void choose(event as unknown as MouseEvent).then(setAt);
      }}
    >
      {selection && <LayerActions selection={selection} at={typeof at === 'object' ? at : null} />}
    </ContextMenu>
  );
}
