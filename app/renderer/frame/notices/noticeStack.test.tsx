/*
 * Renders the stack over the real store and checks when notices run out, how many are in view and
 * where the focus goes. The store is not emptied between tests, so notices left by one lie behind
 * those of the next.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { NoticeStack } from './NoticeStack.tsx';
import { noticeChannel, progressNotice } from './noticeStore.ts';

afterEach(cleanup);
// Never reports a size; the cards still measure themselves once when they appear.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
);

test('no notice runs out in a window that nobody sees, and long work that has failed is told until it is sent away', () => {
  vi.useFakeTimers();
  const isHidden = vi.spyOn(document, 'hidden', 'get');
  // The getter has to change before the event, because the store reads `document.hidden` when it
  // hears it.
  const turnAway = (hidden: boolean) => {
    isHidden.mockReturnValue(hidden);
    fireEvent(document, new Event('visibilitychange'));
  };
  // A minute is well beyond the 6 and 10 seconds a notice is shown, so whatever may run out has
  // done so.
  const wait = () => act(() => void vi.advanceTimersByTime(60_000));
  render(<NoticeStack />);
  turnAway(true);
  act(() => {
    progressNotice('media', 'Speaking').end({ message: 'Spoken' });
    // The error tone makes the last words stay until dismissed; the plain ones above get the usual
    // 6 seconds.
    progressNotice('media', 'Speaking').end({ message: 'Not spoken', tone: 'error' });
  });
  wait();
  expect(screen.queryByText('Spoken')).not.toBeNull();
  turnAway(false);
  wait();
  expect(screen.queryByText('Spoken')).toBeNull();
  expect(screen.queryByText('Not spoken')).not.toBeNull();
  vi.useRealTimers();
});

test('of five notices three are in view, and the focus goes back to the field', () => {
  render(
    <>
      <input />
      <NoticeStack />
    </>,
  );
  const field = screen.getByRole('textbox');
  // Cards beyond the third are still in the page, hidden by their style. Document order is newest
  // first, hence `543`.
  const inView = () =>
    [...document.querySelectorAll<HTMLElement>('[data-notice]')].filter(({ style }) => style.visibility !== 'hidden');
  const numbers = () =>
    inView()
      .map(({ textContent }) => textContent.charAt(0))
      .join('');
  field.focus();
  act(() => {
    for (const number of '12345')
      noticeChannel('chat').showNotice(number, 'info', { label: 'Undo', run: (dismiss) => dismiss() });
  });
  expect(numbers()).toBe('543');

  const undo = inView()[0]!.querySelector('button')!;
  // A simulated click does not move the focus, so it is put on the button by hand; the card then
  // remembers the field it came from.
  act(() => undo.focus());
  fireEvent.click(undo);
  expect(document.activeElement).toBe(field);
  // With 5 gone, 2 moves up into view.
  expect(numbers()).toBe('432');
});

test('a notice goes into an open dialog and out again; asked to, it takes the focus, but never from a field', async () => {
  const page = (hasDialog: boolean) => (
    <>
      <input />
      <button>Remove</button>
      {hasDialog && <div role="dialog" aria-modal="true" />}
      <NoticeStack />
    </>
  );
  const { rerender } = render(page(false));
  // `leavesFocus: false` asks for the focus although the notice would run out by itself.
  const post = (label: string) =>
    act(() => noticeChannel('home').showNotice(label, 'info', { label, run() {} }, { leavesFocus: false }));
  screen.getByRole('textbox').focus();
  post('While writing');
  expect(document.activeElement!.tagName).toBe('INPUT');
  screen.getByText('Remove').focus();
  post('Put back');
  expect(document.activeElement!.textContent).toBe('Put back');

  // Looked up once and kept: the same element must move into the dialog and survive when the
  // dialog is taken away.
  const stack = document.querySelector('[aria-label=Notices]')!;
  rerender(page(true));
  await expect.poll(() => stack.closest('[role=dialog]')).not.toBeNull();
  rerender(page(false));
  await expect.poll(() => stack.isConnected).toBe(true);
});
