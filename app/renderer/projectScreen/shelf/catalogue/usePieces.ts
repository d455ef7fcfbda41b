import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef } from 'react';
import { noticeChannel } from '../../../frame/notices/noticeStore.ts';
import { track } from '../../../frame/reports.ts';
import { blockPlace } from '../../../studio/edits/blockPlace.ts';
import { useFilm } from '../../../studio/FilmContext.ts';
import { useLookedAt } from '../../../studio/store/lookedAt.ts';
import { useStudio } from '../../../studio/store/studioStore.ts';
import { putItemIntoChat, useItemsInChat } from '../lookIntoChat.ts';
import type { Piece } from './useBlockCatalog.ts';

/** Milliseconds: a pointer on its way over the shelf takes nobody's film away. */
const REST = 150;

const lookAway = () => useLookedAt.setState({ piece: null, place: null });

/** What can be done with the pieces of the catalogue, and which of them is looked at. */
export function usePieces(project: Folder) {
  const film = useFilm();
  const lookedAt = useLookedAt(({ piece }) => piece?.name);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** Where the pointer has gone, the focus still counts. */
  const wanted = useRef<Record<'pointer' | 'focus', Piece | null>>({ pointer: null, focus: null });
  /** What was just added is looked at in the film itself, though the pointer still lies on its tile. */
  const added = useRef<string>(undefined);
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      lookAway();
    },
    [],
  );

  const placeOf = (piece: Piece) =>
    piece.type === 'block' ? blockPlace(useStudio.getState().elements, piece, film.player.playhead.time()) : null;

  return {
    lookedAt,
    inChat: useItemsInChat(project),

    look(next: Piece | null, by: 'pointer' | 'focus') {
      if (next && (next.name === added.current || next === wanted.current[by])) return;
      clearTimeout(timer.current);
      if (next) added.current = undefined;
      wanted.current[by] = next;
      const piece = wanted.current.pointer ?? wanted.current.focus;
      if (!piece) return lookAway();
      timer.current = setTimeout(() => useLookedAt.setState({ piece, place: placeOf(piece) }), REST);
    },

    async add(piece: Piece) {
      clearTimeout(timer.current);
      added.current = piece.name;
      wanted.current = { pointer: null, focus: null };
      const { start } = placeOf(piece)!;
      lookAway();
      const saved = await film.edits.onBlockDrop(piece.name, { start });
      if (saved.status !== 'saved') return;
      track(`catalog_item_added:${piece.name}`);
      const step = (await desktop.agent.historySteps(project)).at(-1);
      const { showNotice } = noticeChannel('editor');
      const undo = async (dismiss: () => void) => {
        dismiss();
        const undone = await desktop.agent.undoChange(project, step!.id);
        if (!undone.ok) showNotice(undone.reason, 'error');
      };
      const told = `${piece.title} stands at ${filmTime(start)}.`;
      showNotice(told, 'info', step ? { label: 'Undo', run: undo } : null, { distinct: true });
    },

    useInChat(piece: Piece) {
      lookAway();
      putItemIntoChat(project, piece);
    },
  };
}
