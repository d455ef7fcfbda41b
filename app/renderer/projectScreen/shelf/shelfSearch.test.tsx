/*
 * Checks that leaving the shelf's search by keyboard removes the text box and does not lose the
 * focus.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { asItComes } from './arrangeMedia.ts';
import { ShelfToolbar } from './ShelfToolbar.tsx';

afterEach(cleanup);

function Toolbar() {
  // The toolbar gets its search from outside, so the state must live here for Escape to have an
  // effect. It starts with text so that the box is there at once.
  const [search, setSearch] = useState<string | null>('bea');
  const rest = {
    project: { id: 'film', path: '/film' },
    items: [],
    arrangement: asItComes,
    onArrange() {},
    importing: false,
    onImport() {},
  };
  return <ShelfToolbar {...rest} search={search} onSearch={setSearch} />;
}

test('Escape ends the search and gives the focus back to its button', () => {
  render(<Toolbar />);
  fireEvent.keyDown(screen.getByRole('textbox', { name: 'Search media' }), { key: 'Escape' });
  expect(screen.queryByRole('textbox')).toBeNull();
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Search media' }));
});
