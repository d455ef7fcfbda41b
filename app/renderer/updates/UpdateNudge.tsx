/*
 * Shows a small figure with a speech bubble below the title bar's update place, at most once for
 * each thing it has to say. nudgeOf picks the line from the status and the version already
 * answered, and useIsFree holds it back until the person is undisturbed. A dismissal is kept in
 * two places: in a module variable for this page, and for stages other than 'install' also in
 * local storage.
 */
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { Floating } from '@vantora/kit/popups/Floating.tsx';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import { useDismissOnOutside } from '@vantora/kit/surfaces/useDismissOnOutside.ts';
import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { useEffect, useState, type ComponentProps } from 'react';
import { useView } from '../frame/navigation/viewStore.ts';
import { nudgeKey, nudgeOf } from './nudge.ts';
import { markSeen } from './updateStore.ts';

/**
 * Local storage key for the version whose nudge was last dismissed. It holds a single version, so
 * a newer one replaces it.
 */
const askedPlace = 'vna-update-asked';
const lookAgainMs = 1_000;

/** The newest thing that he has said. It outlives the screen whose top he stands at. */
let dismissed: string | undefined;

/** Zibbo says once why the app is about to restart, or that an update waits. He never talks into something else. */
export function UpdateNudge({
  anchor,
  status,
}: {
  anchor: ComponentProps<typeof Floating>['anchor'];
  status: UpdateStatus;
}) {
  const isCovered = useView(({ settings }) => settings !== null);
  // The value is never read. Setting it draws the component again, which changing the module
  // variable alone would not do.
  const [, setLeft] = useState<string>();
  const askedAbout = localStorage.getItem(askedPlace);
  const nudge = nudgeOf(status, askedAbout);
  const key = nudge && nudgeKey(nudge);
  // Looking begins only when there is something to say and the settings do not cover the place, so
  // no timer runs without need.
  const isFree = useIsFree(key !== undefined && !isCovered);
  // Set only when the waiting version is the one dismissed before. The effect below then reports
  // it as seen again, without showing anything.
  const known = status.state === 'available' && status.version === askedAbout ? askedAbout : undefined;
  useEffect(() => {
    // The main process forgets it with each launch.
    if (known !== undefined) markSeen(known);
  }, [known]);
  // This return has to stay below the hooks, which must run in the same order with each drawing.
  if (!nudge || key === dismissed || isCovered || !isFree) return null;
  function leave() {
    dismissed = key;
    // A dismissed 'install' line is remembered only until the page is loaded anew. The other
    // stages store the version, so they stay quiet after a restart too.
    if (nudge!.stage !== 'install') {
      localStorage.setItem(askedPlace, nudge!.version);
      markSeen(nudge!.version);
    }
    setLeft(key);
  }
  // The wrapper lets the pointer through and only the bubble takes it, so what lies beneath the
  // figure can still be clicked. The key mounts a new bubble for a new line, which plays its
  // entrance again.
  return (
    <Floating
      anchor={anchor}
      side="bottom"
      role="status"
      data-zibbo-update={nudge.stage}
      className="pointer-events-none relative w-[300px] bg-transparent! pt-8 pl-14 shadow-none! in-data-[align=end]:pr-14 in-data-[align=end]:pl-0"
    >
      <Line key={key} onAway={leave}>
        {nudge.line}
      </Line>
      <span className="absolute top-0 left-0 -rotate-24 transition-[translate,opacity] duration-(--time-panel) ease-glide starting:translate-y-24 starting:opacity-0 motion-reduce:transition-none in-data-[align=end]:right-0 in-data-[align=end]:left-auto in-data-[align=end]:rotate-24">
        <Zibbo size={52} />
        {nudge.stage === 'nudge' && <Plaster />}
      </span>
    </Floating>
  );
}

function Line({ children, onAway }: { children: string; onAway: () => void }) {
  const bubble = useDismissOnOutside<HTMLParagraphElement>(onAway);
  return (
    <p
      ref={bubble}
      className="pointer-events-auto rounded-[14px] rounded-tl-clip bg-raised px-[13px] pt-2.5 pb-[11px] text-read text-ink shadow-pop transition-[opacity,scale] delay-(--time-move) ease-land starting:scale-(--popup-scale) starting:opacity-0 in-data-[align=end]:rounded-tl-[14px] in-data-[align=end]:rounded-tr-clip"
    >
      {children}
    </p>
  );
}

/** Over his forehead. */
function Plaster() {
  return (
    <svg aria-hidden viewBox="0 0 22 9" className="absolute top-2 left-[21px] w-[22px] -rotate-58">
      <rect width="22" height="9" rx="4.5" className="fill-plaster" />
      <rect x="7" width="8" height="9" className="fill-agent-eye opacity-25" />
      {[3, 5, 17, 19].map((x, place) => (
        <circle key={x} cx={x} cy={place % 2 ? 6 : 3} r="0.6" className="fill-agent-eye opacity-40" />
      ))}
    </svg>
  );
}

/** Whether no dialog, menu or film over the whole screen has the person's eyes. Looked at until it is so, then no more. */
function useIsFree(isWanted: boolean): boolean {
  // Goes from false to true and never back while mounted: a dialog opened later does not take away
  // a line that already shows.
  const [isFree, setFree] = useState(false);
  useEffect(() => {
    if (!isWanted || isFree) return;
    // An interval does not fire at once, so the earliest answer comes after one second. Setting
    // the state reruns the effect, whose cleanup stops the timer.
    const looking = setInterval(() => {
      if (!keyboardTaken() && !document.fullscreenElement && document.hasFocus()) setFree(true);
    }, lookAgainMs);
    return () => clearInterval(looking);
  }, [isFree, isWanted]);
  return isFree;
}
