import { buttonLook } from '../controls/Button.tsx';
import { classNames } from '../classNames.ts';
import type { PanelAction } from './panelAction.ts';

interface PanelActionButtonProps {
  action: PanelAction;
  primary?: boolean | undefined;
}

/** One step of a panel. When it is blocked it keeps its place in the keyboard's road and tells why. */
export function PanelActionButton({ action, primary = false }: PanelActionButtonProps) {
  const available = action.run !== undefined && !action.block;
  return (
    <button
      type="button"
      data-panel-action={primary ? 'primary' : 'secondary'}
      data-starts-run={action.starts}
      aria-disabled={!available || undefined}
      title={action.block ?? undefined}
      onClick={() => {
        if (available) action.run?.();
      }}
      className={classNames(
        buttonLook(primary ? 'solid' : 'line', 'control'),
        'aria-disabled:cursor-not-allowed aria-disabled:opacity-40',
      )}
    >
      {action.label}
    </button>
  );
}
