import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { neutralValue, type ArcPath } from '@vantora/core/gsap/types.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { LayerMotion } from '@vantora/studio-contracts/preview/requests.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';
import { track } from '../../frame/reports.ts';
import type { Player } from '../../player/player.ts';
import { fileOf, targetOf } from '../clipKey.ts';
import type { EditRoad } from '../edits/editRoad.ts';
import type { ExpectEdit } from '../edits/editParts.ts';
import { editOfLayers, type Layer } from '../edits/layerSteps.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { handlesOf } from '../preview/restyleLive.ts';
import { isNear, setAtMoment, whyNoKeyframe, type Numbers, type WrittenTween } from './keyframeAtMoment.ts';
import { planKeyframeDrop } from './keyframeDrop.ts';
import { keyframeMarkers } from './keyframeMarkers.ts';
import { readLayerAnimations, type LayerAnimation } from './layerAnimations.ts';
import { readLayerTweens } from './layerTweens.ts';
import { motionPathOf, planNodeMove, type PathNode } from './motionPath.ts';
import { newAnimations, type NewAnimation } from './newAnimations.data.ts';
import { planRecording, roomToRecord, type HandPlace } from './planRecording.ts';
import { PlanRefusal } from './planRefusal.ts';
import { planArcPath, planConversion } from './planArcPath.ts';
import { planValue, type AnimatedValues } from './planValues.ts';
import { readRunEase } from './runEase.ts';
import {
  planWithLoopsOpen,
  NO_MOTION,
  readScriptedLayer,
  whyFixed,
  whyNotEditable,
  writeLoopsOut,
  writePlans,
  type ScriptedLayer,
} from './scriptedLayer.ts';
import { standing, toggleKeyframe } from './toggleKeyframe.ts';

/** An element with animations: what is chosen on the picture, or a clip's element with the clip's name. */
export type AnimatedLayer = Layer & { handle?: Handle };

interface AnimationEditParts extends ExpectEdit {
  edit: EditRoad;
  player: Pick<Player, 'link' | 'playhead'>;
  picture: Pick<FilmPicture, 'read'>;
}

interface Command {
  label: string;
  mutations: readonly GsapMutation[];
}

/** How long an animation is that a single keyframe brings about. */
const NEW_SECONDS = 0.5;

export const PATH_ENDS = 'A path keeps its two ends.';

