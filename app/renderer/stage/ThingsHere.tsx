/*
 * Builds a submenu of the things stacked at one point of the stage and selects the one picked. The
 * stack is read asynchronously whenever the point or film changes, and the entry matching the
 * current stage selection is marked.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { Submenu } from '@vantora/kit/popups/Submenu.tsx';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import type { Found } from '../studio/layers/selectElement.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { isGround, stackAt } from './walkDown.ts';

/**
 * The cut comes after the filter, so grounds that are left out do not use up places.
 */
const MOST = 12;

/** All that lies under the pointer, the front first: also what cannot be pressed, since something hides it. */
export function ThingsHere({ at }: { at: Point }) {
  const film = useFilm();
  const chosen = useStudio(({ stageSelection }) => stageSelection?.handle ?? '');
  const [things, setThings] = useState<readonly Found[]>([]);
  useEffect(() => {
    // A reply for an earlier point can arrive after a newer one; this flag makes it drop its
    // result.
    let late = false;
    stackAt(film, at).then(
      (all) => late || setThings(all.filter((one) => one.clip || !isGround(one, film)).slice(0, MOST)),
      (failure: unknown) => console.warn('[things here]', failure),
    );
    return () => {
      late = true;
    };
  }, [at, film]);
  // With fewer than two things there is nothing to choose between; this also holds until the first
  // reply.
  return (
    <Submenu icon={<Icon name="layers" />} label="Choose here" disabled={things.length < 2}>
      <MenuRadioGroup
        value={chosen}
        options={things.map(({ selection }) => ({
          value: selection.handle,
          label: <span className="max-w-60 truncate">{selection.label}</span>,
        }))}
        onChange={(handle) => {
          // The options are built from `things`, so the handle is found there. A thing without a
          // clip is still selected, with null as its timeline key.
          const { clip, selection } = things.find((one) => one.selection.handle === handle)!;
          useStudio.getState().selectOnStage(selection, clip ? keyOf(clip) : null);
        }}
      />
    </Submenu>
  );
}
