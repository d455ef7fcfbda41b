/** The effects of `data-fx-chain`, as the browser makes them. */
import { laneValueAt, nodeParameterTarget, type Lane } from '../lanes/automation.ts';
import { readChain, scaleOf, type EffectNode } from '../lanes/effectChain.ts';

interface Made {
  node: AudioNode;
  /** Where its sound comes out, if not at `node`. */
  output?: AudioNode;
  parameters: Record<string, AudioParam>;
}

const decibels = (value: number) => 10 ** (value / 20);

function filter(context: AudioContext, type: BiquadFilterType): Made {
  const node = new BiquadFilterNode(context, { type });
  return { node, parameters: { frequency: node.frequency, gain: node.gain, q: node.Q } };
}

/** The browser makes up for what a compressor takes away; a film does not, so this is taken back. */
function dynamics(context: AudioContext, params: EffectNode['params']): Made {
  const node = new DynamicsCompressorNode(context);
  const { threshold, ratio, attack, release, knee } = node;
  const madeUp = -0.6 * params.threshold! * (1 - 1 / params.ratio!);
  const output = new GainNode(context, { gain: decibels(-madeUp) });
  node.connect(output);
  return { node, output, parameters: { threshold, ratio, attack, release, knee } };
}

const effects: Record<EffectNode['type'], (context: AudioContext, params: EffectNode['params']) => Made> = {
  gain(context) {
    const node = new GainNode(context);
    return { node, parameters: { gain: node.gain } };
  },
  lowshelf: (context) => filter(context, 'lowshelf'),
  highshelf: (context) => filter(context, 'highshelf'),
  peaking: (context) => filter(context, 'peaking'),
  lowpass: (context) => filter(context, 'lowpass'),
  highpass: (context) => filter(context, 'highpass'),
  compressor: dynamics,
  limiter: dynamics,
};

export interface EffectChain {
  input: AudioNode;
  output: AudioNode;
  /** Puts automated parameters to their value at a second of the clip. */
  follow: (time: number) => void;
}

export function buildEffects(context: AudioContext, text: string | null, lanes: Lane[]): EffectChain {
  const input = new GainNode(context);
  const automated: { parameter: AudioParam; valueAt: (time: number) => number }[] = [];
  let output: AudioNode = input;
  for (const { type, id, enabled, params } of readChain(text).nodes) {
    if (!enabled) continue;
    const { node, parameters, output: end = node } = effects[type](context, params);
    // A gain effect is written in decibels; filters take them as they are.
    const convert = type === 'gain' ? decibels : (value: number) => value;
    for (const [name, parameter] of Object.entries(parameters)) {
      if (params[name] !== undefined) parameter.value = convert(params[name]);
      const lane = id === undefined ? undefined : lanes.find(({ target }) => target === nodeParameterTarget(id, name));
      if (!lane?.points.length) continue;
      automated.push({ parameter, valueAt: (time) => convert(laneValueAt(lane, time, scaleOf(type, name))!) });
    }
    output.connect(node);
    output = end;
  }
  return {
    input,
    output,
    follow(time) {
      for (const { parameter, valueAt } of automated) parameter.value = valueAt(time);
    },
  };
}
