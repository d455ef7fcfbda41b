/*
 * Checks that unmounting the card calls onLeft only after a click on Resolve has brought up Undo.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { ResolveFuse } from './ResolveFuse.tsx';

afterEach(cleanup);

test('a card that closes while its comment can still be taken back says so, any other does not', async () => {
  const onLeft = vi.fn();
  const works = async () => true;
  const fuse = <ResolveFuse isResolved={false} onResolve={works} onUndo={works} onLeft={onLeft} onReopen={undefined} />;
  render(fuse).unmount();
  expect(onLeft).not.toHaveBeenCalled();

  const card = render(fuse);
  fireEvent.click(screen.getByText('Resolve'));
  // Resolving is asynchronous, so the card must not be unmounted before Undo is on the page.
  await screen.findByText('Undo');
  card.unmount();
  expect(onLeft).toHaveBeenCalledOnce();
});
