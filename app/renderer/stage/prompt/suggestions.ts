/*
 * Picks ready-made requests to the agent by a thing's tag and by whether it has sound, and puts
 * its label into the sentences.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';

export interface Suggestion {
  label: string;
  /** What the agent is asked. */
  sentence: string;
}

/** What people often want of such a thing. */
export function suggestionsFor({
  hasAudio = false,
  label: name,
  tagName,
}: Pick<DomEditSelection, 'hasAudio' | 'label' | 'tagName'>): Suggestion[] {
  const title = { label: 'A title over it', sentence: `Add a title over ${name} for this stretch` };
  const captions = { label: 'Captions for it', sentence: `Add captions for what is said in ${name} here` };
  // Settled before the sound check below, which would offer audio a title too.
  if (tagName === 'audio') return hasAudio ? [captions] : [];
  if (hasAudio) return [captions, title];
  // Only things without sound get this far, so a silent video is offered the same as an image.
  if (tagName === 'img' || tagName === 'video')
    return [title, { label: 'A caption under it', sentence: `Add a caption under ${name} here` }];
  return [{ label: 'A visual behind it', sentence: `Add a visual behind ${name} for this stretch` }];
}
