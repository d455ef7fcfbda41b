/*
 * Checks that a choice made without a window outlives what the page reports when it opens.
 */
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { expect, test, vi } from 'vitest';
import type { Host } from '../../host.ts';
import { guideOnDesktop } from './guideOnDesktop.ts';

test('who sends him away while the app has no window has done so for good', () => {
  const emit = vi.fn();
  const mainWindow = { current: undefined as object | undefined };
  const guide = guideOnDesktop({ emit, mainWindow, paths: {}, shell: {} } as unknown as Host);
  const pageTells = (on: boolean) => guide.handlers['presence:setEnabled']({} as CallEvent, on);
  pageTells(true);
  guide.set(false);
  mainWindow.current = {};
  // The page still reports its old `true`. The kept `false` wins once and is emitted to the page;
  // after that the page's word counts again.
  pageTells(true);
  expect([guide.enabled, emit.mock.calls]).toEqual([false, [['presence:enabled-changed', false, mainWindow.current]]]);
  pageTells(true);
  expect(guide.enabled).toBe(true);
});
