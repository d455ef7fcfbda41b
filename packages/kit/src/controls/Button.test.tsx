/*
 * Blocks and frees a rendered button in turn and checks each time that focus and description are
 * right.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { Button } from './Button.tsx';

afterEach(cleanup);

test('a button keeps the focus while it is blocked and set free, and says why', () => {
  // `blocked` is passed even as undefined, because its presence among the props decides whether
  // the tooltip wraps the button.
  const { rerender } = render(<Button blocked={undefined}>Export</Button>);
  screen.getByText('Export').focus();
  for (const blocked of ['An agent is at work.', undefined]) {
    rerender(<Button blocked={blocked}>Export</Button>);
    expect(document.activeElement).toBe(screen.getByText('Export'));
    expect(screen.getByText('Export').getAttribute('aria-description')).toBe(blocked ?? null);
  }
});
