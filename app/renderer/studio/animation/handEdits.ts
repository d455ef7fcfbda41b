import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { GestureEnd, LayerMotion } from '@vantora/studio-contracts/preview/requests.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import { track } from '../../frame/reports.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import { fileOf } from '../clipKey.ts';
import type { EditRoad } from '../edits/editRoad.ts';
import { editOfLayers } from '../edits/layerSteps.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { useStudio } from '../store/studioStore.ts';
import { styleNameOf } from './animatedStyle.ts';
import { GESTURES, planHandEdit, type GestureKind, type HandEditPlan } from './planHandEdit.ts';
import { PlanRefusal } from './planRefusal.ts';
import { NO_MOTION, planWithLoopsOpen, readScriptedLayer, writePlans } from './scriptedLayer.ts';

interface HandEditParts {
  edit: EditRoad;
  picture: Pick<FilmPicture, 'read' | 'reload'>;
  tell: (sentence: string) => void;
}

/** What a hand has hold of, with its animations. `alt`: the key that takes the whole animation along. */
export interface HeldLayers {
  /** Why it cannot be done, in a sentence. */
  refusal: (alt: boolean) => string | null;
  /** The film shows the gesture's end already. Steps with one `coalesceKey` that follow each other closely are one. */
  commit: (ends: readonly GestureEnd[], alt: boolean, coalesceKey?: string) => Saved;
}

/** A first step in each direction tells whether there is a way. */
const FIRST_STEPS: Record<GestureKind, Partial<GestureEnd['by']>> = {
  move: { x: 1, y: 1 },
  size: { width: 1, height: 1 },
  turn: { angle: 1 },
  crop: {},
};
const NO_STEP = { x: 0, y: 0, angle: 0, width: 0, height: 0 };

/** Movements of the hand on the picture, written where the animations of the moved things leave room for them. */
export function createHandEdits({ edit, picture, tell }: HandEditParts) {
  /** Whoever means the whole of it would else find the thing back at its old place a moment later. */
  let isTold = false;
  const tellOfKeyframes = () => {
    if (!isTold) tell('Moved at this moment alone. Hold Alt to move the whole animation.');
    isTold = true;
  };

  return async function hold(
    link: PreviewLink,
    selections: readonly DomEditSelection[],
    kind: GestureKind,
  ): Promise<HeldLayers> {
    const lives = await Promise.all(selections.map(({ handle }) => link.request('layer-motion', handle)));
    const layers = selections.map((of, at) => ({ ...of, live: lives[at] ?? NO_MOTION }));
    const texts = await Promise.all(layers.map((of) => picture.read(fileOf(of))));
    const { autoKeyframeEnabled, activeKeyframePct: selected } = useStudio.getState();

    function plan(html: string, of: (typeof layers)[number], end: Omit<GestureEnd, 'handle'>, alt: boolean) {
      const whole = alt || layers.length > 1 || !autoKeyframeEnabled;
      return planHandEdit(readScriptedLayer(html, of, of.live), { ...end, kind, whole, selected });
    }
    const planAll = (endOf: (handle: string) => Omit<GestureEnd, 'handle'> | undefined, alt: boolean) =>
      layers.flatMap((of, at) => {
        const end = endOf(of.handle);
        return end ? [planWithLoopsOpen(texts[at]!, (html) => plan(html, of, end, alt)).plan] : [];
      });

    return {
      refusal(alt) {
        const planned = orRefusal(() =>
          planAll(() => ({ changes: [], by: { ...NO_STEP, ...FIRST_STEPS[kind] } }), alt),
        );
        if (planned instanceof PlanRefusal) track(`stage_edit_blocked:${kind}:${planned.reason}:${planned.detail}`);
        return isRefusal(planned) ? planned.message : null;
      },

      commit(ends, alt, coalesceKey) {
        const endOf = (handle: string) => ends.find((end) => end.handle === handle);
        // What is refused is refused on the road of every edit, which tells the person.
        const planned = orRefusal(() => planAll(endOf, alt));
        const plans = isRefusal(planned) ? [] : planned;
        const isKeyframe = plans.some((one) => one.isKeyframe);
        if (isKeyframe && kind === 'move') tellOfKeyframes();
        const { verb } = GESTURES[kind];
        const label = layers.length > 1 ? `${verb} ${layers.length} layers` : (plans[0]?.label ?? `${verb} layer`);
        const write = (before: string, own: readonly (typeof layers)[number][]) => {
          const { html, plan: made } = planWithLoopsOpen(before, (text) =>
            own.flatMap((of) => (endOf(of.handle) ? [plan(text, of, endOf(of.handle)!, alt)] : [])),
          );
          return writeHandEdit(html, made);
        };
        const isShown = plans.length > 0 && plans.every((one) => liesBeneath(one, layers));
        return edit({
          ...editOfLayers(label, layers, write),
          ...(coalesceKey && { coalesceKey }),
          ...(kind === 'move' && { mutation: 'position' }),
          ...(isKeyframe && { onWritten: () => track('keyframe_edit:stage:add') }),
          // A new script is shown as it will run; what lies beneath it is where the hand has left it.
          ...(isShown ? { shown: true } : { revert: picture.reload }),
        });
      },
    };
  };
}

export type HoldLayers = ReturnType<typeof createHandEdits>;

/** A script that has no timeline of the usual form takes nothing, and the picture would show what no file holds. */
function writeHandEdit(html: string, plans: readonly HandEditPlan[]): string {
  const written = writePlans(html, plans);
  const [scripted] = plans.filter(({ mutations }) => mutations.length > 0);
  if (scripted && written === html) throw new PlanRefusal(scripted.layer.of.label, 'unresolved-selector');
  return written;
}

/** No tween has taken what was changed for one of its ends. */
function liesBeneath({ changes = [], mutations }: HandEditPlan, layers: readonly { live: LayerMotion }[]): boolean {
  const animated = layers.flatMap(({ live }) => live.tweens.flatMap(({ properties }) => properties.map(styleNameOf)));
  return mutations.length === 0 && !changes.some(({ property }) => animated.includes(property));
}

function orRefusal<Result>(work: () => Result): Result | Refusal {
  try {
    return work();
  } catch (failure) {
    if (isRefusal(failure)) return failure;
    throw failure;
  }
}
