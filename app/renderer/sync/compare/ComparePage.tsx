/*
 * Shows a project's two versions together for the person to choose between. The compare store says
 * whether a compare is open and for which project; its copies are fetched, two players are paired
 * under one playhead, and the differences between the films fill the rows below. Rows and keys
 * steer the pair, while the bar at the foot drives the choice. Players, pair and choice are made
 * once for a compare, and pair and choice are stopped when it goes.
 */
import { useDialogFocus } from '@vantora/kit/surfaces/useDialogFocus.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { skipSeconds } from '../../player/controls/skipSeconds.ts';
import { stepTimeForKey } from '../../player/controls/stepTime.ts';
import { createPlayer } from '../../player/player.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { createChoice } from './choice.ts';
import { ChoiceBar } from './ChoiceBar.tsx';
import { CompareRoom } from './CompareRoom.tsx';
import { closeCompare, useCompare, type Compared } from './compareStore.ts';
import { DifferenceRows } from './DifferenceRows.tsx';
import { FileLists } from './FileLists.tsx';
import { pairPlayers } from './pairPlayers.ts';
import { useCompareCopies } from './useCompareCopies.ts';
import { useDifferences } from './useDifferences.ts';

/** Two films in one dark room, on one clock: the person looks at both and chooses. */
export function ComparePage() {
  const { path, player } = useFilm();
  const shown = useCompare((state) => state.shown);
  // Leaving the page closes the compare, so it is not found open on the way back.
  useEffect(() => closeCompare, []);
  const isOpen = shown?.project === path;
  // The studio's own film would otherwise play on behind the dialog.
  useEffect(() => {
    if (isOpen) player.pause();
  }, [isOpen, player]);
  // Another pair of versions must not inherit the players or the choice. With latest s2 and
  // conflicts c1 and c2 the key is “s2 c1,c2”, and a change in it builds the compare anew.
  return isOpen && <OpenCompare key={`${shown.latest?.id} ${shown.conflicts.join()}`} shown={shown} />;
}

function OpenCompare({ shown }: { shown: Compared }) {
  const { id } = useFilm();
  const [films] = useState(() => ({ mine: createPlayer(), theirs: createPlayer() }));
  const [pair] = useState(() => pairPlayers(films));
  const [choice] = useState(() => createChoice(shown, closeCompare));
  const { copies, handOver } = useCompareCopies(shown, id);
  const rows = useDifferences(films, id, copies);
  const layer = useRef<HTMLDivElement>(null);
  useDialogFocus({ open: true, onClose: closeCompare, container: layer });
  useEffect(() => {
    // The first button would take the space bar, which plays.
    layer.current!.focus({ preventScroll: true });
    // What opened it went with its panel, so the panel's own button is gone back to.
    return () => document.querySelector<HTMLElement>('.sync-toggle')?.focus();
  }, []);
  useEffect(
    () => () => {
      pair.stop();
      choice.stop();
    },
    [pair, choice],
  );
  // Where both are the same there is nothing to choose.
  const [first] = rows;
  // The films open in the middle of the first difference: a stretch from 4 to 10 gives 7. A
  // playhead that has left 0 is let be, so rows that come or change later do not move the person.
  useEffect(() => {
    if (first && pair.playhead.time() === 0) pair.seek((first.stretch.start + first.stretch.end) / 2);
  }, [first, pair]);
  const theirs = copies.at === 'ready' ? copies.theirs : undefined;
  // The choice is made before the copies are here, so it is told of the other version's snapshot
  // once that arrives.
  useEffect(() => {
    if (theirs) choice.meet(theirs.snapshot);
  }, [choice, theirs]);

  function playFrom(moment: Seconds) {
    pair.seek(moment);
    pair.play();
  }
  function steer(event: KeyboardEvent) {
    // Keys pressed on a button or a row bubble up to here too. They are left alone, so the space
    // bar still presses the button that has the focus.
    if (event.target !== layer.current) return;
    const { duration, playing } = pair.store.getState();
    const time = stepTimeForKey(event, pair.playhead.time(), duration, skipSeconds());
    // Keys that neither play nor step leave before preventDefault and keep what the browser does
    // with them.
    if (event.key !== ' ' && time === null) return;
    event.preventDefault();
    if (time !== null) pair.seek(time);
    else if (playing) pair.pause();
    else pair.play();
  }
  return (
    <div
      onKeyDown={steer}
      ref={layer}
      role="dialog"
      aria-modal
      aria-label="Compare both versions"
      tabIndex={-1}
      className="fixed inset-x-0 top-11 bottom-0 z-(--layer-words) flex flex-col bg-ground px-2.5 pb-3.5 text-ink outline-none"
    >
      <CompareRoom shown={shown} films={films} pair={pair} choice={choice} copies={copies} rows={rows} />
      <div className="min-h-0 flex-1 overflow-y-auto mask-[linear-gradient(#000_calc(100%-16px),transparent)] px-3.5 pt-3 pb-4 text-read [scrollbar-width:none]">
        <DifferenceRows rows={rows} mineId={id} theirsId={theirs?.studioId} onPlay={playFrom} />
        <FileLists copies={copies} rows={rows} />
      </div>
      <ChoiceBar project={shown.project} choice={choice} copies={copies} handOver={handOver} />
    </div>
  );
}
