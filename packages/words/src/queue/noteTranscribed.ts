/*
 * Turns the end of a transcription into usage figures and error reports. noteTranscribed sends one
 * event per call, with the length and cause reduced to coarse groups; noteFailure reports only
 * causes that are not on the untold list.
 */
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { TranscriptCause, TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { track } from '@vantora/system/reports/track.ts';

const reasons: Partial<Record<TranscriptCause, string>> = {
  invalid_data: 'unreadable',
  bad_audio: 'unreadable',
  encode: 'unreadable',
  length: 'unreadable',
  too_long: 'too_long',
  limit: 'credits',
};

function minutesIn(words: readonly TranscriptWord[]): string {
  // The end of the last word stands for the length, so silence after it does not count. An end of
  // 300 seconds gives 5 and "1-5"; 330 gives 5.5 and "6-20".
  const minutes = (words.at(-1)?.end ?? 0) / 60;
  return minutes < 1 ? 'under_1' : minutes <= 5 ? '1-5' : minutes <= 20 ? '6-20' : '21+';
}

export function noteTranscribed(
  result: { words: readonly TranscriptWord[] } | TranscriptFailure,
  duration_ms: number,
): void {
  const tell = (fields: ReportFields) => track('desktop_script_transcribed', { ...fields, duration_ms });
  if ('words' in result)
    return tell(result.words.length ? { result: 'done', minutes: minutesIn(result.words) } : { result: 'no_speech' });
  const { cause, code, stage } = result;
  // Checked before the cause, so a recording without sound counts like one without words, not as a
  // failure.
  if (code === 'no-sound') return tell({ result: 'no_speech' });
  if (cause === 'offline') return tell({ result: 'offline' });
  // A cause without an entry above, or none at all, counts as "service".
  const reason = (cause && reasons[cause]) ?? 'service';
  tell({ result: 'failed', reason, cause: cause ?? 'other', ...(stage && { stage }) });
}

/** What is no fault of this app, or shows by itself. */
const untold: (TranscriptCause | undefined)[] = ['vendor', 'writing', 'key', 'limit', 'offline'];

/** For the reports: never a name or a word. */
export function noteFailure({ cause }: TranscriptFailure, details: ReportFields = {}): void {
  // A missing cause is not on the list, so it is reported as "other".
  if (untold.includes(cause)) return;
  const reason = cause ?? 'other';
  noteError(new Error(`Desktop transcription failed: ${reason}`), 'transcription', {
    api_code: 'failed',
    reason,
    ...details,
  });
}
