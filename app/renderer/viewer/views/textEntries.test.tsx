/*
 * Checks that a text view offers its entries to a menu outside itself. The view hands them up
 * through a callback, a small host keeps them in state and draws them in a dropdown, and the test
 * presses them there. Fetch and the desktop's clipboard are replaced beforehand.
 */
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState, type ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { TextView } from './TextView.tsx';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

function Viewer() {
  const [entries, setEntries] = useState<ReactNode>(null);
  const file = { sizeBytes: 9 } as ListedMedia;
  return (
    <>
      <TextView
        {...{ path: 'a.json', name: 'a.json', address: '/a.json', kind: 'json', file, instead: null }}
        onClose={() => {}}
        onEntries={setEntries}
      />
      <DropdownMenu trigger={<button type="button">More</button>}>{entries}</DropdownMenu>
    </>
  );
}

test('the file’s menu copies a text and shows it as it is written', async () => {
  vi.stubGlobal('fetch', async () => new Response('{"a":1}'));
  const write = vi.fn(async () => {});
  fakeDesktop({ clipboard: { write } });
  render(<Viewer />);
  await screen.findByRole('toolbar', { name: 'Text' });
  // Waiting for the entry by role and name makes a missing one fail the test here.
  const choose = async (name: string) => {
    fireEvent.click(screen.getByText('More'));
    fireEvent.click(await screen.findByRole('menuitem', { name }));
  };
  await choose('Copy text');
  expect(write).toHaveBeenCalledWith('{"a":1}');
  // No expectation follows: the second lookup succeeds only if the way back is offered.
  await choose('Show as code');
  await choose('Show as document');
});
