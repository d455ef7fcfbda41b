/** The effects of `data-fx-chain` as filters of FFmpeg, the same as in the preview. */
import type { Lane } from '@vantora/core/lanes/automation.ts';
import type { EffectNode } from '@vantora/core/lanes/effectChain.ts';
import { takenAtFullLevel } from '@vantora/core/sound/compression.ts';
import { effectCurves } from '@vantora/core/lanes/effectCurves.ts';
import type { EffectType } from '@vantora/core/lanes/effectTypes.data.ts';

const decibels = (value: number) => 10 ** (value / 20);

/** `name` tells a filter from others of its kind. */
const filterOf: Record<EffectType, (params: EffectNode['params'], name: string) => string> = {
  gain: ({ gain }, name) => `volume${name}=${gain}dB`,
  lowshelf: ({ frequency, gain }, name) => `lowshelf${name}=f=${frequency}:t=s:w=1:g=${gain}`,
  highshelf: ({ frequency, gain }, name) => `highshelf${name}=f=${frequency}:t=s:w=1:g=${gain}`,
  peaking: ({ frequency, gain, q }, name) => `equalizer${name}=f=${frequency}:t=q:w=${q}:g=${gain}`,
  lowpass: ({ frequency, q }, name) => `lowpass${name}=f=${frequency}:t=q:w=${decibels(q!)}`,
  highpass: ({ frequency, q }, name) => `highpass${name}=f=${frequency}:t=q:w=${decibels(q!)}`,
  compressor: dynamics,
  limiter: dynamics,
};

const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));
/** The browser's knee begins at the threshold. This filter's lies around it: where loud sounds would begin to be pressed. */
function thresholdOf(threshold: number, { knee = 0, ratio = 1 }: EffectNode['params']): string {
  const begins = ratio > 1 ? takenAtFullLevel({ threshold, knee, ratio }) / (1 - 1 / ratio) : threshold;
  return within(decibels(begins), 0.001, 1).toFixed(5);
}

/** Seconds become milliseconds, decibels factors; each within what the filter takes. */
function dynamics(params: EffectNode['params'], name: string): string {
  const { threshold, ratio, attack, release, knee } = params;
  return [
    `acompressor${name}=threshold=${thresholdOf(threshold!, params)}`,
    `ratio=${within(ratio!, 1, 20)}`,
    `attack=${within(attack! * 1000, 0.01, 2000)}`,
    `release=${within(release! * 1000, 0.01, 9000)}`,
    `knee=${within(decibels(knee!), 1, 8)}`,
    'detection=peak',
  ].join(':');
}

type Commands = Record<string, (value: number, params: EffectNode['params']) => string>;

const shelf: Commands = { gain: (value) => `g ${value.toFixed(1)}`, frequency: (value) => `f ${value.toPrecision(3)}` };
const pass: Commands = { frequency: shelf.frequency!, q: (value) => `w ${decibels(value).toFixed(2)}` };
const pressing: Commands = {
  threshold: (value, params) => `threshold ${thresholdOf(Number(value.toFixed(1)), params)}`,
  ratio: (value) => `ratio ${within(value, 1, 20).toPrecision(3)}`,
};

/** What a filter calls each parameter that a lane may move, and how it takes its value while it runs. */
const commands: Record<EffectType, Commands> = {
  gain: { gain: (value) => `volume ${value.toFixed(1)}dB` },
  lowshelf: shelf,
  highshelf: shelf,
  peaking: { ...shelf, q: (value) => `w ${value.toPrecision(2)}` },
  lowpass: pass,
  highpass: pass,
  compressor: pressing,
  limiter: pressing,
};

/** Seconds between two looks at a lane. Each is heard from the next block of samples on. */
const STEP = 0.02;
const BLOCK_SAMPLES = 480;
/** The filter goes through all its commands for every block. */
const MOST_COMMANDS = 4000;

/** `place` is unlike that of every other sound of the film. */
export function effectFilters(text: string | null, lanes: readonly Lane[], place: string): string[] {
  return effectCurves(text, lanes).flatMap(({ type, moved, until, paramsAt }, index) => {
    const name = `@${place}n${index}`;
    const filter = filterOf[type](paramsAt(0), name);
    const kind = filter.slice(0, filter.indexOf('@'));
    const sent = Object.entries(commands[type]).flatMap(([parameter, write]) => {
      const commandAt = (time: number) => {
        const params = paramsAt(time);
        return `${kind}${name} ${write(params[parameter]!, params)}`;
      };
      return moved.includes(parameter) ? [`asendcmd=c='${commandsUntil(until, commandAt)}'`] : [];
    });
    return [...(sent.length ? [`asetnsamples=${BLOCK_SAMPLES}:p=0`] : []), ...sent, filter];
  });
}

/** One wherever the value, as it is written, has changed. */
function commandsUntil(end: number, commandAt: (time: number) => string): string {
  for (let step = STEP; ; step *= 2) {
    const parts: string[] = [];
    let last = '';
    for (let at = 0; at <= Math.ceil(end / step); at += 1) {
      const command = commandAt(at * step);
      if (command !== last) parts.push(`${(at * step).toFixed(2)} ${command}`);
      last = command;
    }
    if (parts.length <= MOST_COMMANDS) return parts.join(';');
  }
}
