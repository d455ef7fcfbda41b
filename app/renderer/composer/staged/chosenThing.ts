import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { ClipInRange, RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

type Studio = ReturnType<typeof useStudio.getState>;

export type ChosenThing = {
  label: string;
  /** `several`: the selectors and names of several things as JSON, so that the same choice is the same value. */
} & ({ selector: string; start?: Seconds } | Span | { several: string });

/** What is chosen on the picture or the timeline: "make it bigger" is about that. */
export function chosenThing(studio: Studio): ChosenThing | undefined {
  const { elements, selectedElementId, stageSelection, rangeSelection } = studio;
  // While the comment tool is in hand, a range is a comment that is still being drawn, and not chosen.
  if (rangeSelection && studio.previewTool !== 'comment') {
    const label = `${filmTime(rangeSelection.start)} to ${filmTime(rangeSelection.end)}`;
    return { label, ...rangeSelection };
  }
  const together =
    studio.stageOthers.length > 0 && stageSelection ? [stageSelection, ...studio.stageOthers] : undefined;
  const clips = elements.filter((element) => studio.selectedElementIds.has(keyOf(element)));
  // Things of the picture need not be clips of the timeline.
  const items = (together ?? clips.map((clip) => ({ ...clip, id: clip.domId })))
    .map((one) => ({ selector: selectorOf(one), label: one.label }))
    .filter(({ label, selector }) => label && selector);
  if (items.length > 1) {
    return { label: items.map(({ label }) => label).join(', '), several: JSON.stringify(items) };
  }
  const clip = elements.find((element) => keyOf(element) === selectedElementId);
  const label = stageSelection?.label ?? clip?.label;
  const selector = selectorOf(stageSelection ?? { ...clip, id: clip?.domId });
  if (!label || !selector) return undefined;
  return { label, selector, ...(clip && { start: clip.start }) };
}

export function selectorOf({ id, selector, vnaId }: { [Name in keyof PatchTarget]?: PatchTarget[Name] | undefined }) {
  if (id) return `#${CSS.escape(id)}`;
  return vnaId ? `[data-vna-id="${CSS.escape(vnaId)}"]` : selector;
}

/** What is chosen, thing by thing; none for a stretch of the film. */
export function thingsOf(thing: ChosenThing): { selector: string; label: string }[] {
  if ('several' in thing) return JSON.parse(thing.several) as { selector: string; label: string }[];
  return 'selector' in thing ? [{ selector: thing.selector, label: thing.label }] : [];
}

/** Takes one thing out of the choice; the others stay chosen. */
export function letGoOf(selector: string): void {
  const { elements, selectedElementIds, stageClip, stageOthers, stageSelection, ...studio } = useStudio.getState();
  if (!stageSelection || stageOthers.length === 0) {
    const isIt = (clip: TimelineElement) => selectorOf({ ...clip, id: clip.domId }) === selector;
    return studio.select(
      [...selectedElementIds].filter((key) => !elements.some((clip) => keyOf(clip) === key && isIt(clip))),
    );
  }
  const [first = null, ...others] = [stageSelection, ...stageOthers].filter((one) => selectorOf(one) !== selector);
  const clipsOf = (things: readonly DomEditSelection[]) =>
    elements.filter(({ vnaId }) => vnaId !== undefined && things.some((one) => one.vnaId === vnaId)).map(keyOf);
  const [clip = null] = first === stageSelection ? [stageClip] : first ? clipsOf([first]) : [];
  studio.selectOnStage(first, clip, others, clipsOf(others));
}

/** The choice as a row of the next request. It says nothing by itself. */
export function chosenRow({ label, ...thing }: ChosenThing): EditRow {
  const target: RequestTarget =
    'several' in thing
      ? { kind: 'elements', items: thingsOf({ label, ...thing }) }
      : 'selector' in thing
        ? { kind: 'element', label, ...thing }
        : { kind: 'range', ...thing, clips: clipsDuring(thing) };
  return { id: crypto.randomUUID(), label, instruction: '', target, wordless: true };
}

/** What is on then, for an agent that changes nothing else. */
function clipsDuring({ start, end }: Span): ClipInRange[] {
  return useStudio
    .getState()
    .elements.filter((clip) => clip.start < end && clip.start + clip.duration > start)
    .map(({ id, domId = id, tag, authoredTrack, ...clip }) => ({
      id: domId,
      tag,
      start: clip.start,
      end: clip.start + clip.duration,
      track: authoredTrack,
    }));
}

export function selectorsOf(target: RequestTarget | null): string[] {
  if (target?.kind === 'element') return [target.selector];
  return target?.kind === 'elements' ? target.items.map(({ selector }) => selector) : [];
}

/** The rows say already that the request is about it. */
export function isAmong(rows: readonly EditRow[], thing: ChosenThing): boolean {
  const targets = rows.map(({ target }) => target);
  if ('end' in thing)
    return targets.some((one) => one?.kind === 'range' && one.start === thing.start && one.end === thing.end);
  const named = targets.flatMap(selectorsOf);
  return selectorsOf(chosenRow(thing).target).every((selector) => named.includes(selector));
}
