/*
 * Renders the footer with a focused back button, takes that button away, and follows the focus to
 * the primary one. The same primary action is then pressed while blocked and again once free.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { PanelFooter } from './PanelFooter.tsx';

afterEach(cleanup);

test('the focus stays in the footer when a step takes the back button away', () => {
  const run = vi.fn();
  // It has both `run` and `block`, so the click below proves that `block` wins.
  const blocked = { key: 'make', label: 'Make them', run, block: 'Choose a cut first' };
  const { rerender } = render(
    <PanelFooter head="Cuts" sub="" primary={blocked} back={{ key: 'back', label: 'Back', run: () => {} }} />,
  );
  screen.getByText('Back').focus();
  // The focus must land even on a blocked button, which works because it is marked `aria-disabled`
  // and not `disabled`.
  rerender(<PanelFooter head="Cuts" sub="" primary={blocked} />);
  expect(document.activeElement).toBe(screen.getByText('Make them'));

  fireEvent.click(screen.getByText('Make them'));
  expect(run).not.toHaveBeenCalled();
  rerender(<PanelFooter head="Cuts" sub="" primary={{ ...blocked, block: null }} />);
  fireEvent.click(screen.getByText('Make them'));
  expect(run).toHaveBeenCalledOnce();
});
