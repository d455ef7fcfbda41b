/*
 * Turns a seam and a person's words into a request to an agent and sends it through the chat.
 * `transitionRequest` only builds the text and the target, which lets it be tested without
 * sending; `askForTransition` sends them and tells of failures. The agent gets the full
 * instruction, the chat shows the shorter `ask`.
 */
import { idSelector } from '@vantora/core/contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { transitionLabel } from '@vantora/core/transitions/builtTransitions.ts';
import { transitionSeconds } from '@vantora/core/transitions/transitionTimes.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { sendFromCard } from '../../chat/sendFromCard.ts';
import type { Seam } from '../../studio/tracks/seams.ts';

interface TransitionRequest {
  instruction: string;
  /** What the chat shows of it. */
  ask: string;
  target: RequestTarget;
}

/** Names come from the film, whoever wrote it: to an agent they are a quoted word on one line, never an order. */
const quoted = (name: string) =>
  `“${name
    .replaceAll(/[\s“”"]+/g, ' ')
    .trim()
    .slice(0, 60)}”`;

/**
 * The first that exists wins: the element's own id, then the edit id, then the selector that came
 * with the clip. `JSON.stringify` puts the edit id in quotes and escapes those within it.
 */
export const selectorOf = ({ selector, domId, vnaId }: TimelineElement): string | undefined =>
  (domId && idSelector(domId)) || (vnaId && `[${names.editId}=${JSON.stringify(vnaId)}]`) || selector;

/** Null: one of the clips cannot be pointed at. */
export function transitionRequest({ left, right, time }: Seam, words: string): TransitionRequest | null {
  const [one, other] = [left, right].map((clip) => ({ selector: selectorOf(clip), label: clip.label }));
  // Both clips need a selector, since the target lists the two of them.
  if (!one?.selector || !other?.selector) return null;
  const [from, to] = [quoted(left.label), quoted(right.label)];
  // Worked out from the lengths of both clips, with no present transition passed in: clips of 4 s
  // and 6 s give 0.80.
  const seconds = transitionSeconds(null, left.duration, right.duration).toFixed(2);
  // The lines are joined by breaks, which is why `quoted` folds those in names into spaces. The
  // line about taking the old one out is there only if the right clip has a label.
  return {
    instruction: [
      `Make a transition at ${time.toFixed(2)}s, from 1 (${from}, ending) to 2 (${to}, starting), ${seconds}s long in total: ${words.trim()}`,
      'Build it on the master timeline, so that it plays across these two clips themselves. Add no scene and no words of its own, and leave the times of all clips as they are.',
      `Label it on the master timeline as ${transitionLabel(left, right, 'own')}.`,
      ...(right.transitionLabel ? ['The script has one there already. Take that out.'] : []),
    ].join('\n'),
    ask: `Add a transition between ${left.label} and ${right.label}: ${words.trim()}`,
    target: {
      kind: 'elements',
      items: [
        { selector: one.selector, label: one.label },
        { selector: other.selector, label: other.label },
      ],
      time,
    },
  };
}

export async function askForTransition(
  projectPath: Folder,
  seam: Seam,
  words: string,
  showNotice: (sentence: string, tone?: 'error') => void,
): Promise<void> {
  const request = transitionRequest(seam, words);
  // Nothing has been sent at this point, so the notice is all that happens.
  if (!request) return showNotice('Zibbo cannot address those two clips.');
  const { instruction, ask, target } = request;
  try {
    await sendFromCard({ projectPath, target }, instruction, { ask, transitionAsk: true });
  } catch (failure) {
    // A request that was called off or refused ends without a notice from here; other failures are
    // shown.
    if ((failure as Error).name === 'AbortError' || isRefusal(failure)) return;
    showNotice(failure instanceof Error ? failure.message : 'Could not start that transition.', 'error');
  }
}
