import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

type Studio = ReturnType<typeof useStudio.getState>;

type ChosenThing = {
  /** Changes with the choice: a person who has sent it away sees the next one. */
  key: string;
  label: string;
  /** Of several things: their selectors and names as JSON, so that the same choice is the same value. */
} & ({ selector: string; start?: Seconds } | Span | { several: string });

/** What is chosen on the picture or the timeline: "make it bigger" is about that. */
export function chosenThing(studio: Studio): ChosenThing | undefined {
  const { elements, selectedElementId, stageSelection, rangeSelection } = studio;
  if (rangeSelection) {
    const label = `${filmTime(rangeSelection.start)} to ${filmTime(rangeSelection.end)}`;
    return { key: label, label, ...rangeSelection };
  }
  const items = elements
    .filter((element) => studio.selectedElementIds.has(keyOf(element)))
    .map((element) => ({ selector: selectorOf({ ...element, id: element.domId }), label: element.label }))
    .filter(({ label, selector }) => label && selector);
  if (items.length > 1) {
    const several = JSON.stringify(items);
    return { key: several, label: items.map(({ label }) => label).join(', '), several };
  }
  const clip = elements.find((element) => keyOf(element) === selectedElementId);
  const label = stageSelection?.label ?? clip?.label;
  const selector = selectorOf(stageSelection ?? { ...clip, id: clip?.domId });
  if (!label || !selector) return undefined;
  return { key: selector, label, selector, ...(clip && { start: clip.start }) };
}

function selectorOf({ id, selector, vnaId }: { [Name in keyof PatchTarget]?: PatchTarget[Name] | undefined }) {
  if (id) return `#${CSS.escape(id)}`;
  return vnaId ? `[data-vna-id="${CSS.escape(vnaId)}"]` : selector;
}

/** The choice as a row of the next request. It says nothing by itself. */
export function chosenRow({ key: _key, label, ...thing }: ChosenThing): EditRow {
  const target: RequestTarget =
    'several' in thing
      ? { kind: 'elements', items: JSON.parse(thing.several) as { selector: string; label: string }[] }
      : 'selector' in thing
        ? { kind: 'element', label, ...thing }
        : { kind: 'range', ...thing };
  return { id: crypto.randomUUID(), label, instruction: '', target, wordless: true };
}
