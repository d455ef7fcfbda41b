/*
 * Drives the slide edits against a page held in memory, with fake timers standing in for pauses in
 * typing. `openSlides` supplies a `read` and an `edit` that share one `html`, so `written` shows
 * what a save has really changed.
 */
import { parseSlideshowManifest, writeSlideshow } from '@vantora/core/slideshow/slideshowManifest.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Edit } from './edit.ts';
import { createSlideEdits } from './slideEdits.ts';

const path = 'index.html';
const place = (at: number, sceneId: string) => ({ path, at, sceneId });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openSlides() {
  let html = writeSlideshow('<body></body>', { slides: [{ sceneId: 'one' }, { sceneId: 'two', notes: 'old' }] });
  const disk = { isFull: false, writes: 0 };
  // A full disk answers before `html` is touched. The queue does nothing here, so notes are saved
  // only by the timer, by `arrange` or by a direct call.
  const slides = createSlideEdits({
    read: async () => html,
    async edit({ files }: Edit) {
      if (disk.isFull) return { status: 'failed', reason: 'The disk is full.' };
      disk.writes += 1;
      html = files.get(path)!(html) as string;
      return { status: 'saved' };
    },
    queue: { beforeSettling: () => () => {} },
  });
  const written = () => parseSlideshowManifest(html)!.slides.map(({ notes, sceneId }) => `${sceneId}: ${notes ?? ''}`);
  return { disk, slides, written };
}

test('what is typed without a pause is written once', async () => {
  const { disk, slides, written } = openSlides();
  // Keys fall at 0, 100 and 200 ms, and each restarts the rest of 500 ms. The write is due at 700,
  // so the check at 300 finds none.
  for (const notes of ['N', 'No', 'Now']) {
    slides.type(place(0, 'one'), notes);
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(disk.writes).toBe(0);
  await vi.advanceTimersByTimeAsync(1000);
  expect([disk.writes, written()]).toEqual([1, ['one: Now', 'two: old']]);
});

test('notes that are still typed go along with their slide, and emptied ones stay empty', async () => {
  const { slides, written } = openSlides();
  slides.type(place(0, 'one'), 'First');
  slides.type(place(1, 'two'), '');
  // Both notes are written before the order is reversed, while their places still fit. The later
  // second of waiting shows that no timer is left to write them again.
  await slides.arrange(path, (all) => all.toReversed());
  expect(written()).toEqual(['two: ', 'one: First']);
  await vi.advanceTimersByTimeAsync(1000);
  expect(written()).toEqual(['two: ', 'one: First']);
});

test('notes that could not be saved are kept until they can', async () => {
  const { disk, slides, written } = openSlides();
  disk.isFull = true;
  slides.type(place(0, 'one'), 'Kept');
  await vi.advanceTimersByTimeAsync(1000);
  // The notes fail first, so the work that would empty the list is not run; both slides are still
  // there at the end.
  expect((await slides.arrange(path, () => [])).status).toBe('failed');
  disk.isFull = false;
  await slides.saveNotes();
  expect([written(), slides.typed.getState()]).toEqual([['one: Kept', 'two: old'], {}]);
});
