import { hasBridge } from './bridge/desktop.ts';

/** A usage record: the event's short name and its values, joined by colons. The main process decides what becomes of it. */
export function track(record: string): void {
  try {
    if (hasBridge()) desktop.usage.reportUsageLine(record as 'name:value:…');
  } catch (failure) {
    console.warn('[usage]', failure);
  }
}

/** A fault of the program, not a `Refusal`. `place` names the part of the page where it happened. */
export function noteError(failure: unknown, place: string): void {
  console.error(`[${place}]`, failure);
}

/** What a person is told when something failed. */
export function failureSentence(failure: unknown, otherwise = 'Something went wrong.'): string {
  const words = failure instanceof Error ? failure.message : String(failure ?? '');
  return words || otherwise;
}
