import type { LayerState } from './handEditRules.data.ts';
import type { Numbers } from './keyframeAtMoment.ts';
import { valuesNamedBy, type LayerTween } from './layerTweens.ts';
import { repeats, whyFixed, whyNotEditable, type RunningTween, type ScriptedLayer } from './scriptedLayer.ts';

/** What decides some values of a layer at the playhead. */
export interface Moment {
  state: LayerState;
  /** The tweens that do, the one with most say first. */
  holders: RunningTween[];
  /** The `set` that does, where no tween has come after it. */
  set?: LayerTween | undefined;
  /** The tween that takes the layer on from here. */
  next?: RunningTween | undefined;
}

/** `wanted`: every name under which a tween may change them; `own`: those under which a `set` is given them. */
export function readMoment(layer: ScriptedLayer, wanted: readonly string[], own: readonly string[] = wanted): Moment {
  const { time, values } = layer;
  const moves = layer.running.filter(({ properties }) => properties.some((name) => wanted.includes(name)));
  const phaseOf = (tween: RunningTween) =>
    tween.at === null ? (tween.start > time ? 'before' : 'after') : phaseWithin(tween, wanted, values);
  const inPhase = (phase: string) => moves.filter((tween) => phaseOf(tween) === phase);
  if (inPhase('under-way').length > 0) return { state: 'moving', holders: inPhase('under-way').toReversed() };

  const ended = inPhase('after').toSorted((one, other) => other.end - one.end);
  const [[last], [next]] = [ended, inPhase('before')];
  const set = setInForce(layer, own);
  if (last && !(set && startOf(set) > last.end - 1e-3)) {
    const holders = ended.filter(({ end }) => end > last.start + 1e-3);
    return { state: holders.every((one) => leadsHome(one, wanted, values)) ? 'at-home' : 'arrived', holders, next };
  }
  if (next && !last && showsItsStart(next))
    return { state: 'waiting', holders: inPhase('before').filter(({ start }) => start < next.end - 1e-3) };
  const travels = next && !fades(next) && !next.source?.arcPath && whyNotEditable(next, wanted) === null;
  if (set ? whyFixed(set) === null : travels) return { state: 'placed', holders: [], set, next };
  return { state: next || set ? 'at-home' : 'still', holders: [], set, next };
}

/** Seconds: frames are seldom longer, and a playhead stands on a frame. */
export const SAME_FRAME = 0.05;

/** The first or last keyframe, which the person has chosen: it is meant, although the layer is at home there. */
export function chosenEnd(
  { running, time }: ScriptedLayer,
  wanted: readonly string[],
  selected: number | null | undefined,
): Moment | undefined {
  const holders = running.flatMap((tween) => {
    const end = selected === 0 ? tween.start : selected === 100 ? tween.end : Infinity;
    const isThere = Math.abs(end - time) < SAME_FRAME && tween.properties.some((name) => wanted.includes(name));
    return isThere ? { ...tween, at: selected! } : [];
  });
  return holders.length > 0 ? { state: 'moving', holders } : undefined;
}

/** A tween that has only just begun, or has all but ended, shows a layer that stands still: nobody means a moment of it. */
function phaseWithin(tween: RunningTween, wanted: readonly string[], values: Numbers) {
  const { at, from, to } = tween;
  if (repeats(tween)) return 'under-way';
  // Pixels and degrees; of other values a whole one is no little.
  const lengths = wanted.filter((name) => name in from && Math.abs(to[name]! - from[name]!) > 4);
  const isAt = (end: Numbers) =>
    lengths.length > 0 && lengths.every((name) => Math.abs(end[name]! - (values[name] ?? 0)) < 0.5);
  if (at! > 99.99 || isAt(to)) return 'after';
  return at! < 0.01 || isAt(from) ? 'before' : 'under-way';
}

/** Where a repeating tween has left the layer is not its end alone, so there it is at home too. */
function leadsHome(tween: RunningTween, wanted: readonly string[], values: Numbers): boolean {
  const changed = tween.properties
    .filter((name) => wanted.includes(name))
    .flatMap((name) => (name === 'motionPath' ? ['x', 'y'] : name));
  const isNeutral = (name: string) => name in values && Math.abs(values[name]!) < 0.5;
  return tween.source?.method === 'from' || repeats(tween) || changed.every(isNeutral);
}

const fades = ({ properties }: RunningTween) => properties.some((name) => /^(?:opacity|autoAlpha)$/.test(name));

function showsItsStart({ source }: RunningTween): boolean {
  const atOnce = source?.extras?.immediateRender;
  return atOnce === undefined ? source?.method.startsWith('from') === true : String(atOnce).endsWith('true');
}

const startOf = ({ global, resolvedStart = 0 }: LayerTween) => (global ? -1 : resolvedStart);

function setInForce({ written, time }: ScriptedLayer, wanted: readonly string[]): LayerTween | undefined {
  return written
    .filter((tween) => tween.method === 'set' && startOf(tween) <= time + 1e-3)
    .filter((tween) => wanted.some((name) => valuesNamedBy(tween).has(name)))
    .toSorted((one, other) => startOf(one) - startOf(other))
    .at(-1);
}
