import { readLanes, withLane } from '@vantora/core/lanes/automation.ts';
import { useChosen } from '../chosen.ts';
import { MarkButton } from '../rows/MarkButton.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import type { SoundOwner } from './soundOwner.ts';

interface LaneMarkProps {
  owner: SoundOwner;
  /** As `data-automation` names it. */
  target: string;
  label: string;
  /** What a new lane begins with. */
  start: number;
}

/** Whether a value has a lane in the timeline. A press adds one and opens it, or removes it. */
export function LaneMark({ owner, target, label, start }: LaneMarkProps) {
  const { refused } = useChosen();
  const has = readLanes(owner.automation).some((lane) => lane.target === target && lane.points.length > 0);
  const name = label.toLowerCase();
  function press() {
    trackPanelControl('button', has ? 'remove-param-automation' : 'automate-param');
    const points = has ? [] : [{ t: 0, v: start }];
    const step = `${has ? 'Steady' : 'Changing'} ${name} of ${owner.label}`;
    void owner.changeLanes((text) => withLane(text, target, points), step);
    if (!has) owner.openLanes();
  }
  return (
    <MarkButton
      label={has ? `Remove ${name} automation` : `Automate ${name}`}
      isSet={has}
      pressed={has}
      refused={refused}
      onPress={press}
    />
  );
}
