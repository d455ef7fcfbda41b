/*
 * Puts a ready voice sound into an effect chain, swaps it for another or takes it out. Chains come
 * in and go out as text, and a voice is recognised by the fromPreset of its nodes, looked up among
 * the ids of the table. The table's short effect lists become full nodes only when a voice is
 * applied.
 */
import { applyEffectPreset, freshNodeId, normalizeEffectParams, readChain, type EffectNode } from './effectChain.ts';
import type { EffectType } from './effectTypes.data.ts';

type Effect = [type: EffectType, params: Record<string, number>];

interface VoicePreset {
  label: string;
  /**
   * Order counts: nodes are made in this order, so the highpass of "clear" comes ahead of its
   * compressor.
   */
  effects: readonly Effect[];
}

/** How a voice can sound, by what the person is after. */
export const VOICE_PRESETS: Record<string, Record<string, VoicePreset>> = {
  Closer: {
    clear: {
      label: 'Clear',
      effects: [
        ['highpass', { frequency: 90 }],
        ['peaking', { frequency: 250, gain: -2.5, q: 1 }],
        ['peaking', { frequency: 3_500, gain: 3, q: 0.9 }],
        ['compressor', { threshold: -22, ratio: 3 }],
      ],
    },
    warm: {
      label: 'Warm',
      effects: [
        ['highpass', { frequency: 70 }],
        ['lowshelf', { frequency: 190, gain: 3 }],
        ['highshelf', { frequency: 7_500, gain: -2 }],
        ['compressor', { threshold: -24, ratio: 3 }],
      ],
    },
    broadcast: {
      label: 'Broadcast',
      effects: [
        ['highpass', { frequency: 80, slope: 24 }],
        ['lowshelf', { frequency: 130, gain: 4 }],
        ['peaking', { frequency: 4_200, gain: 2.5, q: 0.8 }],
        ['compressor', { threshold: -30, ratio: 5 }],
        ['gain', { gain: 3 }],
        ['limiter', {}],
      ],
    },
    soft: {
      label: 'Softer s',
      effects: [['peaking', { frequency: 6_800, gain: -7, q: 2 }]],
    },
  },
  'Somewhere else': {
    telephone: {
      label: 'Telephone',
      effects: [
        ['highpass', { frequency: 320, slope: 24 }],
        ['lowpass', { frequency: 3_300, slope: 24 }],
        ['peaking', { frequency: 1_600, gain: 5, q: 1.2 }],
      ],
    },
    radio: {
      label: 'Old radio',
      effects: [
        ['highpass', { frequency: 450, slope: 24 }],
        ['lowpass', { frequency: 4_500 }],
        ['compressor', { threshold: -36, ratio: 12 }],
        ['gain', { gain: 4 }],
        ['limiter', {}],
      ],
    },
    nextRoom: {
      label: 'Next room',
      effects: [
        ['lowpass', { frequency: 750, slope: 24 }],
        ['gain', { gain: -3 }],
      ],
    },
  },
};

/**
 * Ids from all sections share this one map, so an id used in two sections would keep only the
 * later preset.
 */
const presets = new Map(Object.values(VOICE_PRESETS).flatMap((section) => Object.entries(section)));

/** The preset that a chain holds, if any. */
export const voiceOf = (chain: string | null): string | null =>
  readChain(chain).nodes.find(({ fromPreset = '' }) => presets.has(fromPreset))?.fromPreset ?? null;

/** The chain with this voice in the place of its old one; null is none. What else the sound passes through stays. */
export function chainWithVoice(chain: string | null, voice: string | null): string | null {
  const { nodes } = readChain(chain);
  // Nodes without fromPreset count as '', which is no preset id, and stay. Going from "warm" to
  // "clear" drops the warm nodes here; choosing "clear" again leaves its nodes in for
  // applyEffectPreset to see.
  const others = nodes.filter(({ fromPreset = '' }) => fromPreset === voice || !presets.has(fromPreset));
  const preset = voice === null ? undefined : presets.get(voice);
  const made =
    preset && voice !== null ? applyEffectPreset({ version: 1, nodes: others }, nodesOf(voice, preset)) : null;
  // With null or an unknown id nothing is made, so the old voice goes and the other nodes remain.
  const result = made ?? { version: 1, nodes: others };
  return result.nodes.length > 0 ? JSON.stringify(result) : null;
}

const nodesOf = (id: string, { effects }: VoicePreset) => ({
  id,
  nodes: (chain: Parameters<typeof freshNodeId>[0]) =>
    effects.reduce<EffectNode[]>((made, [type, params]) => {
      // Ids must be new to the chain and to the nodes made so far: "clear" has two peaking
      // effects, and without `made` both would be named against the same chain.
      const nodeId = freshNodeId({ version: 1, nodes: [...chain.nodes, ...made] }, type);
      return [...made, { type, id: nodeId, enabled: true, params: normalizeEffectParams(type, params) }];
    }, []),
});
