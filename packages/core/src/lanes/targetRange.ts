/*
 * Works out label, limits, step, scale and default for the values of one lane, from its target
 * text and the effect chain. Volume and speed have fixed ranges, while a node's parameter takes
 * its range from the effect's type. Null where the text gives no target or the chain lacks it.
 */
import { readAutomationTarget } from './automation.ts';
import { numberParameter, type ChainFile } from './effectChain.ts';
import { EFFECT_TYPES, type NumberParameter } from './effectTypes.data.ts';

export type TargetRange = Omit<NumberParameter, 'kind' | 'key' | 'automatable'>;

const VOLUME: TargetRange = { label: 'Volume', min: 0, max: 4, step: 0.01, unit: '', scale: 'linear', default: 1 };
const RATE: TargetRange = { label: 'Speed', min: 0.1, max: 10, step: 0.01, unit: '×', scale: 'log', default: 1 };

/** What a lane may hold; null for one whose effect is gone. */
export function automationTargetRange(text: string, { nodes }: ChainFile): TargetRange | null {
  const target = readAutomationTarget(text);
  if (!target) return null;
  if (target.kind === 'volume') return VOLUME;
  if (target.kind === 'preset') {
    // One node left from the preset is enough to keep its amount lane.
    if (!nodes.some(({ fromPreset }) => fromPreset === target.preset)) return null;
    const label = `${target.preset} · Amount`;
    return { label, min: 0, max: 1, step: 0.01, unit: '', scale: 'linear', default: 1 };
  }
  if (target.kind !== 'node') return RATE;
  const node = nodes.find(({ id }) => id === target.node);
  const parameter = node && numberParameter(node.type, target.parameter);
  if (!parameter) return null;
  const { min, max, step, unit } = parameter;
  // Zero has no logarithm, so a log parameter whose min is 0 comes out linear.
  return {
    min,
    max,
    step,
    unit,
    default: parameter.default,
    label: `${EFFECT_TYPES[node.type].label} · ${parameter.label}`,
    scale: parameter.scale === 'log' && parameter.min > 0 ? 'log' : 'linear',
  };
}
