/*
 * Lists the animations of the chosen thing, with a menu to add one and a button to record a
 * gesture. The animations come from useChosen and become cards in order of start, where an unknown
 * start counts as 0. A choice in the menu hands its method to the film's edits, and the gesture
 * button switches recording on the same film. When the list goes from empty to filled or back, the
 * changed key mounts the section anew, and only so does defaultCollapsed take effect again.
 */
import { idWithKeyframes } from '@vantora/core/gsap/scriptPatch.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { GestureRecordButton } from '@vantora/kit/inspector/GestureRecordButton.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { useKeyMap } from '../../frame/personKeys.ts';
import { toggleRecording, useRecordedSeconds } from '../../stage/recordGesture.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { trackPanelControl } from '../trackPanelControl.ts';
import { AnimationCard } from './AnimationCard.tsx';

/**
 * Each key is passed unchanged to onAddAnimation; the pair beside it is the label in the menu and
 * its title text. The order here is the order of the menu, and a new entry shows up there with no
 * other change.
 */
const offers = {
  from: ['Bring in', 'It comes from below and fades in'],
  to: ['Take out', 'It fades out'],
  fromTo: ['Move', 'From here to another place'],
  set: ['Place', 'It jumps there at once'],
} as const;

/** All that moves it, in the order of the film. */
export function MotionSection() {
  const film = useFilm();
  const { edits } = film;
  // Here refused blocks only the + button. Neither the cards nor the gesture button are given it.
  const { animations, refused } = useChosen();
  const { record } = useKeyMap();
  // Null means that nothing is being recorded. The button tests for null and not for truth, as a
  // recording at 0 seconds would otherwise look stopped.
  const seconds = useRecordedSeconds();
  return (
    <FoldingSection
      // They are read a moment after the thing is chosen.
      key={String(animations.length > 0)}
      title="Motion"
      summary={animations.length > 0 ? String(animations.length) : 'None'}
      defaultCollapsed={animations.length === 0}
      accessory={
        <DropdownMenu
          align="end"
          trigger={
            <IconButton size="tool" label="Add an animation" blocked={refused}>
              <Icon name="plus" size={15} />
            </IconButton>
          }
        >
          {Object.entries(offers).map(([method, [label, words]]) => (
            <MenuItem
              key={method}
              title={words}
              onClick={() => {
                // The method is reported and not the label, so "Bring in" is tracked as "Add from
                // animation".
                trackPanelControl('button', `Add ${method} animation`);
                void edits.onAddAnimation(method);
              }}
            >
              {label}
            </MenuItem>
          ))}
        </DropdownMenu>
      }
    >
      {animations.length === 0 ? (
        <p className="text-ink-3">It stands still. Press + to bring it in, take it out or move it.</p>
      ) : (
        <ol>
          {animations
            .toSorted((one, other) => (one.start ?? 0) - (other.start ?? 0))
            .map((animation) => (
              // With its first keyframe an animation gets another name, and stays open.
              <AnimationCard key={idWithKeyframes(animation.id)} animation={animation} startsOpen={false} />
            ))}
        </ol>
      )}
      <div className="mt-1.5">
        <GestureRecordButton
          recording={seconds !== null}
          duration={seconds ?? undefined}
          combo={record}
          onTrack={trackPanelControl}
          onToggle={() => toggleRecording(film)}
        />
      </div>
    </FoldingSection>
  );
}
