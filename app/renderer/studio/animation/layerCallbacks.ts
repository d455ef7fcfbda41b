import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { GestureChange, GestureEnd } from '@vantora/studio-contracts/preview/requests.ts';
import type { Player } from '../../player/player.ts';
import { chosenLayer } from '../edits/layerSteps.ts';
import { restyleLive, type Restyle } from '../preview/restyleLive.ts';
import { styleNameOf } from './animatedStyle.ts';
import type { AnimationEdits } from './animationEdits.ts';
import type { HoldLayers } from './handEdits.ts';
import { GESTURES, type GestureKind } from './handEditText.ts';
import { newAnimations, type NewAnimation } from './newAnimations.data.ts';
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

interface LayerCallbackParts {
  animation: AnimationEdits;
  hold: HoldLayers;
  player: Pick<Player, 'link'>;
  tell: (sentence: string) => void;
}

/** What fields and keys do to layers: the same as a hand on the picture. */
export function createLayerCallbacks({ animation, hold, player, tell }: LayerCallbackParts): LayerCallbacks {
  async function change(kind: GestureKind, parts: readonly { of: DomEditSelection; to: GestureChange }[]): Saved {
    const link = player.link();
    const layers = parts.map(({ of }) => of);
    const held = link && (await hold(link, layers, kind));
    const fixed = layers.find(({ capabilities }) => !capabilities.canApplyManualOffset);
    const locked = fixed && (fixed.capabilities.reasonIfDisabled ?? `${fixed.label} can't be moved.`);
    const reason = held ? (locked ?? held.refusal(false)) : 'The film is still loading. Try again in a moment.';
    if (!link || !held || reason !== null) {
      tell(reason!);
      return { status: 'refused', reason: reason! };
    }
    const ends: GestureEnd[] = [];
    for (const { of, to } of parts) {
      const begun = await link.request('gesture-begin', [of.handle], GESTURES[kind].mode);
      if (!begun) continue;
      await link.request('gesture-move', begun.token, to);
      ends.push(...((await link.request('gesture-end', begun.token, true)) ?? []));
    }
    return held.commit(ends, false);
  }

  let preview: Restyle | undefined;
  /** What was shown while a field changed gives way to what is written. */
  function setValues(of: DomEditSelection, values: AnimatedValues) {
    preview?.restore();
    return animation.setValues(of, values);
  }

  return {
    handleDomPathOffsetCommit: (of, offset) => change('move', [{ of, to: offset }]),
    handleDomGroupPathOffsetCommit: (moves) =>
      change(
        'move',
        moves.map(({ selection, offset }) => ({ of: selection, to: offset })),
      ),
    handleDomBoxSizeCommit: (of, { width, height }) => change('size', [{ of, to: { width, height } }]),
    handleDomRotationCommit: (of, angle) => change('turn', [{ of, to: { angle } }]),
    handleDomCropCommit: (of, insets) => change('crop', [{ of, to: { insets } }]),
    onLivePreviewProps(values) {
      const [link, { handle }] = [player.link(), chosenLayer()];
      if (!link) return;
      void link.requestNewest('values', 'layer-motion', handle).then((live) => {
        if (!live) return;
        const older = preview;
        preview = restyleLive(link, handle, { styles: stylesFor(values, live.values) });
        older?.restore();
      });
    },
    onCommitAnimatedProperty: (of, property, value) => setValues(of, { [property]: value }),
    onCommitAnimatedProperties: (of, values) => setValues(of, values),
    onAddAnimation: (method) => animation.add(chosenLayer(), method in newAnimations ? (method as NewAnimation) : 'to'),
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
  const by = (name: string, value: AnimatedValues[string] | undefined) =>
    value === undefined ? 0 : Number(value) - (now[name] ?? 0);
  const plain = Object.entries(rest).map(([name, value]) => {
    const style = styleNameOf(name);
    return [style, typeof value === 'number' && !WITHOUT_UNIT.has(style) ? `${value}px` : String(value)];
  });
  return {
    ...Object.fromEntries(plain),
    ...((x ?? y) !== undefined && { translate: `${by('x', x)}px ${by('y', y)}px` }),
    ...(rotation !== undefined && { rotate: `${by('rotation', rotation)}deg` }),
    ...(scale !== undefined && { scale: String(Number(scale) / (now.scale || 1)) }),
  };
}
