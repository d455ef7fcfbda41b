/*
 * Puts asks to `answerPresenceAsk` with a fake desktop behind it, and checks the answers for
 * picked files, a new video, a failed send, a failed project and a stop.
 */
import { expect, test, vi } from 'vitest';
import { fakeDesktop } from '../desktop.testkit.ts';
import { answerPresenceAsk } from './followPresence.ts';

const made = async () => ({ id: 'new', path: '/boats' });
const { signal } = new AbortController();
const newVideo = { kind: 'new-video', id: '2', words: 'boats', files: ['/disk/harbour.mp4'] } as const;
/**
 * `as const` makes the list of files readonly; the copy gives the ask one that can be changed.
 */
const ask = { ...newVideo, files: [...newVideo.files] };

test('what Zibbo is asked on the desktop becomes a film of the picked files, with its request', async () => {
  // More than the 32 files that an answer may hold, so that the cut shows.
  const picked = Array.from({ length: 40 }, (_, index) => `/disk/${index}.mp4`);
  const run = vi.fn(async (..._asked: unknown[]) => 'job');
  const beginFilm = vi.fn(async () => undefined);
  fakeDesktop({
    projects: { chooseFiles: async () => picked, create: made, open: made, list: async () => [], beginFilm },
    assets: { import: async () => ({ files: [{ relPath: 'assets/harbour.mp4' }], notes: [] }) },
    agent: { run },
  });
  expect(await answerPresenceAsk({ kind: 'pick-files', id: '1' }, signal)).toMatchObject({
    files: picked.slice(0, 32),
  });
  expect(await answerPresenceAsk(ask, signal)).toEqual({ kind: 'sent', id: '2' });
  // The film begins with the path that the import answered, not with the one on disk.
  expect(beginFilm).toHaveBeenCalledWith('/boats', ['assets/harbour.mp4']);
  expect(JSON.stringify(run.mock.calls[0])).toContain('boats');
  // Rejects a single call. The answer carries a message of its own in place of this error's text.
  run.mockRejectedValueOnce(new Error('Nobody answers.'));
  expect(await answerPresenceAsk(ask, signal)).toMatchObject({
    message: 'The request was not sent. Open Vantora to try again.',
  });
});

// Creating the project fails alike in both cases. Only the signal differs, and a stop outweighs
// the message of the failure.
test.each([
  { why: 'there is no room', stop: signal, message: 'No room.' },
  { why: 'it was stopped', stop: AbortSignal.abort(), message: 'Stopped.' },
])('where $why, he says so', async ({ message, stop }) => {
  const create = async () => Promise.reject(new Error('No room.'));
  fakeDesktop({ projects: { create, list: async () => [] } });
  expect(await answerPresenceAsk(ask, stop)).toEqual({ kind: 'error', id: '2', message });
});
