/*
 * Draws the floating toolbar of the selected element and decides where it stands and how much it
 * holds. The width in sight gives a first layout, which is narrowed after measuring if the strip
 * is still too wide, and the measured width then goes into the placing. The placing also tells on
 * which side the panels open. Within the strip, the tools depend on the tag and the capabilities
 * of the element, and what a narrow layout has no room for is folded into one panel. Crop tools,
 * when given, replace all of these.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { KeyCaps } from '@vantora/kit/marks/KeyCaps.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { useKeyMap } from '../../frame/personKeys.ts';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { useWidth } from '../../frame/useWidth.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { canRetype } from '../../studio/layers/selectElement.ts';
import { useColumnButton } from '../../studio/layout/sideColumn.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { NewBackground } from '../background/NewBackground.tsx';
import { ClipTools } from '../ClipTools.tsx';
import { promptToEdit } from '../prompt/stagePrompt.ts';
import { scaled } from '../turnedBox.ts';
import { useLooks } from '../useLooks.ts';
import { useSight, useStageView } from '../zoom/stageView.ts';
import { BoxStyle } from './BoxStyle.tsx';
import { OpacityRow } from './OpacityRow.tsx';
import { MARGIN, placeStrip, STRIP_HEIGHT, type StripPlace } from './placeStrip.ts';
import { PointToMoveBadge } from './PointToMoveBadge.tsx';
import { RemakeButton } from './RemakeButton.tsx';
import { ReplaceMediaButton } from './ReplaceMediaButton.tsx';
import { TextSpacing, TextStyling, TextTools } from './TextTools.tsx';
import { useObstacles } from './useObstacles.ts';

interface SelectionToolsProps {
  selection: DomEditSelection;
  /** Screen pixels, from the film's corner. */
  box: Box;
  /** Screen pixels for each of the film's. */
  scale: number;
  /** While it is cropped, they stand in the place of the others. */
  cropTools: ReactNode;
}

/** How much of the tools stands in the strip itself; the rest is in a panel of it. */
type Layout = 'full' | 'snug' | 'tight';
/**
 * From widest to narrowest; narrowing takes the next one, so the order matters.
 */
const layouts: Layout[] = ['full', 'snug', 'tight'];

/**
 * The px-1 of the toolbar on each side. The measured element lies inside that padding, so it is
 * added to each measurement.
 */
const PADDING = 4;
/** On both sides of the strip at least. */
const MARGINS = 16;

/** Floats beside the chosen thing and never on it, and makes itself smaller where there is little room. */
export function SelectionTools({ selection, box, scale, cropTools }: SelectionToolsProps) {
  const room = useSight();
  const isNear = useStageView(({ zoomPercent }) => zoomPercent > 100);
  const inner = useRef<HTMLDivElement>(null);
  // Before the first measurement this is the padding alone, 8 pixels, and the strip is kept
  // transparent until it is more.
  const width = useWidth(inner) + 2 * PADDING;
  // A guess from the room alone: 900 pixels give full, 600 snug and 400 tight.
  const first: Layout = room.width >= 860 ? 'full' : room.width >= 420 ? 'snug' : 'tight';
  // Remembers for which room and element the narrowing was found, so that it needs no reset.
  const [narrowed, setNarrowed] = useState<{ of: string; layout: Layout }>();
  // Another element or another room width makes a new key. The old narrowing then no longer
  // counts, and the strip starts from the first guess again, which lets it grow when there is more
  // room.
  const of = `${room.width} ${selection.handle}`;
  const layout = narrowed?.of === of ? narrowed.layout : first;
  // A layout effect runs before the browser paints, so the strip that is too wide is not seen. It
  // goes down one layout at a time and runs again for the new one, ending at tight at the latest.
  // In a room of 900 the limit is 884: contents of 880 make a strip of 888, and full becomes snug.
  useLayoutEffect(() => {
    // As it is drawn now: what was measured may be another layout's.
    const isTooWide = inner.current!.offsetWidth + 2 * PADDING > room.width - MARGINS;
    if (isTooWide && room.width > 0 && layout !== 'tight')
      setNarrowed({ of, layout: layouts[layouts.indexOf(layout) + 1]! });
  }, [width, room.width, layout, of]);

  // Brought to the same screen pixels as the box, since placeStrip weighs the two against each
  // other.
  const obstacles = useObstacles(selection.handle).map((other) => scaled(other, scale));
  // Without a free place the strip is centred: in a room of 900 that begins at 0, a strip of 300
  // stands at 300. At a zoom of 100 percent or less it goes above the film's corner, which takes a
  // negative top. Its panels then open downwards.
  const place: StripPlace = placeStrip({ pick: box, obstacles }, room, width) ?? {
    // What fills the picture leaves no room in it; the row above the film has some in its middle, as long as it is in sight.
    left: room.x + (room.width - width) / 2,
    top: isNear ? room.y + MARGIN : -STRIP_HEIGHT - 3,
    above: false,
  };
  // Pointer presses and double clicks stop here and do not bubble to what lies around the strip.
  // The tools are keyed by the element's handle, so for another selection they are mounted anew
  // and no open panel or other state is carried over.
  return (
    <div
      role="toolbar"
      aria-label={cropTools ? 'Crop presets' : `${selection.label} tools`}
      data-stage-tools
      data-layout={layout}
      className="pointer-events-auto absolute z-2 flex h-8 w-max items-center rounded-panel bg-raised px-1 text-tool text-ink shadow-pop data-unmeasured:opacity-0"
      data-unmeasured={width > 2 * PADDING ? undefined : ''}
      style={{ left: place.left, top: place.top }}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
    >
      <div ref={inner} className="flex w-max items-center">
        {cropTools || (
          <Tools key={selection.handle} selection={selection} layout={layout} side={place.above ? 'top' : 'bottom'} />
        )}
      </div>
    </div>
  );
}

