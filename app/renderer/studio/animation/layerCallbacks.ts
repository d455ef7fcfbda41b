/*
 * Changes layers from typed values and commands along the same route as a drag on the picture.
 * Offsets, sizes, rotations and crops pass through `moveInFrame`, which holds the layers, looks
 * for a refusal, plays a gesture in the preview and commits the ends it reports. Edits of animated
 * values and keyframes go to `animation` instead. While a field changes, its values are laid over
 * the preview; that restyle is the state shared between calls, and it is taken off before values
 * are written.
 */
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { GestureChange, GestureEnd } from '@vantora/studio-contracts/preview/requests.ts';
import type { Player } from '../../player/player.ts';
import { refuse, type EditParts, type ExpectEdit } from '../edits/editParts.ts';
import { chosenLayer } from '../edits/layerSteps.ts';
import { whyImmovable } from '../layers/dragVerdict.ts';
import { restyleLive, type Restyle } from '../preview/restyleLive.ts';
import { styleNameOf } from './animatedStyle.ts';
import type { AnimationEdits } from './animationEdits.ts';
import type { HoldLayers } from './handEdits.ts';
import { newAnimations, type NewAnimation } from './newAnimations.data.ts';
import { GESTURES, type GestureKind } from './planHandEdit.ts';
import type { AnimatedValues } from './planValues.ts';

type LayerCallbacks = Pick<
  EditCallbacks,
  | 'handleDomPathOffsetCommit'
  | 'handleDomGroupPathOffsetCommit'
  | 'handleDomBoxSizeCommit'
  | 'handleDomRotationCommit'
  | 'onCommitAnimatedProperty'
  | 'onCommitAnimatedProperties'
  | 'onAddAnimation'
  | 'onRemoveKeyframe'
  | 'onConvertToKeyframes'
  | 'onLivePreviewProps'
> & {
  /** Pixels of the element's own box. */
  handleDomCropCommit(of: DomEditSelection, insets: NonNullable<GestureChange['insets']>): Saved;
};

interface LayerCallbackParts extends Pick<EditParts, 'blockReason' | 'tell'>, ExpectEdit {
  animation: AnimationEdits;
  hold: HoldLayers;
  player: Pick<Player, 'link'>;
}

