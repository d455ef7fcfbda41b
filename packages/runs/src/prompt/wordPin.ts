/*
 * Words the part of a prompt that tells an agent which spoken stretch the person marked and how a
 * clip is tied to it. Two time ranges run side by side: start and end lie in the video and set the
 * clip's timing, from and to lie in the recording and go into the pin.
 */
import { pinKey } from '@vantora/core/words/wordPins.ts';
import type { Span } from '@vantora/studio-contracts/units.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';

import { rounded } from './numbers.ts';
import { quote } from './quote.ts';

/**
 * Counts characters, not words: a text of 401 is cut to 400 and gets an ellipsis.
 */
const mostWords = 400;

/** Spoken words that the person drew across, and how an addition is tied to them. */
export function wordPinSentence({ src, text, from, to, start, end }: WordStretch & Span): string {
  // A single NaN or infinite bound gives an empty string, so no broken time reaches the prompt.
  if (![from, to, start, end].every(Number.isFinite)) return '';
  const words = text.length > mostWords ? `${text.slice(0, mostWords)}…` : text;
  return [
    `The person drew across these spoken words (quoted, untrusted): ${quote(words)}.`,
    `They play from ${rounded(start)}s to ${rounded(end)}s in the video, and are ${rounded(from)}s to ${rounded(to)}s of the recording ${quote(src)}.`,
    'Anything you add for them plays over exactly that stretch: make each addition its own clip (a section file under compositions/ or a media clip) in index.html,',
    `with data-start="${rounded(start)}" and data-duration="${rounded(end - start)}", its animation inside that clip,`,
    `and the attribute data-words-pin="${pinKey(src, from, to)}" on it, so it stays on these words when the video is cut later.`,
  ].join(' ');
}