interface ToolsProps {
  selection: DomEditSelection;
  layout: Layout;
  /** Where panels open, so that they do not cover the chosen thing. */
  side: 'top' | 'bottom';
}

/**
 * Sorts the tools by element and layout. Text can have up to three groups, which stand in the
 * strip or in the folding panel but never in both.
 */
function Tools({ selection, layout, side }: ToolsProps) {
  const { promptToEdit: promptKey } = useKeyMap();
  const film = useFilm();
  const looks = useLooks(selection);
  const agent = useAgentChoice((choice) => engineInUse(choice, film.path) !== undefined);
  // The first test keeps a selection without an id from matching an element that has none either.
  const clip = useStudio(({ elements }) => elements.find(({ vnaId }) => vnaId && vnaId === selection.vnaId));
  const { isOpen, blocked, toggle } = useColumnButton('inspector');
  const { canEditStyles } = selection.capabilities;
  // Being text is not enough, as each of the text tools writes styles.
  const isText = canRetype(selection) && canEditStyles;
  const isMedia = selection.tagName === 'img' || selection.tagName === 'video';
  // The same looks and the same block go to all style tools, so they switch off together while the
  // timeline gives a reason against edits.
  const of = { selection, looks, disabled: film.edits.timelineBlockReason() !== null };
  const [isFull, isTight] = [layout === 'full', layout === 'tight'];
  // Text folds in snug and tight, other elements only in tight: a snug picture keeps its own
  // opacity button, a tight one finds opacity in the panel. Either way canEditStyles holds when
  // this is true, which is why the opacity row in that panel has no test of its own.
  const folds = !isFull && (isText || (isTight && canEditStyles));
  return (
    <>
      {agent && !selection.capabilities.canApplyManualOffset && (
        <PointToMoveBadge reason={selection.capabilities.reasonIfDisabled} />
      )}
      <Tooltip
        label={agent ? `Prompt to edit ${selection.label}` : 'Connect an agent, and it makes the change for you'}
        shortcut={showCombo(promptKey)}
      >
        <button
          type="button"
          aria-label={`Prompt to edit ${selection.label}`}
          aria-keyshortcuts={promptKey.toUpperCase()}
          data-prompt-to-edit
          onClick={() => promptToEdit()}
          className={`flex h-tool flex-none items-center gap-1.5 rounded-control px-1 font-medium hover:bg-hover hover:text-ink active:bg-press ${agent ? 'text-ink-2' : 'text-ink-3'}`}
        >
          <Icon name="comment" size={15} />
          {isFull && (
            <>
              Prompt to edit <KeyCaps combo={promptKey} />
            </>
          )}
        </button>
      </Tooltip>
      {isFull && <Line />}
      {isText && !isTight && <TextTools {...of} />}
      {isText && isFull && (
        <>
          <TextStyling {...of} bare />
          <Panel label="Spacing" icon="effects" side={side}>
            <TextSpacing {...of} />
          </Panel>
        </>
      )}
      {isMedia && <ReplaceMediaButton selection={selection} side={side} disabled={of.disabled} />}
      {isMedia && <RemakeButton selection={selection} side={side} disabled={of.disabled} />}
      {selection.tagName === 'video' && <NewBackground selection={selection} side={side} />}
      {selection.tagName === 'video' && clip && (
        <Panel label="Speed, level and fades" icon="speed" side={side} className="w-auto">
          <ClipTools clip={clip} />
        </Panel>
      )}
      {canEditStyles && !folds && (
        <Panel label="Opacity" icon="eye" side={side}>
          <OpacityRow selection={selection} disabled={of.disabled} />
        </Panel>
      )}
      {folds && (
        <Panel
          label={isTight ? 'Edits that do not fit' : 'Weight, alignment, spacing and opacity'}
          icon="effects"
          side={side}
        >
          {isText && isTight && (
            <div className="flex items-center">
              <TextTools {...of} />
            </div>
          )}
          {isText && <TextStyling {...of} />}
          {isText && <TextSpacing {...of} />}
          <OpacityRow selection={selection} disabled={of.disabled} />
        </Panel>
      )}
      {canEditStyles && <BoxStyle {...of} side={side} />}
      <Line />
      <IconButton
        size="tool"
        label="More actions"
        data-folds="inspector"
        on={isOpen}
        blocked={blocked}
        onClick={toggle}
      >
        <Icon name="more" size={15} />
      </IconButton>
    </>
  );
}

const Line = () => <span className="mx-[5px] h-4 w-px flex-none bg-line" />;

/**
 * The trigger takes no disabled state, so a panel can be opened while edits are blocked, and what
 * is in it has to switch itself off. A given className replaces the default and is not added to
 * it: w-auto also drops the column layout.
 */
function Panel({
  label,
  icon,
  side,
  className = 'flex w-[260px] flex-col gap-1',
  children,
}: Pick<ToolsProps, 'side'> & {
  label: string;
  icon: 'effects' | 'eye' | 'speed';
  className?: string;
  children: ReactNode;
}) {
  return (
    <Popover
      side={side}
      aria-label={label}
      className={className}
      trigger={
        <IconButton size="tool" label={label}>
          <Icon name={icon} size={15} />
        </IconButton>
      }
    >
      {children}
    </Popover>
  );
}
