import { findBrowser, type FoundBrowser } from '@vantora/browser/findBrowser.ts';

/** The app's own copy where it has one, else the computer's. */
export async function findRecordingBrowser(): Promise<FoundBrowser> {
  const program = process.env.VANTORA_RECORDING_BROWSER;
  return program ? { program, windowless: true } : findBrowser({ hidden: true });
}