/** Changes of animations by command: each is one edit, shown at once, and one step of the history. */
export function createAnimationEdits({ edit, expect, player, picture }: AnimationEditParts) {
  async function motionOf(of: AnimatedLayer): Promise<LayerMotion> {
    const link = player.link();
    const handle = of.handle ?? (await handlesOf(link, of))[0];
    const live = handle === undefined ? null : await link?.request('layer-motion', handle);
    return live ?? { ...NO_MOTION, time: player.playhead.time() };
  }

  /** For what is worked out from the text and from the running film. It tells its own label. */
  const command = (...wish: Parameters<typeof workOut>): Saved => expect(workOut(...wish));

  async function workOut(
    of: AnimatedLayer,
    plan: (layer: ScriptedLayer, html: string) => Command,
    { counted, coalesceKey }: { counted?: `keyframe_edit:${string}`; coalesceKey?: string } = {},
  ): Saved {
    const live = await motionOf(of);
    const planIn = (html: string) => {
      const layer = readScriptedLayer(html, of, live);
      return { layer, ...plan(layer, html) };
    };
    const label = await picture
      .read(fileOf(of))
      .then((html) => planWithLoopsOpen(html, planIn).plan.label)
      // Whatever stands in its way is told on the road of every edit.
      .catch(() => `Animate ${of.label}`);
    return edit({
      ...editOfLayers(label, [of], (before) => {
        const { html, plan: made } = planWithLoopsOpen(before, planIn);
        return writePlans(html, [made]);
      }),
      ...(coalesceKey && { coalesceKey }),
      ...(counted && { onWritten: () => track(counted) }),
    });
  }

  async function writeValues(of: AnimatedLayer, values: AnimatedValues): Saved {
    const live = await motionOf(of);
    const write = (before: string, [name, value]: [string, number | string]) => {
      const planIn = (html: string) => planValue(readScriptedLayer(html, of, live), name, value);
      const { html, plan } = planWithLoopsOpen(before, planIn);
      return writePlans(html, [plan]);
    };
    return edit(editOfLayers(`Animate ${of.label}`, [of], (html) => Object.entries(values).reduce(write, html)));
  }

  /** For what is meant of one animation, which must be this layer's alone. */
  const mutate = (of: AnimatedLayer, label: string, ...mutations: (GsapMutation & { animationId: string })[]): Saved =>
    edit(
      editOfLayers(label, [of], (html) => {
        for (const { animationId } of mutations) checkOwn(html, of, animationId);
        return writePlans(html, [{ layer: { of }, mutations }]);
      }),
    );

  return {
    /** What moves a layer, for lanes and inspectors. */
    read: async (of: PatchTarget): Promise<LayerAnimation[]> => readLayerAnimations(await picture.read(fileOf(of)), of),

    /** The tweens that loops and helpers make, one by one: the film moves as before, and each of them can be changed. */
    writeOut: (of: AnimatedLayer): Saved =>
      edit(
        editOfLayers(`Write out the animation of ${of.label}`, [of], (html) => {
          const open = writeLoopsOut(html);
          if (open === html)
            throw new Refusal(`This loop does other things as well, so the agent changes ${of.label}.`);
          return open;
        }),
      ),

    /** The keyframes of all that moves a clip, as its lane shows them. */
    markersOf: async (clip: TimelineElement) =>
      keyframeMarkers(readLayerAnimations(await picture.read(fileOf(clip)), targetOf(clip) ?? {}), clip),

    /** What `toggleKeyframe` would do at the playhead. An end of a drawn path stays. */
    async keyframeHere(of: AnimatedLayer): Promise<'none' | 'removable' | 'end'> {
      const [live, html] = await Promise.all([motionOf(of), picture.read(fileOf(of))]);
      try {
        const planIn = (open: string) => {
          const layer = readScriptedLayer(open, of, live);
          return { layer, ...toggleKeyframe(layer) };
        };
        const { label, mutations } = planWithLoopsOpen(html, planIn).plan;
        return label !== 'Remove keyframe' ? 'none' : mutations.length > 0 ? 'removable' : 'end';
      } catch (failure) {
        if (failure instanceof Refusal) return 'none'; // told when it is pressed
        throw failure;
      }
    },

    /** Adds a keyframe at the playhead, or removes the one that is there. */
    toggleKeyframe: (of: AnimatedLayer): Saved =>
      command(
        of,
        (layer) => {
          const plan = toggleKeyframe(layer);
          const isRemoval = plan.label === 'Remove keyframe';
          if (plan.mutations.length === 0)
            throw new Refusal(isRemoval ? PATH_ENDS : `“${of.label}” moves later, and has its keyframes there.`);
          return plan;
        },
        { counted: 'keyframe_edit:command:toggle' },
      ),

    /** A keyframe with these values at a time: in the animation that runs then, else as a short new one. */
    addKeyframeAt(of: AnimatedLayer, time: Seconds, properties: Numbers): Saved {
      const at = roundForSource(time);
      return command(of, (layer) => planKeyframeAt(layer, at, properties), {
        coalesceKey: `keyframe:${of.vnaId ?? of.id}:${at}`,
        counted: 'keyframe_edit:command:add',
      });
    },

    /** Gives a plain animation its keyframes, so that they can be changed one by one. It moves as before. */
    convert: (of: AnimatedLayer, animationId: string): Saved =>
      command(of, (layer) => ({ label: 'Convert to keyframes', mutations: planConversion(layer, animationId) })),

    removeKeyframe: (of: AnimatedLayer, animationId: string, percentage: number): Saved =>
      command(of, (_layer, html) => {
        checkOwn(html, of, animationId);
        const { isKeyframed, path, keyframes } = readLayerAnimations(html, of).find(({ id }) => id === animationId)!;
        const keyframe: GsapMutation = { type: 'remove-keyframe', animationId, percentage };
        if (!isKeyframed)
          throw new Refusal(
            `An animation of “${of.label}” begins or ends here. It can be removed whole, under Motion.`,
          );
        if (!path) return { label: 'Remove keyframe', mutations: [keyframe] };
        const index = keyframes.findIndex((frame) => isNear(frame.percentage, percentage));
        if (index < 1 || index === keyframes.length - 1) throw new Refusal(PATH_ENDS);
        // What changes beside the path has keyframes of its own at the same moments.
        return {
          label: 'Remove keyframe',
          mutations: [{ type: 'remove-arc-waypoint', animationId, index }, keyframe],
        };
      }),

    /** A keyframe was dropped at another time; beyond its tween it draws that along, and the others keep their times. */
    dropKeyframe: (of: AnimatedLayer, animationId: string, percentage: number, time: Seconds): Saved =>
      command(of, (_layer, html) => {
        checkOwn(html, of, animationId);
        const animation = readLayerAnimations(html, of).find(({ id }) => id === animationId);
        const mutation = animation && planKeyframeDrop(animation, percentage, time);
        return { label: 'Move keyframe', mutations: mutation ? [mutation] : [] };
      }),

    /** How the layer comes to these keyframes, each from the one before. */
    easeTo: (of: AnimatedLayer, places: readonly { animationId: string; percentage: number }[], ease: string): Saved =>
      mutate(
        of,
        places.length > 1 ? 'Update segment ease' : 'Update keyframe ease',
        ...places.map((place) => ({ type: 'update-keyframe', ...place, properties: {}, ease }) as const),
      ),

    /** The same ease everywhere in an animation. */
    easeAll: (of: AnimatedLayer, { id: animationId, isKeyframed, path }: LayerAnimation, ease: string): Saved =>
      mutate(of, 'Apply ease to all segments', {
        type: 'update-meta',
        animationId,
        updates: isKeyframed && !path ? { easeEach: ease, resetKeyframeEases: true } : { ease },
      }),

    /** Lets a layer run on a curve through its keyframes; between two places alone it goes in an arc. */
    enableArcPath: (of: AnimatedLayer, animationId: string): Saved =>
      command(of, (layer, html) => ({ label: 'Enable arc path', mutations: planArcPath(layer, html, animationId) })),

    updateArcPath: (of: AnimatedLayer, { id, path }: LayerAnimation, to: Partial<Omit<ArcPath, 'enabled'>>): Saved =>
      mutate(of, 'Update arc path', { type: 'set-arc-path', animationId: id, enabled: true, ...path, ...to }),

    /** It goes straight to where the path ended. */
    removeArcPath: (of: AnimatedLayer, animationId: string): Saved =>
      mutate(of, 'Remove arc path', { type: 'remove-arc-path', animationId }),

    /** The way that a layer moves on, with the matrix that takes it into the film; null for one that stands. */
    async pathOf(of: AnimatedLayer & { handle: Handle }) {
      const html = await picture.read(fileOf(of));
      if (readLayerTweens(html, of).length === 0) return null;
      const path = motionPathOf(readScriptedLayer(html, of, await motionOf(of)));
      const frame = path && (await player.link()?.request('path-frame', of.handle));
      return path && frame ? { path, frame } : null;
    },

    /** Moves one point of what a layer runs along: a point of a drawn path, or a keyframe of its place. */
    movePathNode: (of: AnimatedLayer, animationId: string, node: PathNode, to: Point): Saved =>
      command(of, (layer) => ({ label: 'Move path point', mutations: planNodeMove(layer, animationId, node, to) }), {
        counted: 'keyframe_edit:motion_path:drag',
      }),

    /** Values that were typed in, for the moment at the playhead. */
    setValues: (of: AnimatedLayer, values: AnimatedValues): Saved => expect(writeValues(of, values)),

    /** For how long a hand can lead the layer from the playhead on. */
    async roomToRecord(of: AnimatedLayer): Promise<Seconds> {
      const [live, html] = await Promise.all([motionOf(of), picture.read(fileOf(of))]);
      return roomToRecord(readScriptedLayer(html, of, live));
    },

    /** From the playhead on the layer moves as a hand has led it. */
    record: (of: AnimatedLayer, places: readonly HandPlace[]): Saved =>
      command(of, (layer) => ({ label: `Record gesture of ${of.label}`, mutations: [planRecording(layer, places)] })),

    /** A new animation at the playhead. It begins or ends where the layer is. */
    add: (of: AnimatedLayer, kind: NewAnimation): Saved =>
      command(of, ({ selector: targetSelector, time, values }) => {
        const { label, ...spec } = newAnimations[kind]({
          x: roundForSource(values.x ?? 0),
          y: roundForSource(values.y ?? 0),
        });
        return {
          label: `${label} ${of.label}`,
          mutations: [{ type: 'add', targetSelector, position: roundForSource(time), ...spec }],
        };
      }),

    /** Seconds on the clock of its file. */
    retime: (of: AnimatedLayer, animationId: string, to: { position?: Seconds; duration?: Seconds }): Saved =>
      mutate(of, `Time animation of ${of.label}`, { type: 'update-meta', animationId, updates: to }),

    /** Where it goes, or with `from` where it begins. */
    setValue: (of: AnimatedLayer, animationId: string, values: AnimatedValues, from?: AnimatedValues): Saved =>
      mutate(of, `Animate ${of.label}`, {
        type: 'update-properties',
        animationId,
        properties: { ...values },
        ...(from && { fromProperties: { ...from } }),
      }),

    removeValue: (of: AnimatedLayer, animationId: string, property: string): Saved =>
      mutate(
        of,
        `Animate ${of.label}`,
        { type: 'remove-property', animationId, property },
        { type: 'remove-property', animationId, property, from: true },
      ),

    remove: (of: AnimatedLayer, animationId: string): Saved =>
      mutate(of, `Remove animation of ${of.label}`, { type: 'delete', animationId }),
  };
}