/** What fields and keys do to layers: the same as a hand on the picture. */
export function createLayerCallbacks({
  animation,
  hold,
  player,
  blockReason,
  tell,
  expect,
}: LayerCallbackParts): LayerCallbacks {
  const change = (...wish: Parameters<typeof moveInFrame>): Saved => expect(moveInFrame(...wish));

  async function moveInFrame(kind: GestureKind, parts: readonly { of: DomEditSelection; to: GestureChange }[]): Saved {
    const link = player.link();
    if (!link) return refuse(tell, 'The film is still loading. Try again in a moment.');
    const layers = parts.map(({ of }) => of);
    // Holding reads each layer's motion and file text, so it has to come before the gesture moves
    // anything in the preview.
    const held = await hold(link, layers, kind);
    // The first reason found wins. No gesture has begun yet, so a refusal here leaves nothing to
    // end.
    const reason = blockReason() ?? whyImmovable(layers) ?? held.refusal(false);
    if (reason !== null) return refuse(tell, reason);

    // Each layer gets a gesture and a token of its own, because each may have a different change
    // to make.
    const begun = await Promise.all(
      layers.map(({ handle }) => link.request('gesture-begin', [handle], GESTURES[kind].mode)),
    );
    // All of them, or none.
    const failed = begun.find((start) => !start || start.refusal !== undefined);
    // A start that is null comes out of `find` as null, while undefined means that none failed;
    // hence the comparisons with undefined instead of a test for truth. After a failure the
    // gestures that did begin are still ended, but without a move.
    const ends: GestureEnd[] = [];
    for (const [at, start] of begun.entries()) {
      if (!start) continue;
      if (failed === undefined) await link.request('gesture-move', start.token, parts[at]!.to);
      ends.push(...((await link.request('gesture-end', start.token, true)) ?? []));
    }
    if (failed !== undefined) return refuse(tell, failed?.refusal ?? 'That is not in the picture any more.');
    // The key names the moved layers, so quick repeated moves of the same layers join into one
    // step. Other kinds pass no key.
    return held.commit(
      ends,
      false,
      kind === 'move' ? `element-offset:${layers.map(({ vnaId }) => vnaId).join()}` : undefined,
    );
  }

  let preview: Restyle | undefined;
  /** What was shown while a field changed gives way to what is written. */
  function setValues(of: DomEditSelection, values: AnimatedValues) {
    preview?.restore();
    return animation.setValues(of, values);
  }

  return {
    handleDomPathOffsetCommit: (of, offset) => change('move', [{ of, to: offset }]),
    // Layers with a zero offset drop out before anything is held, so they can neither cause a
    // refusal nor count in the label of the step.
    handleDomGroupPathOffsetCommit: (moves) =>
      change(
        'move',
        moves
          .filter(({ offset }) => offset.x !== 0 || offset.y !== 0)
          .map(({ selection, offset }) => ({ of: selection, to: offset })),
      ),
    handleDomBoxSizeCommit: (of, size) => change('size', [{ of, to: size }]),
    handleDomRotationCommit: (of, angle) => change('turn', [{ of, to: { angle } }]),
    handleDomCropCommit: (of, insets) => change('crop', [{ of, to: { insets } }]),
    onLivePreviewProps(values) {
      const [link, { handle }] = [player.link(), chosenLayer()];
      if (!link) return;
      void link.requestNewest('values', 'layer-motion', handle).then((live) => {
        if (!live) return;
        // The new restyle goes on before the older one comes off, so the old values do not show
        // between two changes of a field.
        const older = preview;
        preview = restyleLive(link, handle, { styles: stylesFor(values, live.values) });
        older?.restore();
      });
    },
    onCommitAnimatedProperty: (of, property, value) => setValues(of, { [property]: value }),
    onCommitAnimatedProperties: (of, values) => setValues(of, values),
    // A method that is not a key of `newAnimations` falls back to 'to'. `Object.hasOwn` keeps
    // inherited names such as "toString" from passing as one.
    onAddAnimation: (method) =>
      animation.add(chosenLayer(), Object.hasOwn(newAnimations, method) ? (method as NewAnimation) : 'to'),
    onRemoveKeyframe: (id, percentage) => animation.removeKeyframe(chosenLayer(), id, percentage),
    onConvertToKeyframes: (id) => animation.convert(chosenLayer(), id),
  };
}

const WITHOUT_UNIT = new Set(['opacity', 'scale', 'z-index', 'font-weight', 'line-height']);

/** The script keeps its own transform; these lie on top of it, so they say how far the values are from its own. */
function stylesFor(
  { x, y, rotation, scale, ...rest }: AnimatedValues,
  now: Record<string, number>,
): Record<string, string> {
  // With `x` at 40 in the script and 100 in the field, the style adds 60px. A value that is not
  // given adds 0, so changing `x` alone leaves `y` where the script has it.
  const by = (name: string, value: AnimatedValues[string] | undefined) =>
    value === undefined ? 0 : Number(value) - (now[name] ?? 0);
  // Bare numbers become pixels, except for the styles in WITHOUT_UNIT: a width of 120 gives
  // "120px", an opacity of 0.5 stays "0.5". Strings keep the unit they came with.
  const plain = Object.entries(rest).map(([name, value]) => {
    const style = styleNameOf(name);
    return [style, typeof value === 'number' && !WITHOUT_UNIT.has(style) ? `${value}px` : String(value)];
  });
  // Scales multiply, so this one is a quotient and not a difference: from 2 to a wanted 3 it is
  // 1.5. A current scale that is missing or 0 counts as 1, which avoids dividing by zero.
  return {
    ...Object.fromEntries(plain),
    ...((x ?? y) !== undefined && { translate: `${by('x', x)}px ${by('y', y)}px` }),
    ...(rotation !== undefined && { rotate: `${by('rotation', rotation)}deg` }),
    ...(scale !== undefined && { scale: String(Number(scale) / (now.scale || 1)) }),
  };
}
