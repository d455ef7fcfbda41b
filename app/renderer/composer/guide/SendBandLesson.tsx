/*
 * Shows once, after a row with neither `file` nor `steer` is added to the draft, that changes
 * still wait to be sent. The draft's subscription makes the lesson due; an effect then waits until
 * nothing runs or flies, measures the card and sends the guide to the button, or draws Zibbo here
 * where there is no guide. Landing writes the record that keeps later rows from making it due
 * again. Afterwards a marker can hold the guide's place until the number of rows or the size of
 * the chat changes.
 */
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useFlights } from '../comments/flyToRow.ts';
import { draftOf } from '../draft/draftStore.ts';
import { neighbour } from '../neighbours.ts';
import type { Guide } from '../../frame/hosts/hosts.ts';
import { SendBandMarker } from './SendBandMarker.tsx';
import { GUIDE, sendBandPose } from './sendBandPose.ts';

const record = 'vna-lesson-send-band';
/** The list has its new height by then. */
const settledMs = 100;
/**
 * Counted from the start of the effect, so the wait of `settledMs` and the way to the button are
 * part of it.
 */
const shownMs = 7_000;

/** The first time an edit is put beside the message, Zibbo says once that it has not been sent yet. */
export function SendBandLesson({ project, running }: { project: Folder; running: boolean }) {
  const place = useRef<HTMLSpanElement>(null);
  const [isDue, setDue] = useState(false);
  const [pose, setPose] = useState<ReturnType<typeof sendBandPose>>();
  const isFlying = useFlights(({ flying }) => flying.length > 0);
  /** The lesson has ended with Zibbo on the band, and the rows are as they were then. */
  const [isKept, setKept] = useState(false);
  // Stays the same function over renders: the marker's effect depends on it and would otherwise
  // start again with a new base size.
  const yieldBand = useCallback(() => setKept(false), []);

  useEffect(
    () =>
      draftOf(project).subscribe(({ rows }, before) => {
        const isNew = rows.some(({ file, id, steer }) => !file && !steer && !before.rows.some((row) => row.id === id));
        if (rows.length !== before.rows.length) setKept(false);
        if (rows.length === 0) setDue(false);
        else if (isNew && !localStorage.getItem(record)) setDue(true);
      }),
    [project],
  );

  useEffect(() => {
    const card = place.current!.closest<HTMLElement>('[data-composer]')!;
    const button = card.querySelector<HTMLElement>('[data-agent-face-button]');
    if (!isDue || running || !button) return;
    const end = () => setDue(false);
    button.dataset.zibboSend = '';
    const unmark = () => button.removeAttribute('data-zibbo-send');
    // The button is marked while rows still fly; only measuring and the visit wait for them, as
    // the effect runs again when `isFlying` changes.
    if (isFlying) return unmark;
    // A plain variable, so that the cleanup reads what the landing has set and not the state of an
    // older render.
    let isOnBand = false;
    let visit: ReturnType<Guide['visit']> | undefined;
    const timers = [
      setTimeout(() => {
        const [target, whole] = [button.getBoundingClientRect(), card.getBoundingClientRect()];
        // A chat that is folded away has no room: another edit asks again.
        if (whole.width === 0) return end();
        const free = [...card.querySelectorAll('[data-ability-stack] > *, [aria-haspopup=listbox]')].map(
          (one) => one.getBoundingClientRect().right,
        );
        // The right edge of the rightmost control limits the room. The card's left edge stands in
        // where there is none, since the maximum of nothing would be minus infinity.
        const found = sendBandPose(target, whole, Math.max(...free, whole.left));
        function onLanded() {
          // Written on landing and not before, so a lesson that is cut short can still be given.
          localStorage.setItem(record, 'shown');
          isOnBand = found.onBand;
          setPose(found);
        }
        const stand = { x: found.x, y: found.y, angle: found.angle, size: GUIDE };
        const way = { target: button, keptBy: document.documentElement, trip: true, wayHome: () => null };
        visit = neighbour('guide')?.visit({ ...way, pose: () => stand, onLanded, onAway: end });
        if (!visit) onLanded();
        card.addEventListener('keydown', end);
      }, settledMs),
      setTimeout(end, shownMs),
    ];
    window.addEventListener('resize', end);
    return () => {
      timers.forEach(clearTimeout);
      visit?.end();
      window.removeEventListener('resize', end);
      card.removeEventListener('keydown', end);
      unmark();
      setPose(undefined);
      // After a send the rows are gone, and with them the reason to stay on the band.
      setKept(isOnBand && draftOf(project).getState().rows.length > 0);
      // A lesson that has landed must not start again when `running` or `isFlying` changes. One
      // that has not stays due, and the next run of the effect tries again.
      if (localStorage.getItem(record)) end();
    };
  }, [isDue, isFlying, project, running]);

  return (
    <span ref={place} role="status" className="pointer-events-none absolute">
      {isKept && <SendBandMarker onYield={yieldBand} />}
      {pose && !neighbour('guide') && (
        <span
          className="fixed z-(--layer-floating) transition-opacity starting:opacity-0"
          style={{ left: pose.x, top: pose.y, rotate: `${pose.angle}deg` }}
        >
          <Zibbo size={GUIDE} />
        </span>
      )}
      {pose?.line && (
        <span
          className="fixed z-(--layer-floating) w-max -translate-x-full -translate-y-1/2 rounded-control bg-tip px-2 py-1 text-tool text-balance text-on-tip transition-opacity starting:opacity-0"
          style={{ left: pose.line.right, top: pose.line.middle, maxWidth: Math.min(pose.line.width, 180) }}
        >
          Your changes stack up here. Click to send them.
        </span>
      )}
    </span>
  );
}
