/** Elements that come and go with a spoken word. Seconds of the film. */
export interface AnchoredElement {
  vnaId: string;
  start: number;
  duration: number;
}

export interface WordAnchor {
  vnaId: string;
  wordIndex: number;
  enterOffset?: number;
  enterDuration: number;
  exitDuration: number;
  slotEnd: number;
}

export interface AnchoredTiming {
  enterAt: number;
  exitAt: number;
  holdDuration: number;
}

export function resolveTimings({
  elements,
  wordTimings,
  anchors,
}: {
  elements: readonly AnchoredElement[];
  wordTimings: readonly { index: number; start: number }[];
  anchors: readonly WordAnchor[];
}): Map<string, AnchoredTiming> {
  const starts = new Map(wordTimings.map(({ index, start }) => [index, start]));
  // Of two anchors for the same element, the later one counts.
  const byElement = new Map(anchors.map((anchor) => [anchor.vnaId, anchor]));
  return new Map(
    elements.map(({ vnaId, start, duration }) => {
      const anchor = byElement.get(vnaId);
      if (!anchor) return [vnaId, { enterAt: start, exitAt: start + duration, holdDuration: 0 }];
      const { wordIndex, enterOffset = 0, enterDuration, exitDuration, slotEnd } = anchor;
      // A word without a timing counts as second 0, so the element then enters at its offset
      // alone.
      const enterAt = (starts.get(wordIndex) ?? 0) + enterOffset;
      // Entering at 4 with 1 second each to enter and exit, a slot that ends at 10 leaves a hold
      // of 4. A slot too short gives 0, and `exitAt` then lies past `slotEnd`.
      const holdDuration = Math.max(0, slotEnd - enterAt - enterDuration - exitDuration);
      return [vnaId, { enterAt, exitAt: enterAt + enterDuration + holdDuration + exitDuration, holdDuration }];
    }),
  );
}
