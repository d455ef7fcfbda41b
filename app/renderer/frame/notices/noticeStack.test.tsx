import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { NoticeStack } from './NoticeStack.tsx';
import { noticeChannel } from './noticeStore.ts';

afterEach(cleanup);
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
);

test('of five notices three are in view, and the focus goes back to the field', () => {
  render(
    <>
      <input />
      <NoticeStack />
    </>,
  );
  const field = screen.getByRole('textbox');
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
  act(() => undo.focus());
  fireEvent.click(undo);
  expect(document.activeElement).toBe(field);
  expect(numbers()).toBe('432');
});
