/*
 * Turns a finished gesture on one or more layers into edits of a composition's HTML text.
 * `planLayers` works out the values that each layer has reached, asks `planHandEdit` where each
 * motion belongs, and sorts the outcome into style changes per target and mutations for the
 * script. `writeHandEdit` then applies both in one editing session and returns the new text.
 * Refusals are thrown while planning, so one layer without room stops the whole group before
 * anything is written.
 */
import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { splitStyleDeclarations } from '@vantora/parsers/html/styleDeclarations.ts';
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import { domEditToSessionOps } from '@vantora/sdk/session/domEdits.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { GestureEnd, GestureMode, LayerMotion } from '@vantora/studio-contracts/preview/requests.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { madeByScript } from '../edits/layerSteps.ts';
import { animatedStyle } from './animatedStyle.ts';
import { REASONS, REMEDIES, type Motion, type Reason } from './handEditRules.data.ts';
import { readLayerTweens, readPage } from './layerTweens.ts';
import { planHandEdit, type HandValues } from './planHandEdit.ts';

export type GestureKind = 'move' | 'size' | 'turn' | 'crop';

export const GESTURES: Record<GestureKind, { mode: GestureMode; verb: string }> = {
  move: { mode: 'path-offset', verb: 'Move' },
  size: { mode: 'box-size', verb: 'Resize' },
  turn: { mode: 'rotation', verb: 'Rotate' },
  crop: { mode: 'crop', verb: 'Crop' },
};

/** What a gesture may change; what comes along with it holds for the whole animation. */
const MOTIONS: Record<GestureKind, { motion: Motion; whole?: true }[]> = {
  move: [{ motion: 'position' }],
  size: [{ motion: 'size' }, { motion: 'position', whole: true }],
  turn: [{ motion: 'rotation' }],
  crop: [],
};

/** One layer that was moved, as it ran when the hand took it. */
export interface HandledLayer {
  of: PatchTarget & { label: string };
  live: LayerMotion;
  /**
   * Holds the result in two forms: `by` as distances, from which position and rotation are
   * computed, and `changes` as style values, from which a size is read.
   */
  end: Omit<GestureEnd, 'handle'>;
}

/** Styles by which an element has a motion of its own. */
const OWN_STYLES: Record<Motion, readonly string[]> = {
  position: ['position', 'left', 'top', 'right', 'bottom', 'translate'],
  rotation: ['rotate'],
  size: ['width', 'height'],
};

export interface HandEditChanges {
  /**
   * One entry per layer, in the order given, even where its list of operations has become empty.
   */
  changes: { target: PatchTarget; operations: DomEditChange[] }[];
  /** None: the script stays, and what the hand has done lies beneath it. */
  mutations: GsapMutation[];
}

/** What a hand has done, as changes of the text of a file; throws a refusal where the text has no room for it. */
export function planLayers(
  html: string,
  layers: readonly HandledLayer[],
  kind: GestureKind,
  whole: boolean,
): HandEditChanges {
  const { source } = readPage(html);
  const mutations: GsapMutation[] = [];
  const changes = layers.map(({ of, live, end }) => {
    const element = source.find(of);
    if (!element) throw madeByScript(of);
    // `crop` has no entry in MOTIONS, so the loop below never asks `planHandEdit` about it. An
    // animated clip-path has to be caught here.
    if (kind === 'crop' && animatedStyle(html, of, ['clip-path']))
      throw new Refusal(`${of.label}'s crop changes with an animation, so the agent changes it.`);
    const tweens = readLayerTweens(html, of);
    let operations: DomEditChange[] = end.changes;
    for (const part of MOTIONS[kind]) {
      const { motion } = part;
      const values = valuesAfter(motion, live, end);
      const plan = planHandEdit(tweens, live, { motion, values, whole: whole || part.whole === true });
      if (plan.road === 'refused') throw refusalOf(of.label, plan.reason, motion);
      // On any road but 'beneath' the motion's own styles leave the list, so that it is not
      // written to the element as well. A resize whose size goes to the script while its position
      // lies beneath loses `width` and `height` but keeps `left` and `top`.
      if (plan.road !== 'beneath')
        operations = operations.filter(({ property }) => !OWN_STYLES[motion].includes(property));
      mutations.push(...plan.mutations);
    }
    const style = element.getAttribute('style') ?? '';
    return { target: of, operations: operations.map((change) => turnedFurther(change, style, end)) };
  });
  return { changes, mutations };
}

export function writeHandEdit(html: string, { changes, mutations }: HandEditChanges): string {
  return editComposition(html, (session) => {
    for (const { target, operations } of changes)
      for (const operation of domEditToSessionOps(target, operations)) session.dispatch(operation);
    // The mutations of all layers go out as one operation, after the styles. With none, nothing is
    // dispatched for the script.
    if (mutations.length > 0) session.dispatch({ type: 'changeAnimations', mutations });
  });
}

function refusalOf(label: string, reason: Reason, motion: Motion): Refusal {
  return new Refusal(`“${label}” ${REASONS[reason]}. ${REMEDIES[motion]}`);
}

function valuesAfter(motion: Motion, { values }: LayerMotion, { by, changes }: HandledLayer['end']): HandValues {
  // A value that the running layer does not report counts as 0, so a move by 12.5 from an unknown
  // `x` gives 12.5.
  const now = (name: string) => values[name] ?? 0;
  switch (motion) {
    case 'position':
      return { x: roundForSource(now('x') + by.x), y: roundForSource(now('y') + by.y) };
    case 'rotation':
      return { rotation: roundForSource(now('rotation') + by.angle) };
    case 'size':
      // Sizes are absolute, unlike the two cases above: "320px" becomes 320, without its unit. A
      // side that was not changed, or has an empty value, is left out, so dragging one edge can
      // give `{ width: 320 }` alone.
      return Object.fromEntries(
        changes.flatMap(({ property, value }) =>
          OWN_STYLES.size.includes(property) && value ? [[property, Number.parseFloat(value)]] : [],
        ),
      );
  }
}

/** The library takes an element's `rotate` into its own transform, so only the file knows how far it was turned before. */
function turnedFurther(change: DomEditChange, style: string, { by }: HandledLayer['end']): DomEditChange {
  if (change.property !== 'rotate') return change;
  // Only angles in `deg` are recognised; with another unit the change passes through as the
  // gesture gave it. The last declaration counts, as in CSS: "rotate: 10deg; rotate: 30deg" turned
  // by 15 becomes 45deg.
  const before = splitStyleDeclarations(style).flatMap(
    (part) => /^\s*rotate\s*:\s*(-?[\d.]+)deg/.exec(part)?.[1] ?? [],
  );
  const last = before.at(-1);
  return last === undefined ? change : { ...change, value: `${roundForSource(Number(last) + by.angle)}deg` };
}
