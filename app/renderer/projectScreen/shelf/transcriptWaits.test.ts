/*
 * Checks which words a transcript row shows while it waits, and that a finished one shows none.
 */
import { expect, test } from 'vitest';
import { transcriptWait } from './transcriptWaits.ts';

const MB = 1_048_576;
const download = (receivedBytes: number, totalBytes: number | null) => ({
  state: 'queued' as const,
  progress: { phase: 'download' as const, receivedBytes, totalBytes },
});

// 99.9 of 100 MB gives 99%, as shares are rounded down. Without a total there is no share, so the
// row's state decides.
test.each([
  { row: download(50 * MB, 100 * MB), says: 'Preparing transcript · 50%' },
  { row: download(99.9 * MB, 100 * MB), says: 'Preparing transcript · 99%' },
  { row: download(5, null), says: 'Waiting to transcribe' },
  { row: { state: 'running' as const }, says: 'Transcribing' },
  { row: { state: 'ready' as const }, says: undefined },
])('$says', ({ row, says }) => {
  expect(transcriptWait(row)?.words).toBe(says);
});
