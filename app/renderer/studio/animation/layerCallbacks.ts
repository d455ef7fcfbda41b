import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { GestureChange, GestureEnd } from '@vantora/studio-contracts/preview/requests.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Player } from '../../player/player.ts';
import { useStudio } from '../store/studioStore.ts';
import type { AnimationEdits } from './animationEdits.ts';
import type { HoldLayers } from './handEdits.ts';
import { GESTURES, type GestureKind } from './handEditText.ts';
import { newAnimations, type NewAnimation } from './newAnimations.data.ts';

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
>;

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
    const reason = held ? held.refusal(false) : 'The film is still loading. Try again in a moment.';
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
    const what = layers.length > 1 ? `${layers.length} things` : layers[0]?.label;
    return held.commit(`${GESTURES[kind].verb} ${what}`, ends, false);
  }

  const chosen = (): DomEditSelection => {
    const { stageSelection } = useStudio.getState();
    if (!stageSelection) throw new Refusal('Choose something on the picture first.');
    return stageSelection;
  };

  return {
    handleDomPathOffsetCommit: (of, offset) => change('move', [{ of, to: offset }]),
    handleDomGroupPathOffsetCommit: (moves) =>
      change(
        'move',
        moves.map(({ selection, offset }) => ({ of: selection, to: offset })),
      ),
    handleDomBoxSizeCommit: (of, { width, height }) => change('size', [{ of, to: { width, height } }]),
    handleDomRotationCommit: (of, angle) => change('turn', [{ of, to: { angle } }]),
    onCommitAnimatedProperty: (of, property, value) => animation.setValues(of, { [property]: value }),
    onCommitAnimatedProperties: (of, values) => animation.setValues(of, values),
    onAddAnimation: (method) => animation.add(chosen(), method in newAnimations ? (method as NewAnimation) : 'to'),
    onRemoveKeyframe: (id, percentage) => animation.removeKeyframe(chosen(), id, percentage),
    onConvertToKeyframes: (id) => animation.convert(chosen(), id),
  };
}
