/*
 * Lays out the landing page: a row of tabs on top, the chosen way's panel on the left, and on the
 * right either that way's own side or the column of Home. The choice lives in `useStart`, so the
 * tabs write it there and this component reads it back. Parts that have been built stay mounted
 * and are only switched between active and idle, which keeps what a person left in them.
 */
import { useEffect, useRef, useState } from 'react';
import { HomeColumn } from '../column/HomeColumn.tsx';
import { useStart } from '../start/startStore.ts';
import { LandingPart } from './LandingPart.tsx';
import { StartFrom } from './StartFrom.tsx';
import { startWays } from './startWays.tsx';
import { foldTopOnWheel } from './topFold.ts';

/** The ways to begin on the left, one at a time; the films there are on the right. */
export function Landing() {
  const landing = useRef<HTMLElement>(null);
  const chosen = useStart((start) => start.way);
  // An unknown or missing id falls back to the first way, so `startWays` must not be empty.
  const way = startWays.find(({ id }) => id === chosen) ?? startWays[0]!;
  const hasSide = useStart((start) => start.hasReferenceSide) && way.Side !== undefined;
  // The other ways are built only for someone who has asked for one of them.
  const [all, setAll] = useState(false);
  // Set while rendering, so React renders again before it draws the children. The `!all` check
  // ends that loop, and `all` never goes back, so the panels are not unmounted by a return to the
  // first way.
  if (way !== startWays[0] && !all) setAll(true);
  // The answered stop function serves as the effect's cleanup.
  useEffect(() => foldTopOnWheel(landing.current!), []);
  useEffect(() => {
    const page = document.documentElement;
    page.toggleAttribute('data-landing-open', true);
    return () => page.removeAttribute('data-landing-open');
  }, []);
  return (
    <main ref={landing} className="flex min-h-0 flex-1 flex-col [overflow-clip-margin:4px] [overflow-y:clip]">
      <StartFrom way={way.id} />
      <div className="isolate grid min-h-0 flex-1 grid-cols-[minmax(400px,5fr)_7fr] grid-rows-1 gap-9 narrow:grid-cols-[minmax(360px,6fr)_5fr] narrow:gap-[26px]">
        {startWays.map(
          ({ id, name, Panel }) =>
            (all || id === way.id) && (
              <LandingPart key={id} id={id} side="left" active={id === way.id} label={name}>
                {() => <Panel />}
              </LandingPart>
            ),
        )}
        {startWays.map(
          ({ id, Side }) =>
            Side &&
            (all || id === way.id) && (
              <LandingPart key={`${id} side`} id={id} side="right" active={hasSide && id === way.id}>
                {() => <Side />}
              </LandingPart>
            ),
        )}
        <LandingPart id={way.Side ? startWays[0]!.id : way.id} side="right" active={!hasSide}>
          {(live) => <HomeColumn live={live} />}
        </LandingPart>
      </div>
    </main>
  );
}
