/** The parameters of a chain's effects over time, as preview and render both set them. */
import { laneValueAt, nodeParameterTarget, type Lane } from './automation.ts';
import { numberParameter, playedNodes, readChain, scaleOf, type EffectNode } from './effectChain.ts';
import type { EffectType } from './effectTypes.data.ts';

type Params = EffectNode['params'];

export interface EffectCurve {
  type: EffectType;
  /** The parameters that change, and the second of the element's own clock from which none does any more. */
  moved: string[];
  until: number;
  paramsAt: (time: number) => Params;
}

/** The values at which each effect does nothing. A preset at half strength lies half way from these to its own. */
const AT_REST: Record<EffectType, Params> = {
  gain: { gain: 0 },
  lowshelf: { gain: 0 },
  peaking: { gain: 0 },
  highshelf: { gain: 0 },
  lowpass: { frequency: 20_000 },
  highpass: { frequency: 20 },
  compressor: { ratio: 1 },
  limiter: { ratio: 1 },
};

/** `chain` is the text of `data-fx-chain`. */
export function effectCurves(chain: string | null, lanes: readonly Lane[]): EffectCurve[] {
  const laneOf = (target: string) => lanes.find((lane) => lane.target === target && lane.points.length > 0);
  return playedNodes(readChain(chain)).map(({ type, id, params, fromPreset, presetAmount = 1 }) => {
    const own = Object.keys(params).flatMap((key) => {
      const lane = id === undefined ? undefined : laneOf(nodeParameterTarget(id, key));
      return lane && numberParameter(type, key)?.automatable ? [{ key, lane }] : [];
    });
    const amounts = fromPreset === undefined ? undefined : laneOf(`preset:${fromPreset}`);
    const heeded = [...own.map(({ lane }) => lane), ...(amounts ? [amounts] : [])];
    return {
      type,
      moved: [...new Set([...own.map(({ key }) => key), ...Object.keys(amounts ? AT_REST[type] : {})])],
      until: Math.max(0, ...heeded.map(({ points }) => points.at(-1)!.t)),
      paramsAt(time) {
        const now = { ...params };
        for (const { key, lane } of own) {
          const { min, max } = numberParameter(type, key)!;
          now[key] = Math.min(max, Math.max(min, laneValueAt(lane, time, scaleOf(type, key))!));
        }
        const amount = amounts ? laneValueAt(amounts, time)! : presetAmount;
        return fromPreset === undefined || amount >= 1 ? now : weakened(type, now, Math.max(0, amount));
      },
    };
  });
}

function weakened(type: EffectType, params: Params, amount: number): Params {
  const between = ([key, rest]: [string, number]): [string, number] => {
    const full = params[key]!;
    // Half of a compressor takes half as many decibels away.
    if (key === 'ratio') return [key, 1 / (1 + (1 / full - 1) * amount)];
    return [key, scaleOf(type, key) === 'log' ? rest * (full / rest) ** amount : rest + (full - rest) * amount];
  };
  return { ...params, ...Object.fromEntries(Object.entries(AT_REST[type]).map(between)) };
}
