/*
 * Offers the transitions for one seam as tiles, with a field for the length and a form that passes
 * a wish on to an agent. Tiles, field and button write at once through `onSetTransition`, and with
 * the right clip, as a transition belongs to the clip that comes in. Which picker is open is kept
 * in the shared store of `openPicker.ts`; scrolling, sending the form and unmounting clear it
 * there.
 */
import { TRANSITIONS, type TransitionName } from '@vantora/core/transitions/transitions.data.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { track } from '../../frame/reports.ts';
import { keyOf } from '../../studio/clipKey.ts';
import type { Film } from '../../studio/film.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { Seam } from '../../studio/tracks/seams.ts';
import { timelineViewport } from '../view/timelineGeometry.ts';
import { askForTransition, selectorOf } from './askForTransition.ts';
import { closePicker, leavePicker } from './openPicker.ts';
import { TransitionTile } from './TransitionTile.tsx';

/**
 * `Object.keys` gives plain strings, hence the cast. The order of the table is the order of the
 * tiles.
 */
const names = Object.keys(TRANSITIONS) as TransitionName[];
/** Where a film has another one already, its length is kept. Seconds. */
const USUAL = 0.8;
/** Pixels. */
const WIDTH = 192;

/** Transitions between two clips, each shown on their own pictures. A press puts it into the film. */
export function TransitionPicker({ seam }: { seam: Seam }) {
  const film = useFilm();
  const { edits } = film;
  const pictures = picturesOf(film, seam);
  const { left, right, transition, longest } = seam;
  // Another transition takes over the length of the present one, cut to what the seam allows: 1.2
  // s stays 1.2 s where `longest` is 2, and without a transition a `longest` of 0.5 turns the
  // usual 0.8 into 0.5.
  const seconds = Math.min(transition?.seconds ?? USUAL, longest);
  const key = keyOf(right);
  // Whoever scrolls has turned to something else, and the clips would leave from under it.
  useEffect(() => {
    const viewport = timelineViewport();
    // Scroll events of an element do not bubble, so the viewport itself is listened to.
    viewport?.addEventListener('scroll', closePicker, { passive: true });
    return () => {
      viewport?.removeEventListener('scroll', closePicker);
      // Clears the store only while it still names this seam. A plain `closePicker` would shut the
      // picker of another seam whose opening made this one go.
      leavePicker(key);
    };
  }, [key]);
  return (
    <div className="flex w-[268px] flex-col gap-2.5">
      <b className="truncate font-title">
        From {left.label} to {right.label}
      </b>
      <div className="grid grid-cols-3 gap-x-2 gap-y-2.5">
        {names.map((name) => (
          <TransitionTile
            key={name}
            name={name}
            pictures={pictures}
            chosen={transition?.name === name}
            onPick={() => {
              track(`transition_asked:${name}`);
              // Sets a first transition or replaces the present one; the picker stays open, so
              // that several can be tried in turn.
              void edits.onSetTransition(right, { name, seconds });
            }}
          />
        ))}
      </div>
      {transition && (
        <div className="flex items-center gap-2">
          <NumberField
            label="Length"
            value={transition.seconds}
            unit=" s"
            min={0.1}
            max={longest}
            step={0.1}
            className="flex-1"
            onCommit={(wanted) => void edits.onSetTransition(right, { name: transition.name, seconds: wanted })}
          />
          <Button kind="line" onClick={() => void edits.onSetTransition(right, null)}>
            Remove
          </Button>
        </div>
      )}
      <AskForAnother seam={seam} />
    </div>
  );
}

/** What none of them does, an agent builds. */
function AskForAnother({ seam }: { seam: Seam }) {
  const { path } = useFilm();
  const [words, setWords] = useState('');
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        if (words.trim() === '') return;
        // The popover goes before the answer is there. The request has all it needs in its
        // arguments, and its failures are told in the editor's notices, not in this form.
        closePicker();
        void askForTransition(path, seam, words, noticeChannel('editor').showNotice);
      }}
    >
      <input
        aria-label="Ask an agent for another transition"
        placeholder="Or ask for another: “the boat sails across”"
        maxLength={400}
        value={words}
        onChange={({ target }) => setWords(target.value)}
        className="h-control w-full rounded-control bg-field px-2.5 text-tool placeholder:text-ink-3"
      />
    </form>
  );
}

/** The last picture of the one clip and the first of the other, each without what lies over it. */
function picturesOf({ id, store }: Film, { left, right, time }: Seam): [string, string] {
  // Inside an opened scene the pictures come from the page of that scene, else from that of the
  // whole film.
  const page = store.getState().scene?.path ?? FILM_PAGE;
  const pictureOf = (clip: TimelineElement, at: Seconds) => {
    const selector = selectorOf(clip);
    return projectAddress(id, 'thumbnail', page, { t: at.toFixed(2), w: WIDTH, ...(selector && { selector }) });
  };
  // A seam at 4 s before a clip of 6 s gives pictures at 3.90 and 5.00. If that clip lasts only 1
  // s, half of it is less than a second, and the picture is taken at 4.50.
  return [pictureOf(left, time - 0.1), pictureOf(right, Math.min(time + 1, time + right.duration / 2))];
}
