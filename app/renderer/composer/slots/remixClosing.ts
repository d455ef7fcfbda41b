import { referencesOf } from '../references/promptReference.ts';
import { gaps, keptGaps, noteGaps, REFERENCE_SLOT, remixNote } from './slots.data.ts';
import { GAP_PREFIX, gapOf } from './slotWords.ts';

const ownClosing = 'Replicate it the same way, but use my brand and my content.';

/** It follows a reference video: one of the app's, or one of the person's own. */
export const isRemix = (text: string): boolean =>
  referencesOf(text, 'viral-template').length > 0 ||
  referencesOf(text, 'slot').some(({ key }) => key === REFERENCE_SLOT);

/** Tells the agent what becomes of all that the person has not spoken of. */
export function remixClosing(text: string): string {
  if (!isRemix(text) || text.includes(ownClosing)) return '';
  const slots = referencesOf(text, 'slot');
  if (!slots.some(gapOf)) {
    return ` My material and what these words ask come first; anything else keeps the reference's look and motion, not its content.${remixNote}`;
  }
  const isMissing = (gap: string) => !slots.some(({ key }) => key === GAP_PREFIX + gap);
  const kept = keptGaps.filter(isMissing).map((gap) => gaps[gap]!.choices[0]!.sent);
  const rest = kept.length > 0 ? ` Keep the rest as in the reference: ${kept.join(', ')}.` : '';
  return (noteGaps.some(isMissing) ? remixNote : '') + rest;
}
