/*
 * The timeline's overflow menu: what is shown, how far it is zoomed, and how the editing tools
 * behave. It holds no state of its own; each checkbox reflects a store or a prop and writes
 * straight back to it. Thumbnails and meters belong to the dock's store, tools to the studio
 * store, and whether the rows are open to the parent. The last item opens the shortcut sheet,
 * which is rendered beside the menu and anchored to the same button.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { CheckboxMenuItem } from '@vantora/kit/popups/CheckboxMenuItem.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useRef } from 'react';
import { useKeyLabel } from '../../frame/personKeys.ts';
import { track } from '../../frame/reports.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useTimelineDock } from '../../studio/layout/timelineDock.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { spansOf } from '../../studio/tracks/gaps.ts';
import { fittingScale, pixelsPerSecond, useScale } from '../../studio/tracks/timelineScale.ts';
import { zoomToRange } from '../view/zoomToRange.ts';
import { ShortcutSheet, useShortcutSheet } from './ShortcutSheet.tsx';

/**
 * A controlled pair: the parent keeps the state, and the menu only reports the wish to change it.
 */
interface TimelineOptionsProps {
  /** The rows are in sight. */
  open: boolean;
  onOpen: (open: boolean) => void;
}

/** What the timeline shows, and how its tools work. */
export function TimelineOptions({ open, onOpen }: TimelineOptionsProps) {
  const keyLabel = useKeyLabel();
  // Shared with `ShortcutSheet` as its anchor, so the sheet opens where the menu was. It has to
  // point at the button, which stays when the menu closes.
  const button = useRef<HTMLButtonElement>(null);
  const { meters, thumbnails } = useTimelineDock();
  // Called without a selector, so any change in the studio store renders this component again.
  const { activeTool, setTool, rippleEditEnabled, setRippleEdit, autoKeyframeEnabled, setAutoKeyframe } = useStudio();
  // Makes a change handler for one option. The option's name doubles as the key in the dock's
  // store, and `setState` merges, so the other option keeps its value.
  const show = (option: 'meters' | 'thumbnails') => (on: boolean) => {
    track(`timeline_option:${option}`);
    useTimelineDock.setState({ [option]: on });
  };
  // The sheet is a sibling of the menu and not inside it, so it does not go away with the menu's
  // content.
  return (
    <>
      <DropdownMenu
        align="end"
        side="top"
        trigger={
          <IconButton ref={button} label="More timeline options">
            <Icon name="more" />
          </IconButton>
        }
      >
        <CheckboxMenuItem checked={thumbnails} onCheckedChange={show('thumbnails')}>
          Thumbnails
        </CheckboxMenuItem>
        <CheckboxMenuItem checked={meters} onCheckedChange={show('meters')}>
          Audio meters
        </CheckboxMenuItem>
        <CheckboxMenuItem checked={open} onCheckedChange={onOpen}>
          Show the timeline
        </CheckboxMenuItem>
        <MenuSeparator />
        <ZoomToChosen />
        <ZoomLevel />
        <MenuSeparator />
        <CheckboxMenuItem checked={activeTool === 'razor'} onCheckedChange={(on) => setTool(on ? 'razor' : 'select')}>
          Razor
        </CheckboxMenuItem>
        <CheckboxMenuItem checked={rippleEditEnabled} onCheckedChange={setRippleEdit}>
          Close gaps after a trim
        </CheckboxMenuItem>
        <CheckboxMenuItem checked={autoKeyframeEnabled} onCheckedChange={setAutoKeyframe}>
          Keyframes on drag
        </CheckboxMenuItem>
        <MenuSeparator />
        <MenuItem shortcut={keyLabel('shortcuts')} onClick={() => useShortcutSheet.setState({ open: true })}>
          Shortcuts and tools
        </MenuItem>
      </DropdownMenu>
      <ShortcutSheet anchor={button} />
    </>
  );
}

/** In per cent of the scale at which the whole film is in sight. */
function ZoomLevel() {
  // The length of the film, which both scales in the next line depend on.
  const duration = usePlayer((player) => player.duration);
  // At 100% the whole film just fits. If fitting takes 20 pixels per second and the view now has
  // 50, the level is 2.5 and the item reads 250%.
  const level = useScale((scale) => pixelsPerSecond(scale, duration) / fittingScale(scale.width, duration));
  // Disabled because it only tells the level and does nothing when pressed.
  return (
    <MenuItem disabled shortcut={`${Math.round(level * 100)}%`}>
      Zoom
    </MenuItem>
  );
}

/** The view fills with what is chosen: a stretch, or clips. */
function ZoomToChosen() {
  // Handed on to `zoomToRange` together with the two ends.
  const duration = usePlayer((player) => player.duration);
  // A reading taken at render time, which does not subscribe this item to the store.
  const { elements, selectedElementIds, rangeSelection } = useStudio.getState();
  // A chosen stretch goes before chosen clips; the clips count only where there is no stretch.
  const spans = rangeSelection
    ? [rangeSelection]
    : spansOf(elements.filter((clip) => selectedElementIds.has(keyOf(clip))));
  // From the start of the first span to the end of the last, with whatever lies between: spans of
  // 2 to 4 and 7 to 9 seconds zoom to 2 to 9. A single span is both first and last. With none both
  // are undefined, and the item is disabled, which is what lets the click handler assert that they
  // exist.
  const [first, last] = [spans[0], spans.at(-1)];
  return (
    <MenuItem disabled={!first} onClick={() => void zoomToRange(first!.start, last!.end, { duration })}>
      {rangeSelection ? 'Zoom to the chosen stretch' : 'Zoom to selected clips'}
    </MenuItem>
  );
}
