import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { useMemo } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

/** On the ruler: cuts in a take whose two pictures were blended into one movement. Each can be a plain cut again. */
export function BlendedCuts() {
  const { edits, path } = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const elements = useStudio((state) => state.elements);
  // The pictures of blends lie in that folder.
  const blends = useMemo(() => elements.filter(({ src }) => src && pathOfFile(src)?.startsWith('joins/')), [elements]);
  /** An episode remembers it, so that the cut stays plain when it is made anew. */
  const makePlain = async (blend: (typeof blends)[number]) => {
    const key = /([^/]+)\.mp4$/.exec(pathOfFile(blend.src!) ?? '')?.[1] ?? '';
    const made = await desktop.podcast.unjoin(path, key).catch(() => undefined);
    if (!made?.ok) await edits.onDeleteElementOnly(blend);
  };
  return blends.map((blend) => (
    <DropdownMenu
      key={keyOf(blend)}
      aria-label="Blended cut"
      trigger={
        <button
          type="button"
          aria-label="Blended cut"
          title="Blended cut"
          className="absolute bottom-0.5 z-2 size-[7px] -translate-x-1/2 rotate-45 bg-accent"
          style={{ left: `calc(var(--pps) * ${blend.start + blend.duration / 2} * 1px)` }}
          onPointerDown={(press) => press.stopPropagation()}
        />
      }
    >
      <MenuItem blocked={refused} onClick={() => void makePlain(blend)}>
        Make it a plain cut
      </MenuItem>
    </DropdownMenu>
  ));
}
