import type { DomEditSelection, DragVerdict, EditCapabilities } from '@vantora/studio-contracts/edits/selection.ts';

export interface DragFacts {
  label: string;
  existsInSource: boolean;
  isCompositionRoot: boolean;
  isInsideLockedComposition: boolean;
  /** The file that it belongs to. */
  path: string;
}

/**
 * Whether a hand's work on an element can be written down. What an animation has to say to it is asked when the hand takes
 * hold (`animation/planHandEdit.ts`).
 */
export function dragVerdictOf({
  label,
  existsInSource,
  isCompositionRoot,
  isInsideLockedComposition,
  path,
}: DragFacts): DragVerdict {
  const locked = (reason: string) => ({ movable: false as const, reason });
  if (!existsInSource && /caption/i.test(path))
    return locked('These captions are made by a script, so the agent moves them.');
  if (!existsInSource) return locked(`${label} is made by a script, so its place and style live in that script.`);
  if (isCompositionRoot) return locked(`${label} is the video's own frame, so it has nowhere to move.`);
  if (isInsideLockedComposition) return locked(`${label} sits in a locked composition, so a hand drag would fight it.`);
  return { movable: true };
}

export function capabilitiesOf(facts: DragFacts): EditCapabilities {
  const verdict = dragVerdictOf(facts);
  const moves = verdict.movable !== false;
  return {
    canEditStyles: facts.existsInSource && !facts.isInsideLockedComposition,
    canMove: moves,
    canApplyManualOffset: moves,
    canResize: moves,
    canApplyManualSize: moves,
    canApplyManualRotation: moves,
    canCrop: moves,
    ...(verdict.movable === false && { reasonIfDisabled: verdict.reason }),
  };
}

/** Why one of them cannot be taken in hand; null where all can. */
export function whyImmovable(layers: readonly DomEditSelection[]): string | null {
  const fixed = layers.find(({ capabilities }) => !capabilities.canApplyManualOffset);
  return fixed ? (fixed.capabilities.reasonIfDisabled ?? `${fixed.label} can't be moved.`) : null;
}
