/*
 * Answers requests about sounds: their beat, waveform or peaks.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { keepsBeat } from './keepsBeat.ts';
import { readPeaks, readWaveform } from './soundLevels.ts';
import type { SoundRequest } from './soundThread.ts';

answerRequests<SoundRequest, unknown>((asked, { signal }) => {
  // Goes first because it alone needs the seconds; the kinds left both have a reader below.
  if (asked.kind === 'beat') return keepsBeat(asked.file, asked.seconds, signal);
  return { waveform: readWaveform, peaks: readPeaks }[asked.kind](asked.file, signal);
});
