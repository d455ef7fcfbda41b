/*
 * Answers each request with the reader its kind names, handing on the file and the abort signal.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { readPeaks, readWaveform } from './soundLevels.ts';
import type { LevelRequest } from './soundThread.ts';

const readers = { waveform: readWaveform, peaks: readPeaks };

answerRequests<LevelRequest, object>(({ kind, file }, { signal }) => readers[kind](file, signal));
