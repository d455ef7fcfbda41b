/*
 * Turns the owner's gain into a percentage for the slider and back again, so that 0.5 is shown as
 * 50. A preview goes straight to the owner, but saving is left to the parent.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { LaneMark } from './LaneMark.tsx';
import type { SoundOwner } from './soundOwner.ts';
import { LEVELS, percentForm } from './volumeText.ts';

interface LevelRowProps {
  owner: SoundOwner;
  disabled: boolean;
  /**
   * Gets a gain, not a percentage: 150 on the slider arrives as 1.5, and a reset as 1.
   */
  onCommit: (gain: number) => void;
}

/** How loud it is. What its lane says is a share of that. */
export const LevelRow = ({ owner, disabled, onCommit }: LevelRowProps) => (
  <FlatSlider
    label="Level"
    min={0}
    max={200}
    limits={{ min: 0, max: LEVELS.max * 100 }}
    form={percentForm}
    value={owner.volume * 100}
    own={Math.abs(owner.volume - 1) > 0.001}
    mark={<LaneMark owner={owner} target="volume" label="Level" start={1} />}
    disabled={disabled}
    onPreview={(percent) => owner.show(names.volume, String(percent / 100))}
    onCommit={(percent) => onCommit(percent / 100)}
    onReset={() => onCommit(1)}
  />
);
