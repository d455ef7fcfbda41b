/*
 * Lists the effects of a bed with their numeric values, for reading only. A parameter with a lane
 * is drawn through `AtPlayhead` and changes as the film plays; one without shows its stored value
 * or, failing that, the default.
 */
import { laneValueAt, nodeParameterTarget, readLanes } from '@vantora/core/lanes/automation.ts';
import type { EffectNode } from '@vantora/core/lanes/effectChain.ts';
import { EFFECT_TYPES, type EffectParameter } from '@vantora/core/lanes/effectTypes.data.ts';
import type { Bed } from '../../studio/media/duckUnderVoice.ts';
import { AtPlayhead } from './AtPlayhead.tsx';
import { EFFECT_WORDS } from './effectWords.data.ts';

/** By which effects a sound makes room, as they are at the playhead. They follow the voices, not the hand. */
export function CarveMembers({ bed, nodes }: { bed: Bed; nodes: readonly EffectNode[] }) {
  const lanes = readLanes(bed.automation);
  return nodes.map((node, at) => (
    <div key={node.id ?? at} className="flex min-h-5 items-baseline gap-2 text-micro text-ink-3">
      <span className="w-[76px] flex-none truncate">{node.label ?? EFFECT_WORDS[node.type].label}</span>
      {(EFFECT_TYPES[node.type].params as readonly EffectParameter[]).map((parameter) => {
        // Choices have no number worth reading out here, so they are left away.
        if (parameter.kind === 'enum') return null;
        const { key, label, scale, unit } = parameter;
        const stored = node.params[key] ?? parameter.default;
        // A lane is found by a target built from the node's id, so a node without an id has none
        // to build.
        const target = node.id === undefined ? undefined : nodeParameterTarget(node.id, key);
        const lane = lanes.find((one) => one.target === target && one.points.length > 0);
        // Serves both as the child function of `AtPlayhead` and for a stored value. It rounds to
        // tenths, 2.46 to 2.5, and puts the label where there is no unit.
        const value = (now: number) => (
          <span title={label} data-automated={lane && ''} className="figures min-w-12 whitespace-nowrap">
            {Math.round(now * 10) / 10} {unit || label}
          </span>
        );
        // `AtPlayhead` passes the time since the bed's start, never below zero; where the lane
        // gives no value the stored one stands in.
        return lane ? (
          <AtPlayhead key={key} start={bed.start} valueAt={(time) => laneValueAt(lane, time, scale) ?? stored}>
            {value}
          </AtPlayhead>
        ) : (
          <span key={key}>{value(stored)}</span>
        );
      })}
    </div>
  ));
}
