import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from './retryWhileBusy.ts';

const full = 'The disk is full. Free up space, then try again.';

/** What the person can do something about, whatever was being written. The system's own words name paths and calls. */
const sentences: Record<string, string> = {
  ENOSPC: full,
  EDQUOT: full,
  EROFS: 'This disk can only be read. Allow changes to it, then try again.',
  EIO: 'The disk does not answer as it should. Check that it is connected, then try again.',
  EMFILE: 'Too many files are open on this computer. Close some programs, then try again.',
  ENFILE: 'Too many files are open on this computer. Close some programs, then try again.',
};

/** A failure of the disk in a sentence, with its code; any other comes back as it is. */
export function diskRefusal(failure: unknown): unknown {
  const code = codeOf(failure);
  const sentence = failure instanceof Refusal || code === undefined ? undefined : sentences[code];
  return sentence === undefined ? failure : Object.assign(new Refusal(sentence, { cause: failure }), { code });
}
