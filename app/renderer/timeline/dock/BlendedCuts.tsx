import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

interface BlendedCut {
  key: string;
  start: Seconds;
  duration: Seconds;
}

const isBlendedCut = (fact: Record<string, unknown>): fact is Record<string, unknown> & BlendedCut =>
  typeof fact.key === 'string' && Number.isFinite(fact.start) && Number.isFinite(fact.duration);

/** On the ruler: cuts in a take whose two pictures were blended into one movement. Each can be a plain cut again. */
export function BlendedCuts() {
  const { path, edits } = useFilm();
  // The pictures of blends lie in that folder; most films have none.
  const hasBlends = useStudio(({ elements }) => elements.some(({ src }) => src?.includes('/joins/')));
  const isOn = useFlag('desktop-podcast') && hasBlends;
  const refused = useFilmState(({ locks }) => locks.refused);
  const [cuts, setCuts] = useState<readonly BlendedCut[]>([]);
  useEffect(() => {
    if (!isOn) return;
    let isOver = false;
    const read = () =>
      void desktop.podcast.joins(path).then(
        (facts) => !isOver && setCuts((facts ?? []).filter(isBlendedCut)),
        () => undefined, // no episode was cut here
      );
    read();
    const deaf = desktop.podcast.onChanged(({ projectPath }) => projectPath === path && read());
    return () => {
      isOver = true;
      deaf();
    };
  }, [path, isOn]);

  async function harden(cut: BlendedCut) {
    const answer = await desktop.podcast.unjoin(path, { key: cut.key }).catch((failure: Error) => ({
      ok: false as const,
      error: failure.message,
    }));
    if (answer.ok) setCuts((all) => all.filter((one) => one !== cut));
    else edits.onNotice(answer.error, 'error');
  }

  if (!isOn) return null;
  return cuts.map((cut) => (
    <DropdownMenu
      key={cut.key}
      aria-label="Blended cut"
      trigger={
        <button
          type="button"
          data-podcast-join-mark={cut.key}
          aria-label="Blended cut"
          title="Blended cut"
          className="absolute bottom-0.5 z-2 size-[7px] -translate-x-1/2 rotate-45 bg-accent"
          style={{ left: `calc(var(--pps) * ${cut.start + cut.duration / 2} * 1px)` }}
          onPointerDown={(press) => press.stopPropagation()}
        />
      }
    >
      <MenuItem blocked={refused} onClick={() => void harden(cut)}>
        Make it a plain cut
      </MenuItem>
    </DropdownMenu>
  ));
}
