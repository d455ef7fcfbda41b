/*
 * Renders a line for a video whose row carries no duration, then plays the part of the browser
 * that has read the file's metadata, and expects the length to appear.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { ChatPlaceContext } from '../prompt/ReplyContext.ts';
import { rowOfFile } from './stagedEditRow.ts';
import { StagedLine } from './StagedLine.tsx';

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

test('a line about a video says how long that is, though nobody has told', async () => {
  // Must be in place before rendering, for the video element is found among the results of this
  // spy.
  const create = vi.spyOn(document, 'createElement');
  const place = {
    project: { id: 'film', path: '/film' } as RecentProject,
    fileAddress: (path: string) => `http://localhost/${path}`,
    onSeek() {},
  };
  render(
    <ChatPlaceContext value={place}>
      <StagedLine row={rowOfFile('assets/talk.mp4')} />
    </ChatPlaceContext>,
  );
  const head = create.mock.results
    .map(({ value }) => value as HTMLElement)
    .find((one) => one instanceof HTMLVideoElement && one.src === 'http://localhost/assets/talk.mp4')!;
  // `duration` is read-only on media elements, so it is defined on this one. 75 seconds read as
  // 1:15.
  Object.defineProperty(head, 'duration', { value: 75 });
  act(() => void head.dispatchEvent(new Event('loadedmetadata')));
  expect(await screen.findByText('1:15')).toBeTruthy();
});
