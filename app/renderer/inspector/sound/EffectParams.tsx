/*
 * Builds one row for each parameter of an effect: a select for choices, a slider for numbers.
 * Every change goes out as a full set of parameters, by preview while sliding and by commit at the
 * end. Where a lane drives a parameter, its slider only shows the value at the playhead and cannot
 * be moved.
 */
import { laneValueAt, nodeParameterTarget, readLanes } from '@vantora/core/lanes/automation.ts';
import type { EffectNode } from '@vantora/core/lanes/effectChain.ts';
import { EFFECT_TYPES, type EffectParameter } from '@vantora/core/lanes/effectTypes.data.ts';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { AtPlayhead } from './AtPlayhead.tsx';
import { BandRuler } from './BandRuler.tsx';
import { EFFECT_WORDS } from './effectWords.data.ts';
import { LaneMark } from './LaneMark.tsx';
import type { SoundOwner } from './soundOwner.ts';

interface EffectParamsProps {
  owner: SoundOwner;
  node: EffectNode;
  disabled: boolean;
  /**
   * Gets the whole set, not just the parameter that moved.
   */
  onPreview: (params: EffectNode['params']) => void;
  onCommit: (params: EffectNode['params']) => void;
}

/** All that can be set of one effect. */
export function EffectParams({ owner, node, disabled, onPreview, onCommit }: EffectParamsProps) {
  const { band, ends, primary } = EFFECT_WORDS[node.type];
  const params: readonly EffectParameter[] = EFFECT_TYPES[node.type].params;
  return (
    <>
      {params.map((parameter) => {
        const { key, label } = parameter;
        // A node need not store every parameter; what it lacks is read from the effect's type.
        const value = node.params[key] ?? parameter.default;
        // Copies the set with one entry replaced, so the node itself is not changed and the other
        // parameters survive the commit.
        const withValue = (next: number) => ({ ...node.params, [key]: next });
        // Compared with a tolerance, because arithmetic leaves traces: 0.1 + 0.2 is not exactly
        // 0.3, yet should still count as a default of 0.3.
        const own = Math.abs(value - parameter.default) > 1e-6;
        // The select works with text, so an option of 2 goes in as "2" and comes back through
        // `Number` as 2.
        if (parameter.kind === 'enum')
          return (
            <FlatSelect
              key={key}
              label={label}
              value={String(value)}
              options={parameter.options.map((option) => ({ value: String(option.value), label: option.label }))}
              own={own}
              disabled={disabled}
              onChange={(chosen) => onCommit(withValue(Number(chosen)))}
            />
          );
        // Stays undefined for a parameter that cannot be automated or a node without an id, and
        // then the row gets no mark.
        const target = parameter.automatable && node.id !== undefined ? nodeParameterTarget(node.id, key) : undefined;
        const lane = readLanes(owner.automation).find((one) => one.target === target && one.points.length > 0);
        const { min, max, scale, step, unit } = parameter;
        // Shared by both sliders below, which differ only in value and in being disabled. The
        // limits repeat the range, so typing is held to the same bounds as sliding.
        const row = {
          label,
          min,
          max,
          scale,
          step,
          own,
          limits: { min, max },
          unit: unit && ` ${unit}`,
          mark: target && <LaneMark owner={owner} target={target} label={label} start={value} />,
          onPreview: (next: number) => onPreview(withValue(next)),
          onCommit: (next: number) => onCommit(withValue(next)),
          onReset: () => onCommit(withValue(parameter.default)),
        };
        // With a lane the slider is disabled, which also makes `FlatSlider` withhold the reset.
        // The band ruler below keeps to the stored value and does not follow the playhead.
        return (
          <div key={key}>
            {lane ? (
              <AtPlayhead start={owner.start} valueAt={(time) => laneValueAt(lane, time, scale) ?? value}>
                {(now) => <FlatSlider {...row} value={now} disabled />}
              </AtPlayhead>
            ) : (
              <FlatSlider {...row} value={value} disabled={disabled} />
            )}
            {key === primary && ends && (
              <p className="mb-1 ml-[84px] flex justify-between text-micro text-ink-3">
                {ends.map((end) => (
                  <span key={end}>{end}</span>
                ))}
              </p>
            )}
            {key === 'frequency' && band && <BandRuler frequency={value} reach={band} />}
          </div>
        );
      })}
    </>
  );
}
