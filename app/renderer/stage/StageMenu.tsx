import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useState, type MouseEvent, type ReactElement } from 'react';
import { useStudio } from '../studio/store/studioStore.ts';
import { LayerActions } from './LayerActions.tsx';

interface StageMenuProps {
  trigger: ReactElement;
  /** Chooses what is under the pointer, and answers where on the film that is; false: there is nothing to speak of. */
  choose: (event: MouseEvent) => Promise<Point | boolean>;
}

/** A film that is loaded anew has the same things under other handles. */
const nameOf = (selection: DomEditSelection | null) => selection?.vnaId ?? selection?.handle;

/** The menu of the thing under the pointer. */
export function StageMenu({ trigger, choose }: StageMenuProps) {
  const [opened, setOpened] = useState<{ at: Point | null; of: string | undefined } | null>(null);
  const selection = useStudio((studio) => studio.stageSelection);
  // Another thing was chosen meanwhile, or none: the menu does not come back with it.
  if (opened && nameOf(selection) !== opened.of) setOpened(null);
  const open = (found: Point | boolean) =>
    setOpened(
      found === false ? null : { at: found === true ? null : found, of: nameOf(useStudio.getState().stageSelection) },
    );
  return (
    <ContextMenu
      aria-label={selection?.label ?? 'Picture'}
      trigger={trigger}
      open={opened !== null && selection !== null}
      onOpenChange={(wanted, { event }) => {
        if (!wanted) setOpened(null);
        // The film has to say first what was pressed.
        else void choose(event as unknown as MouseEvent).then(open);
      }}
    >
      {selection && <LayerActions selection={selection} at={opened?.at ?? null} />}
    </ContextMenu>
  );
}
