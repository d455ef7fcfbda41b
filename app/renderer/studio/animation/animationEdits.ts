import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { idWithKeyframes } from '@vantora/core/gsap/scriptPatch.ts';
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import { domEditToSessionOps } from '@vantora/sdk/session/domEdits.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { LayerMotion } from '@vantora/studio-contracts/preview/requests.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';
import type { Player } from '../../player/player.ts';
import { fileOf, FILM_PAGE, targetOf } from '../clipKey.ts';
import type { EditRoad } from '../edits/editRoad.ts';
import { editOfLayers, madeByScript } from '../edits/layerSteps.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { handlesOf } from '../preview/restyleLive.ts';
import { REASONS } from './handEditRules.data.ts';
import { baseOf, setAtMoment } from './keyframeAtMoment.ts';
import { planKeyframeDrop } from './keyframeDrop.ts';
import { keyframeMarkers } from './keyframeMarkers.ts';
import { describeTween, readLayerAnimations, type LayerAnimation } from './layerAnimations.ts';
import { readLayerTweens, readPage, valuesNamedBy } from './layerTweens.ts';
import { motionPathOf } from './motionPath.ts';
import { newAnimations, type NewAnimation } from './newAnimations.data.ts';
import { sourceOf } from './planHandEdit.ts';
import { planValues, type AnimatedValues } from './planValues.ts';
import { readRunEase } from './runEase.ts';
import { toggleKeyframe } from './toggleKeyframe.ts';

/** An element with animations: what is chosen on the picture, or a clip's element with the clip's name. */
export interface AnimatedLayer extends PatchTarget {
  label: string;
  handle?: Handle;
}

interface AnimationEditParts {
  edit: EditRoad;
  player: Pick<Player, 'link' | 'playhead'>;
  picture: Pick<FilmPicture, 'read'>;
}

const STILL: LayerMotion = { time: 0, tweens: [], values: {} };

