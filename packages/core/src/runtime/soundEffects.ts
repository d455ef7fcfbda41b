/** The effects of `data-fx-chain`, as the browser makes them. */
import type { Lane } from '../lanes/automation.ts';
import type { EffectNode } from '../lanes/effectChain.ts';
import { effectCurves } from '../lanes/effectCurves.ts';
import { takenAtFullLevel } from '../sound/compression.ts';

interface Made {
  input: AudioNode;
  output: AudioNode;
  set: (params: EffectNode['params']) => void;
}

/**
 * Turns decibels into a linear factor: 0 gives 1, 20 gives 10 and -20 gives 0.1.
 */
const decibels = (value: number) => 10 ** (value / 20);

function gain(context: AudioContext): Made {
  const node = new GainNode(context);
  return { input: node, output: node, set: (params) => void (node.gain.value = decibels(params.gain!)) };
}

/**
 * The type is bound once, when the table of effects is built; a node is made at each later call
 * with a context.
 */
const filter =
  (type: BiquadFilterType) =>
  (context: AudioContext): Made => {
    const node = new BiquadFilterNode(context, { type });
    const set: Made['set'] = (params) => {
      node.frequency.value = params.frequency!;
      // Stays in decibels, as a biquad filter takes it, unlike the gain effect above. Lowpass and
      // highpass ignore it.
      node.gain.value = params.gain ?? 0;
      node.Q.value = params.q!;
    };
    return { input: node, output: node, set };
  };

/** The browser makes up for this share of what a compressor takes away; a film does not, so it is taken back. */
const MADE_UP = 0.6;

function dynamics(context: AudioContext): Made {
  const input = new DynamicsCompressorNode(context);
  // `connect` returns the node it connects to, so this is the new gain node behind the compressor.
  const output = input.connect(new GainNode(context)) as GainNode;
  const set: Made['set'] = (params) => {
    for (const name of ['threshold', 'ratio', 'attack', 'release', 'knee'] as const) input[name].value = params[name]!;
    const { threshold = 0, knee = 0, ratio = 1 } = params;
    // If `takenAtFullLevel` gave -10, the factor would be 10 ** (-6 / 20), about 0.5.
    output.gain.value = decibels(MADE_UP * takenAtFullLevel({ threshold, knee, ratio }));
  };
  return { input, output, set };
}

const effects: Record<EffectNode['type'], (context: AudioContext) => Made> = {
  gain,
  lowshelf: filter('lowshelf'),
  highshelf: filter('highshelf'),
  peaking: filter('peaking'),
  lowpass: filter('lowpass'),
  highpass: filter('highpass'),
  compressor: dynamics,
  limiter: dynamics,
};

export interface EffectChain {
  input: AudioNode;
  output: AudioNode;
  /** Puts automated parameters to their value at a second of the clip. */
  follow: (time: number) => void;
}

/**
 * Links the effects in the order that `effectCurves` yields them. Without any, input and output
 * are the same plain gain node, so sound passes unchanged.
 */
export function buildEffects(context: AudioContext, text: string | null, lanes: Lane[]): EffectChain {
  const input = new GainNode(context);
  const followers: EffectChain['follow'][] = [];
  let output: AudioNode = input;
  for (const { type, moved, paramsAt } of effectCurves(text, lanes)) {
    const made = effects[type](context);
    // Effects in which nothing moves keep these values, since `follow` passes them over.
    made.set(paramsAt(0));
    if (moved.length > 0) followers.push((time) => made.set(paramsAt(time)));
    output.connect(made.input);
    // The next effect must join here and not at `made.input`, or a compressor's correcting gain
    // would be skipped.
    output = made.output;
  }
  return { input, output, follow: (time) => followers.forEach((follow) => follow(time)) };
}