export type AnimationEdits = ReturnType<typeof createAnimationEdits>;

function checkOwn(html: string, of: Layer, animationId: string): void {
  const tween = readLayerTweens(html, of).find(({ id }) => id === animationId);
  if (!tween) throw new Refusal(`“${of.label}” does not have that animation any more.`);
  const fixed = whyFixed(tween);
  if (fixed) throw new PlanRefusal(of.label, fixed);
}

function planKeyframeAt(layer: ScriptedLayer, time: Seconds, properties: Numbers): Command {
  const wanted = Object.keys(properties);
  const covering = layer.running.filter(({ start, duration }) => time >= start && time <= start + duration);
  const tween = covering.find((one) => one.properties.some((name) => wanted.includes(name))) ?? covering[0];
  if (!tween)
    return { label: `New animation at ${time}s`, mutations: [standing(layer, time, NEW_SECONDS, properties)] };
  const { source, start, duration } = tween as WrittenTween;
  const at = 100 * readRunEase(source?.keyframes && source.ease).progress((time - start) / duration);
  const obstacle = whyNotEditable(tween, wanted) ?? whyNoKeyframe(tween as WrittenTween, at);
  if (obstacle) throw new PlanRefusal(layer.of.label, obstacle);
  const usual = Object.fromEntries(wanted.map((name) => [name, layer.values[name] ?? Number(neutralValue(name))]));
  return {
    label: `Add keyframe at ${time}s`,
    mutations: setAtMoment(tween as WrittenTween, at, properties, { ...layer.values, ...usual }),
  };
}
