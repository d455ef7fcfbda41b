/** The effects of `data-fx-chain`, as the browser makes them. */
import { laneValueAt, nodeParameterTarget, type Lane } from '../lanes/automation.ts';
import { parseChainFile, type EffectNode } from '../lanes/effectChain.ts';

interface Made {
  node: AudioNode;
  parameters: Record<string, AudioParam>;
}

const decibels = (value: number) => 10 ** (value / 20);

function filter(context: AudioContext, type: BiquadFilterType): Made {
  const node = new BiquadFilterNode(context, { type });
  return { node, parameters: { frequency: node.frequency, gain: node.gain, q: node.Q } };
}

function dynamics(context: AudioContext, options: DynamicsCompressorOptions): Made {
  const node = new DynamicsCompressorNode(context, options);
  const { threshold, ratio, attack, release, knee } = node;
  return { node, parameters: { threshold, ratio, attack, release, knee } };
}

const effects: Record<EffectNode['type'], (context: AudioContext) => Made> = {
  gain(context) {
    const node = new GainNode(context);
    return { node, parameters: { gain: node.gain } };
  },
  lowshelf: (context) => filter(context, 'lowshelf'),
  highshelf: (context) => filter(context, 'highshelf'),
  peaking: (context) => filter(context, 'peaking'),
  lowpass: (context) => filter(context, 'lowpass'),
  highpass: (context) => filter(context, 'highpass'),
  compressor: (context) => dynamics(context, {}),
  limiter: (context) => dynamics(context, { threshold: -1, ratio: 20, attack: 0.001, release: 0.1, knee: 0 }),
};

export interface EffectChain {
  input: AudioNode;
  output: AudioNode;
  /** Puts automated parameters to their value at a second of the clip. */
  follow: (time: number) => void;
}

/** A chain that cannot be read leaves the sound as it is; the linter tells of it. */
export function buildEffects(context: AudioContext, text: string | null, lanes: Lane[]): EffectChain {
  const input = new GainNode(context);
  const automated: { parameter: AudioParam; lane: Lane; convert: (value: number) => number }[] = [];
  let output: AudioNode = input;
  for (const { type, id, enabled, params } of readNodes(text)) {
    if (!enabled) continue;
    const { node, parameters } = effects[type](context);
    // A gain effect is written in decibels; filters take them as they are.
    const convert = type === 'gain' ? decibels : (value: number) => value;
    for (const [name, parameter] of Object.entries(parameters)) {
      const value = Number(params[name] ?? NaN);
      if (Number.isFinite(value)) parameter.value = convert(value);
      const lane = id === undefined ? undefined : lanes.find(({ target }) => target === nodeParameterTarget(id, name));
      if (lane) automated.push({ parameter, lane, convert });
    }
    output.connect(node);
    output = node;
  }
  return {
    input,
    output,
    follow(time) {
      for (const { parameter, lane, convert } of automated) {
        const value = laneValueAt(lane, time);
        if (value !== null) parameter.value = convert(value);
      }
    },
  };
}

function readNodes(text: string | null): EffectNode[] {
  if (!text) return [];
  try {
    return parseChainFile(text).nodes;
  } catch {
    return [];
  }
}