/** Changes of animations by command: each is one edit, shown at once, and one step of the history. */
export function createAnimationEdits({ edit, player, picture }: AnimationEditParts) {
  const write = (of: AnimatedLayer, label: string, change: (html: string) => string): Saved =>
    edit(editOfLayers(label, [of], change));

  const mutate = (of: AnimatedLayer, label: string, ...mutations: GsapMutation[]): Saved =>
    write(of, label, (html) => mutateScript(html, mutations));

  async function motionOf(of: AnimatedLayer): Promise<LayerMotion> {
    const link = player.link();
    const handle = of.handle ?? (await handlesOf(link, of))[0];
    const live = (handle !== undefined && (await link?.request('layer-motion', handle))) || STILL;
    // A film without a timeline has no clock of its own.
    return fileOf(of) === FILM_PAGE ? { ...live, time: player.playhead.time() } : live;
  }

  return {
    /** What moves a layer, for lanes and inspectors. */
    read: async (of: PatchTarget): Promise<LayerAnimation[]> => readLayerAnimations(await picture.read(fileOf(of)), of),

    /** Adds a keyframe at the playhead, or removes the one that is there. */
    async toggleKeyframe(of: AnimatedLayer): Saved {
      const live = await motionOf(of);
      const plan = (html: string) =>
        toggleKeyframe({
          label: of.label,
          selector: selectorIn(html, of),
          tweens: readLayerTweens(html, of),
          live,
          time: live.time,
        });
      let label = 'Enable keyframes';
      try {
        ({ label } = plan(await picture.read(fileOf(of))));
      } catch (failure) {
        if (!(failure instanceof Refusal)) throw failure; // told on the road of every edit
      }
      return write(of, label, (html) => mutateScript(html, plan(html).mutations));
    },

    /** A keyframe with these values at a time: in the animation that runs then, else as a short new one. */
    async addKeyframeAt(of: AnimatedLayer, time: Seconds, properties: Record<string, number>): Saved {
      const live = await motionOf(of);
      const at = roundForSource(time);
      const covering = (html: string) =>
        readLayerTweens(html, of).find((tween) => {
          const { start, duration, fixed } = describeTween(tween);
          return fixed === null && start !== null && duration > 0 && at >= start && at <= start + duration;
        });
      const verb = covering(await picture.read(fileOf(of))) ? 'Add keyframe' : 'New animation';
      return write(of, `${verb} at ${at}s`, (html) => {
        const tween = covering(html);
        if (!tween) {
          const keyframes = [0, 100].map((percentage) => ({ percentage, properties }));
          const targetSelector = selectorIn(html, of);
          return mutateScript(html, [
            { type: 'add-with-keyframes', targetSelector, position: at, duration: 0.5, keyframes },
          ]);
        }
        const { start, duration } = describeTween(tween);
        const running = live.tweens.find((one) => sourceOf(one, [tween]) !== undefined);
        const share = 100 * readRunEase(tween.keyframes && tween.ease).progress((at - start!) / duration);
        const known = running ?? { start: start!, duration, properties: [], from: {}, to: {} };
        return mutateScript(html, setAtMoment(tween, { ...known, at: share }, properties, live.values));
      });
    },

    /** The keyframes of all that moves a clip, as its lane shows them. */
    markersOf: async (clip: TimelineElement) =>
      keyframeMarkers(readLayerAnimations(await picture.read(fileOf(clip)), targetOf(clip) ?? {}), clip),

    /** Gives a plain animation its keyframes, so that they can be changed one by one. It moves as before. */
    async convert(of: AnimatedLayer, animationId: string): Saved {
      const { tweens } = await motionOf(of);
      return write(of, 'Convert to keyframes', (html) => {
        const tween = readLayerTweens(html, of).find(({ id }) => id === animationId);
        const running = tween && tweens.find((one) => sourceOf(one, [tween]) !== undefined);
        const base = tween ? baseOf(tween, running) : {};
        return mutateScript(html, [{ type: 'convert-to-keyframes', animationId, base }]);
      });
    },

    removeKeyframe: (of: AnimatedLayer, animationId: string, percentage: number): Saved =>
      mutate(of, 'Remove keyframe', { type: 'remove-keyframe', animationId, percentage }),

    /** A keyframe was dropped at another time; beyond its tween it draws that along, and the others keep their times. */
    dropKeyframe: (of: AnimatedLayer, animationId: string, percentage: number, time: Seconds): Saved =>
      write(of, 'Move keyframe', (html) => {
        const animation = readLayerAnimations(html, of).find(({ id }) => id === animationId);
        const mutation = animation && planKeyframeDrop(animation, percentage, time);
        return mutation ? mutateScript(html, [mutation]) : html;
      }),

    /** How the layer comes to these keyframes, each from the one before. */
    easeTo: (of: AnimatedLayer, places: readonly { animationId: string; percentage: number }[], ease: string): Saved =>
      mutate(
        of,
        places.length > 1 ? 'Update segment ease' : 'Update keyframe ease',
        ...places.map((place) => ({ type: 'update-keyframe', ...place, properties: {}, ease }) as const),
      ),

    /** The same ease everywhere in an animation. */
    easeAll: (of: AnimatedLayer, { id: animationId, isKeyframed }: LayerAnimation, ease: string): Saved =>
      mutate(of, 'Apply ease to all segments', {
        type: 'update-meta',
        animationId,
        updates: isKeyframed ? { easeEach: ease, resetKeyframeEases: true } : { ease },
      }),

    /** Lets a layer run on a curve through its keyframes, or from one straight to the next. */
    curvePath: (of: AnimatedLayer, animationId: string, enabled: boolean): Saved =>
      write(of, enabled ? 'Enable arc path' : 'Disable arc path', (html) => {
        if (!enabled) return mutateScript(html, [{ type: 'remove-arc-path', animationId }]);
        const keyed = mutateScript(html, [{ type: 'convert-to-keyframes', animationId }]);
        const frames =
          readLayerAnimations(keyed, of).find(({ id }) => id === idWithKeyframes(animationId))?.keyframes ?? [];
        // A curve needs both of its coordinates everywhere.
        const filled = frames.map(({ percentage, properties: { x = 0, y = 0 } }) => {
          return { type: 'update-keyframe', animationId, percentage, properties: { x, y } } as const;
        });
        return mutateScript(keyed, [...filled, { type: 'set-arc-path', animationId, enabled }]);
      }),

    bendPath: (of: AnimatedLayer, animationId: string, segmentIndex: number, curviness: number): Saved =>
      mutate(of, 'Update arc segment', { type: 'update-arc-segment', animationId, segmentIndex, curviness }),

    /** The way that a layer moves on, with the matrix that takes it into the film; null for one that stands. */
    async pathOf(of: AnimatedLayer & { handle: Handle }) {
      const link = player.link();
      const animations = readLayerAnimations(await picture.read(fileOf(of)), of);
      if (!link || animations.length === 0) return null;
      const [live, frame] = await Promise.all([
        link.request('layer-motion', of.handle),
        link.request('path-frame', of.handle),
      ]);
      const path = live && motionPathOf(animations, live);
      return path && frame ? { path, ...frame } : null;
    },

    /** Moves one point of what a layer runs along: a point of a drawn path, or a keyframe of its place. */
    async movePathPoint(of: AnimatedLayer, { id: animationId, path }: LayerAnimation, index: number, to: Point): Saved {
      const point = { x: roundForSource(to.x), y: roundForSource(to.y) };
      const live = await motionOf(of);
      return write(of, 'Move animation path', (html) => {
        const tween = readLayerTweens(html, of).find(({ id }) => id === animationId);
        if (!tween) return html;
        if (path) return mutateScript(html, [{ type: 'move-arc-waypoint', animationId, index, ...point }]);
        const running = live.tweens.find((one) => sourceOf(one, [tween]) !== undefined);
        const at = (tween.keyframes?.keyframes ?? [{ percentage: 0 }, { percentage: 100 }])[index]?.percentage ?? 0;
        const known = running ?? { start: 0, duration: 1, properties: [], from: {}, to: {} };
        // An axis on which nothing moves stays out of the script.
        const moved = Object.fromEntries(
          Object.entries(point).filter(
            ([name, value]) => valuesNamedBy(tween).has(name) || Math.abs(value - (live.values[name] ?? 0)) >= 0.5,
          ),
        );
        return mutateScript(html, setAtMoment(tween, { ...known, at }, moved, live.values));
      });
    },

    /** Values that were typed in, for the moment at the playhead. */
    async setValues(of: AnimatedLayer, values: AnimatedValues): Saved {
      const live = await motionOf(of);
      return write(of, `Animate ${of.label}`, (html) => {
        const plan = planValues(readLayerTweens(html, of), live, values, selectorIn(html, of));
        if (typeof plan === 'string') throw new Refusal(`“${of.label}” ${REASONS[plan]}. Ask the agent to change it.`);
        return editComposition(html, (session) => {
          for (const operation of domEditToSessionOps(of, plan.changes)) session.dispatch(operation);
          session.dispatch({ type: 'changeAnimations', mutations: plan.mutations });
        });
      });
    },

    /** A new animation at the playhead. */
    async add(of: AnimatedLayer, kind: NewAnimation): Saved {
      const { time } = await motionOf(of);
      const { label, ...spec } = newAnimations[kind];
      return write(of, `${label} ${of.label}`, (html) =>
        mutateScript(html, [
          { type: 'add', targetSelector: selectorIn(html, of), position: roundForSource(time), ...spec },
        ]),
      );
    },

    remove: (of: AnimatedLayer, animationId: string): Saved =>
      mutate(of, `Remove animation of ${of.label}`, { type: 'delete', animationId }),
  };
}

export type AnimationEdits = ReturnType<typeof createAnimationEdits>;

const mutateScript = (html: string, mutations: readonly GsapMutation[]) =>
  editComposition(html, (session) => session.dispatch({ type: 'changeAnimations', mutations }));

/** What a script calls an element. */
function selectorIn(html: string, of: AnimatedLayer): string {
  const element = readPage(html).source.find(of);
  if (!element) throw madeByScript(of);
  return element.id ? `#${CSS.escape(element.id)}` : `[data-vna-id="${element.getAttribute('data-vna-id')}"]`;
}
