/*
 * Draws a panel's back button and, as it unmounts, records in the owner's `lostFocus` whether it
 * held the focus. The owner reads that flag and clears it.
 */
import { useLayoutEffect, useRef, type RefObject } from 'react';
import { buttonLook } from '../controls/Button.tsx';
import { classNames } from '../classNames.ts';
import type { PanelAction } from './panelAction.ts';

interface PanelBackButtonProps {
  action: PanelAction;
  /** Set when the button leaves the page with the focus on it. */
  lostFocus: RefObject<boolean>;
}

export function PanelBackButton({ action, lostFocus }: PanelBackButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  // React runs this cleanup before it takes the button out of the document, so
  // `document.activeElement` can still be the button. After the removal the focus would already be
  // gone.
  useLayoutEffect(() => {
    const own = button.current;
    return () => {
      lostFocus.current ||= own !== null && own === document.activeElement;
    };
  }, [lostFocus]);
  return (
    <button
      ref={button}
      type="button"
      data-panel-action="back"
      onClick={() => action.run?.()}
      className={classNames(buttonLook('plain', 'control'), 'text-ink-3 hover:text-ink')}
    >
      {action.label}
    </button>
  );
}
