/*
 * Checks how surfaces share the Escape key, presses outside and the focus, using small hand-made
 * components around the real hooks. The panels and the dialog record or apply their own closing,
 * so each test can tell who reacted and in what order. The last test needs no component: it talks
 * to a surface registry directly and presses on the body.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useRef, useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { SearchField } from '../controls/SearchField.tsx';
import { createSurfaceRegistry } from './surfaceRegistry.ts';
import { useDialogFocus } from './useDialogFocus.ts';
import { useDismissOnOutside } from './useDismissOnOutside.ts';
import { useRoving } from './useRoving.ts';

// Otherwise what one test has drawn would stay in the document, and the queries of the next would
// find it.
afterEach(cleanup);

function Panel({ name, dismiss, children }: { name: string; dismiss: () => void; children?: React.ReactNode }) {
  const panel = useDismissOnOutside<HTMLDivElement>(dismiss);
  return (
    <div ref={panel}>
      <button>{name}</button>
      {children}
    </div>
  );
}

/**
 * Keeps its own `open`, so closing takes the dialog out of the document. The disabled button
 * stands between the other two to show that the focus passes over it.
 */
function HandDrawnDialog({ canClose, children }: { canClose?: () => boolean; children?: React.ReactNode }) {
  const [open, setOpen] = useState(false);
  const container = useRef<HTMLDivElement>(null);
  useDialogFocus({ open, onClose: () => setOpen(false), container, canClose });
  return (
    <>
      <button onClick={() => setOpen(true)}>open</button>
      {open && (
        <div ref={container} role="dialog" aria-modal="true" tabIndex={-1}>
          <button>first</button>
          <button disabled>never</button>
          <button>last</button>
          {children}
        </div>
      )}
    </>
  );
}

test('Escape closes one thing at a time, the topmost first', () => {
  const closed: string[] = [];
  const { rerender } = render(<Panel name="below" dismiss={() => closed.push('below')} />);
  // The inner panel comes with a second render so that it opens after the outer one. React runs
  // the effects of a child before those of its parent, so a single render would not give that
  // order.
  rerender(
    <Panel name="below" dismiss={() => closed.push('below')}>
      <Panel name="above" dismiss={() => closed.push('above')} />
    </Panel>,
  );
  fireEvent.keyDown(screen.getByText('above'), { key: 'Escape' });
  expect(closed).toEqual(['above']);
  // With the upper panel gone, the next Escape falls to the one that was below it all along.
  rerender(<Panel name="below" dismiss={() => closed.push('below')} />);
  fireEvent.keyDown(screen.getByText('below'), { key: 'Escape' });
  expect(closed).toEqual(['above', 'below']);
});

test('Escape empties a search before it closes the dialog around it', () => {
  function Search() {
    const [words, setWords] = useState('boat');
    return <SearchField aria-label="Search" value={words} onSearch={setWords} />;
  }
  render(
    <HandDrawnDialog>
      <Search />
    </HandDrawnDialog>,
  );
  fireEvent.click(screen.getByText('open'));
  const field = screen.getByLabelText<HTMLInputElement>('Search');
  // The field uses up this first Escape, and the dialog stays. Only the second, with the field
  // already empty, reaches the dialog.
  fireEvent.keyDown(field, { key: 'Escape' });
  expect(field.value).toBe('');
  fireEvent.keyDown(field, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('a popup that opened from a panel takes Escape and presses before it', () => {
  const dismiss = vi.fn();
  render(
    <>
      <Panel name="panel" dismiss={dismiss} />
      <div data-kit-popup data-open>
        <button>choice</button>
      </div>
      <button>elsewhere</button>
    </>,
  );
  fireEvent.pointerDown(screen.getByText('panel'));
  // The popup is no child of the panel in the document, so by position alone this press would
  // count as outside.
  fireEvent.pointerDown(screen.getByText('choice'));
  fireEvent.keyDown(screen.getByText('choice'), { key: 'Escape' });
  expect(dismiss).not.toHaveBeenCalled();
  // The popup is still open here. What counts for a press is where it lands, not whether a popup
  // exists.
  fireEvent.pointerDown(screen.getByText('elsewhere'));
  expect(dismiss).toHaveBeenCalledOnce();
});

test('a dialog holds the focus, and gives it back to what opened it', () => {
  const canClose = vi.fn(() => false);
  render(<HandDrawnDialog canClose={canClose} />);
  const opener = screen.getByText('open');
  // `fireEvent.click` moves no focus as a real click may, so the opener is focused by hand;
  // otherwise there would be nothing to give the focus back to.
  opener.focus();
  fireEvent.click(opener);
  const [first, last] = [screen.getByText('first'), screen.getByText('last')];
  expect(document.activeElement).toBe(first);
  // A synthetic Tab does not move the focus by itself, so both wraps, backwards from the first and
  // forwards from the last, are the work of the hook.
  fireEvent.keyDown(first, { key: 'Tab', shiftKey: true });
  expect(document.activeElement).toBe(last);
  fireEvent.keyDown(last, { key: 'Tab' });
  expect(document.activeElement).toBe(first);

  // While `canClose` answers false, Escape leaves the dialog standing; the same key closes it once
  // the answer has changed.
  fireEvent.keyDown(first, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).not.toBeNull();
  canClose.mockReturnValue(true);
  fireEvent.keyDown(first, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(document.activeElement).toBe(opener);
});

function Films({ names }: { names: string[] }) {
  const roving = useRoving<HTMLUListElement>();
  return (
    <ul {...roving}>
      {names.map((name) => (
        <li key={name}>
          <button data-rove>{name}</button>
        </li>
      ))}
    </ul>
  );
}

test('a list is one stop of the Tab key, also when the row that was it has gone', () => {
  const { rerender } = render(<Films names={['Dawn', 'Tides', 'Kiln']} />);
  // A button has `tabIndex` 0 by default, so a list without roving would give all three names
  // here.
  const stops = () =>
    screen
      .getAllByRole('button')
      .filter((row) => row.tabIndex === 0)
      .map((row) => row.textContent);
  expect(stops()).toEqual(['Dawn']);
  screen.getByText('Dawn').focus();
  fireEvent.keyDown(screen.getByText('Dawn'), { key: 'ArrowDown' });
  expect(document.activeElement?.textContent).toBe('Tides');
  expect(stops()).toEqual(['Tides']);
  // The removed row was the only stop. Without a new one, Tab could no longer enter the list, so
  // the first row takes over.
  rerender(<Films names={['Dawn', 'Kiln']} />);
  expect(stops()).toEqual(['Dawn']);
});

test('one floating surface at a time, and never over words that are not sent', () => {
  const surfaces = createSurfaceRegistry();
  const closed: string[] = [];
  // No element in this test matches `.own`, so a press on the body counts as outside.
  const open = (name: string) => surfaces.open({ name, areas: '.own', onClose: () => closed.push(name) });
  expect(open('comment')).toBe(true);
  expect(open('slot')).toBe(true);
  expect(closed).toEqual(['comment']);
  // A held surface can neither be replaced by another nor closed by a press outside; `closed`
  // gains `slot` only after the hold is released.
  surfaces.hold('slot', true);
  expect(open('comment')).toBe(false);
  fireEvent.pointerDown(document.body);
  expect(surfaces.isOpen('slot')).toBe(true);
  surfaces.hold('slot', false);
  fireEvent.pointerDown(document.body);
  expect(closed).toEqual(['comment', 'slot']);
});
