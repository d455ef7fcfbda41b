/*
 * Checks where the focus lands when the focused button is taken out of the page. A small page
 * swaps a button for a question and back, or for nothing, while `passFocusOn` watches its `main`.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { passFocusOn } from './passFocusOn.ts';

afterEach(cleanup);

function Page() {
  const [at, setAt] = useState<'closed' | 'asking' | 'done'>('closed');
  return (
    <main>
      <button type="button">First</button>
      <section>
        <a href="#more">More</a>
        {at === 'closed' && (
          <button type="button" onClick={() => setAt('asking')}>
            Clear…
          </button>
        )}
        {at === 'asking' && (
          <div>
            <button type="button" onClick={() => setAt('done')}>
              Clear
            </button>
            <button type="button" onClick={() => setAt('closed')}>
              Cancel
            </button>
          </div>
        )}
      </section>
    </main>
  );
}

test('the focus goes with what takes a place, and never back to what the person has left', async () => {
  render(<Page />);
  const stop = passFocusOn(screen.getByRole('main'));
  // Focused by hand, since `fireEvent.click` does not do it. The async `act` gives the mutation
  // observer its turn before the focus is read.
  const press = (name: string) =>
    act(async () => {
      screen.getByRole('button', { name }).focus();
      fireEvent.click(screen.getByRole('button', { name }));
    });
  const focused = () => document.activeElement?.textContent;

  await press('Clear…');
  expect(focused()).toBe('Clear');
  await press('Cancel');
  expect(focused()).toBe('Clear…');
  await press('Clear…');
  await press('Clear');
  // Nothing came in place of the question, so the search widens to the section, whose link is
  // nearer than the button outside it.
  expect(focused()).toBe('More');

  await act(async () => (document.activeElement as HTMLElement).blur());
  // The blur is judged in a timeout. Waiting for it lets the link be forgotten while still in the
  // page, so its removal afterwards moves no focus.
  await new Promise((settle) => setTimeout(settle));
  screen.getByText('More').remove();
  await Promise.resolve();
  expect(document.activeElement).toBe(document.body);
  stop();
});
