/*
 * Lets a person press an empty spot of the timeline and make media there from words, or ask the
 * agent. Slots keeps the one chosen slot: the pointer hook reports what is hovered and opened, the
 * hover hint shows until a slot is set, and OpenSlot then draws a ghost clip with the words bar
 * anchored to it. Closing sets the slot back to null, which brings the hover back. Landings lies
 * in the same layer and can open a slot again for media that failed.
 */
import { useCallback, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { useCreationKinds } from '../../making/creationHistory.ts';
import { makeInSlot } from '../../making/landings.ts';
import { lengthIn, setLength, wordsDraft } from '../../making/wordsDraft.ts';
import { WordsPopover } from '../../making/WordsPopover.tsx';
import { useFilm, useFilmState, usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { toolOverTimeline } from '../../studio/store/toolsSlice.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import { useDragPreview } from '../view/dragPreview.ts';
import { Landings } from './Landings.tsx';
import { placeOf, type Slot, slotAt } from './slotAt.ts';
import { SlotHover } from './SlotHover.tsx';
import { SlotLengthHandle } from './SlotLengthHandle.tsx';
import { slotBox } from './slotBox.ts';
import { SlotPrompt } from './SlotPrompt.tsx';
import { useSlotPointer } from './useSlotPointer.ts';

/** Empty places of the timeline: media are made there from words, or the agent is asked for something. */
export function MakingSlots({ layout }: { layout: TrackLayout }) {
  const film = useFilm();
  const canMake = useCreationKinds().length > 0;
  // An agent counts as available only when an engine is in use for this very project.
  const canAsk = useAgentChoice((choice) => engineInUse(choice, film.path) !== undefined);
  const inScene = useFilmState(({ scene }) => scene !== null);
  // Either ability is enough to show the slots, but while a scene is open there are none.
  return (canMake || canAsk) && !inScene ? <Slots layout={layout} canMake={canMake} canAsk={canAsk} /> : null;
}

interface SlotsProps {
  layout: TrackLayout;
  canMake: boolean;
  canAsk: boolean;
}

/**
 * The layer itself lets pointer events through to the timeline below; its ref is what the pointer
 * hook works with.
 */
function Slots({ canAsk, canMake, layout }: SlotsProps) {
  const film = useFilm();
  const [slot, setSlot] = useState<Slot | null>(null);
  const locked = useFilmState(({ locks }) => locks.timelineLocked);
  const isDragging = useDragPreview(({ clips }) => clips.size > 0);
  const hasTool = useStudio((studio) => studio.activeTool !== 'select' || toolOverTimeline(studio) !== 'select');
  const duration = usePlayer((player) => player.duration);
  const layer = useRef<HTMLDivElement>(null);
  // Hovering rests while an edit is barred, a clip is dragged, another tool is in hand, a slot is
  // already open or there are no rows to point at.
  const isQuiet = locked || isDragging || hasTool || slot !== null || layout.rows.length === 0;
  const hovered = useSlotPointer(layer, {
    isQuiet,
    onOpen(wanted) {
      const draft = wordsDraft(film.path);
      // Music is picked for a sound slot only when the draft is empty, so words already begun keep
      // the kind they were written for.
      if (wanted.sound && draft.store.getState().prompt === '') draft.pick('music');
      setSlot(wanted);
    },
  });

  return (
    <div ref={layer} data-making-slots className="pointer-events-none absolute inset-y-0 right-0 left-(--headers) z-2">
      {!isQuiet && <SlotHover slot={hovered} layout={layout} canMake={canMake} />}
      <Landings
        layout={layout}
        onReword={({ insertRow, seconds = 0, start, track }) => {
          const { rows } = layout;
          // The middle of the old place is probed, not its edge: a start of 4 s with 6 s of length
          // asks at 7 s. A place that was to open a new row skips the search and goes straight to
          // the row after the last.
          const gap = insertRow === undefined ? slotAt(rows, track, start + seconds / 2, duration) : null;
          // Something else may stand there by now.
          setSlot(gap ?? slotAt(rows, rows.length, start, duration));
        }}
      />
      {slot && <OpenSlot slot={slot} layout={layout} canMake={canMake} canAsk={canAsk} onClose={() => setSlot(null)} />}
    </div>
  );
}

/**
 * The asked state decides what is shown: undefined means the words bar with its length handle, and
 * a string, even an empty one, means the prompt to the agent. Where nothing can be made it begins
 * with the empty string, so the prompt is there from the start.
 */
function OpenSlot({ canAsk, canMake, layout, onClose, slot }: SlotsProps & { slot: Slot; onClose: () => void }) {
  const film = useFilm();
  const { room } = slot;
  // The length lives in the project's draft and is fitted to the slot's room, so dragging the
  // handle changes the draft and the ghost follows.
  const seconds = useStore(wordsDraft(film.path).store, (draft) => lengthIn(draft, room));
  /** The agent is asked, with what was begun to be said. */
  const [asked, setAsked] = useState(canMake ? undefined : '');
  // The bar stays where it has opened while the length changes.
  const [anchor, setAnchor] = useState<DOMRect>();
  // The callback has to stay the same between renders, because React calls a new ref function
  // again and the ghost would be measured anew with its changed width. The bar appears one render
  // after the ghost, once there is a box to anchor it to.
  const measure = useCallback((ghost: HTMLElement | null) => {
    if (ghost) setAnchor(ghost.getBoundingClientRect());
  }, []);
  return (
    <>
      <div
        ref={measure}
        data-slot-ghost
        className="timeline-slot-ghost absolute grid place-items-center rounded-clip border-[1.5px] border-dashed border-accent-line bg-accent-soft text-micro font-strong text-accent-ink"
        style={slotBox(layout, slot, seconds)}
      >
        {asked === undefined && (
          <>
            <span className="figures overflow-hidden whitespace-nowrap">{Number(seconds.toFixed(1))} s</span>
            <SlotLengthHandle
              start={slot.start}
              seconds={seconds}
              onLength={(wanted) => setLength(film.path, wanted, room)}
            />
          </>
        )}
      </div>
      {anchor && (
        <WordsPopover
          open
          onOpenChange={(open) => !open && onClose()}
          anchor={{ getBoundingClientRect: () => anchor }}
          side="top"
          finalFocus={false}
          aria-label={`Make media for ${slot.label}`}
          width="w-[480px]"
          bar={{
            project: film,
            label: `Add on ${slot.label}`,
            room,
            // The row is worked out when the making starts, since it depends on the kind that was
            // chosen, and the seconds are those the ghost shows.
            onMake: (ask, id) => makeInSlot(film.path, ask, { ...placeOf(slot, ask.kind, layout.rows), seconds, id }),
            ...(canAsk && { onAsk: setAsked }),
            onClose,
          }}
        >
          {asked !== undefined && (
            <SlotPrompt slot={slot} row={placeOf(slot, 'video', layout.rows).track} words={asked} onClose={onClose} />
          )}
        </WordsPopover>
      )}
    </>
  );
}
