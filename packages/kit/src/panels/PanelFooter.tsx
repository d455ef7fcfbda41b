/*
 * Lays out a panel's words and its back, secondary and primary buttons, and moves the focus to the
 * primary one when a focused back button unmounts. The two sides meet in the `lostFocus` ref: the
 * back button sets it while it is being removed, and the layout effect here reads it in the same
 * commit.
 */
import { useLayoutEffect, useRef, type ReactNode } from 'react';
import type { PanelAction } from './panelAction.ts';
import { PanelActionButton } from './PanelActionButton.tsx';
import { PanelBackButton } from './PanelBackButton.tsx';

interface PanelFooterProps {
  head: ReactNode;
  /**
   * Gives way to the primary action's `block` while there is one.
   */
  sub: ReactNode;
  primary: PanelAction;
  secondary?: PanelAction | undefined;
  back?: PanelAction | undefined;
}

/** The foot of a panel that leads through steps. The focus stays in it when a step takes the back button away. */
export function PanelFooter({ head, sub, primary, secondary, back }: PanelFooterProps) {
  const footer = useRef<HTMLElement>(null);
  const lostFocus = useRef(false);

  // It has no dependency list on purpose: a ref causes no render, so the flag has to be looked at
  // after each commit.
  useLayoutEffect(() => {
    if (!lostFocus.current) return;
    // Cleared before the focus moves; left set, it would pull the focus back to the primary button
    // at later renders.
    lostFocus.current = false;
    footer.current?.querySelector<HTMLElement>('[data-panel-action="primary"]')?.focus();
  });

  return (
    <footer ref={footer} className="flex items-center gap-2 border-t border-line px-3 py-2.5 text-tool">
      <span className="min-w-0 flex-1">
        <b className="block truncate font-strong">{head}</b>
        <span className="block truncate text-micro text-ink-3">{primary.block ?? sub}</span>
      </span>
      {back && <PanelBackButton key={back.key} action={back} lostFocus={lostFocus} />}
      {secondary && <PanelActionButton key={secondary.key} action={secondary} />}
      <PanelActionButton key={primary.key} action={primary} primary />
    </footer>
  );
}
