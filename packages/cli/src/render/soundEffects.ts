/** The effects of `data-fx-chain` as filters of FFmpeg, the same as in the preview. */
import { laneValueAt, nodeParameterTarget, type Lane } from '@vantora/core/lanes/automation.ts';
import { readChain, type EffectNode } from '@vantora/core/lanes/effectChain.ts';
import type { EffectType } from '@vantora/core/lanes/effectTypes.data.ts';

const decibels = (value: number) => 10 ** (value / 20);

/** `name` tells a filter from others of its kind. */
const filterOf: Record<EffectType, (params: EffectNode['params'], name: string) => string> = {
  gain: ({ gain }, name) => `volume${name}=${gain}dB`,
  lowshelf: ({ frequency, gain }, name) => `lowshelf${name}=f=${frequency}:g=${gain}`,
  highshelf: ({ frequency, gain }, name) => `highshelf${name}=f=${frequency}:g=${gain}`,
  peaking: ({ frequency, gain, q }, name) => `equalizer${name}=f=${frequency}:t=q:w=${q}:g=${gain}`,
  lowpass: ({ frequency, q }, name) => `lowpass${name}=f=${frequency}:t=q:w=${decibels(q!)}`,
  highpass: ({ frequency, q }, name) => `highpass${name}=f=${frequency}:t=q:w=${decibels(q!)}`,
  compressor: dynamics,
  limiter: dynamics,
};

/** Seconds become milliseconds, decibels factors; each within what the filter takes. */
function dynamics(params: EffectNode['params'], name: string): string {
  const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));
  return [
    `acompressor${name}=threshold=${within(decibels(params.threshold!), 0.001, 1)}`,
    `ratio=${within(params.ratio!, 1, 20)}`,
    `attack=${within(params.attack! * 1000, 0.01, 2000)}`,
    `release=${within(params.release! * 1000, 0.01, 9000)}`,
    `knee=${within(decibels(params.knee!), 1, 8)}`,
  ].join(':');
}

/** What a filter calls the parameter, and how it takes its value while it runs. */
const commands: Partial<Record<EffectType, Record<string, (value: number) => string>>> = {
  gain: { gain: (value) => `volume ${decibels(value).toFixed(4)}` },
  lowshelf: { gain: (value) => `g ${value.toFixed(1)}`, frequency: (value) => `f ${Math.round(value)}` },
  highshelf: { gain: (value) => `g ${value.toFixed(1)}`, frequency: (value) => `f ${Math.round(value)}` },
  peaking: { gain: (value) => `g ${value.toFixed(1)}`, frequency: (value) => `f ${Math.round(value)}` },
  lowpass: { frequency: (value) => `f ${Math.round(value)}` },
  highpass: { frequency: (value) => `f ${Math.round(value)}` },
};

/** Seconds between two looks at a lane. */
const STEP = 0.05;
/** A program's argument may not be longer than 128 kB on Linux, and a film has many lanes. */
const LONGEST = 12_000;

/** `place` is unlike that of every other sound of the film. */
export function effectFilters(text: string | null, lanes: readonly Lane[], place: string): string[] {
  return readChain(text).nodes.flatMap(({ type, id, enabled, params }, index) => {
    if (!enabled) return [];
    const name = `@${place}n${index}`;
    const filter = filterOf[type](params, name);
    const kind = filter.slice(0, filter.indexOf('@'));
    const moved = Object.entries(commands[type] ?? {}).flatMap(([parameter, write]) => {
      const target = nodeParameterTarget(id ?? '', parameter);
      const lane = lanes.find((one) => one.target === target && one.points.length > 0);
      return lane ? [`asendcmd=c='${commandsFor(lane, (value) => `${kind}${name} ${write(value)}`)}'`] : [];
    });
    return [...moved, filter];
  });
}

function commandsFor(lane: Lane, write: (value: number) => string): string {
  const end = lane.points.at(-1)!.t;
  const least = Math.min(...lane.points.map(({ v }) => v));
  const range = Math.max(...lane.points.map(({ v }) => v)) - least;
  for (let change = range / 48; ; change *= 1.5) {
    const parts: string[] = [];
    let last = NaN;
    for (let step = 0; step <= Math.ceil(end / STEP); step += 1) {
      const value = laneValueAt(lane, step * STEP)!;
      if (Math.abs(value - last) < change || value === last) continue;
      parts.push(`${(step * STEP).toFixed(2)} ${write(value)}`);
      last = value;
    }
    const text = parts.join(';');
    if (text.length < LONGEST) return text;
  }
}
