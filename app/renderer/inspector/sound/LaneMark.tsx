import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { readLanes } from '@vantora/core/lanes/automation.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { writtenWith } from '../../timeline/lanes/laneOwner.ts';
import { useChosen } from '../chosen.ts';
import { MarkButton } from '../rows/MarkButton.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';

interface LaneMarkProps {
  clip: TimelineElement;
  /** As `data-automation` names it. */
  target: string;
  label: string;
  /** What a new lane begins with. */
  start: number;
}

const isAutomated = ({ automation }: TimelineElement, target: string) =>
  readLanes(automation).some((lane) => lane.target === target && lane.points.length > 0);

/** Whether a value has a lane in the timeline. A press adds one and opens it, or removes it. */
export function LaneMark({ clip, target, label, start }: LaneMarkProps) {
  const { edits } = useFilm();
  const { refused } = useChosen();
  const has = isAutomated(clip, target);
  const name = label.toLowerCase();
  function press() {
    trackPanelControl('button', has ? 'remove-param-automation' : 'automate-param');
    const points = has ? [] : [{ t: 0, v: start }];
    // From what the file says then: two lanes may be added one right after the other.
    void edits.commitAttribute(
      names.automation,
      (text) => writtenWith(text, target, points),
      `${has ? 'Steady' : 'Changing'} ${name} of ${clip.label}`,
    );
    if (!has) useStudio.getState().setFolded('expandedClipIds', [keyOf(clip)], true);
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
