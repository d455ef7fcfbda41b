import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { noticeChannel } from '../../../frame/notices/noticeStore.ts';
import { noteError, track } from '../../../frame/reports.ts';
import { blockPlace } from '../../../studio/edits/blockPlace.ts';
import { useFilm } from '../../../studio/FilmContext.ts';
import { useLookedAt } from '../../../studio/store/lookedAt.ts';
import { useStudio } from '../../../studio/store/studioStore.ts';
import { putItemIntoChat, useItemsInChat } from '../lookIntoChat.ts';
import type { Piece } from './useBlockCatalog.ts';

/** Milliseconds: a pointer on its way over the shelf takes nobody's film away. */
const REST = 150;

const lookAway = () => useLookedAt.setState({ piece: null, place: null, hasFailed: false });

/** Has the preview made anew. */
export function lookAgain(): void {
  const before = useLookedAt.getState();
  flushSync(lookAway);
  useLookedAt.setState({ ...before, hasFailed: false });
}

/** What can be done with the pieces of the catalogue, and which of them is looked at. */
export function usePieces(project: Folder) {
  const film = useFilm();
  const lookedAt = useLookedAt(({ piece }) => piece?.name);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** Where the pointer has gone, the focus still counts. */
  const wanted = useRef<Record<'pointer' | 'focus', Piece | null>>({ pointer: null, focus: null });
  /** What was just added is looked at in the film itself, though the pointer still lies on its tile. */
  const added = useRef<string>(undefined);
  const adding = useRef(new Map<string, Promise<void>>());
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      lookAway();
    },
    [],
  );

  const placeOf = (piece: Piece) =>
    piece.type === 'block' ? blockPlace(useStudio.getState().elements, piece, film.player.playhead.time()) : null;

  async function bringIn({ name, title }: Piece, start: Seconds) {
    const saved = await film.edits.onBlockDrop(name, { start });
    if (saved.status !== 'saved') return;
    track(`catalog_item_added:${name}`);
    const step = (await desktop.agent.historySteps(project)).at(-1);
    const { showNotice } = noticeChannel('editor');
    const undo = async (dismiss: () => void) => {
      dismiss();
      const undone = await desktop.agent.undoChange(project, step!.id);
      if (!undone.ok) showNotice(undone.reason, 'error');
    };
    const told = `${title} stands at ${filmTime(start)}.`;
    showNotice(told, 'info', step ? { label: 'Undo', run: undo } : null, { distinct: true });
  }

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
      timer.current = setTimeout(() => useLookedAt.setState({ piece, place: placeOf(piece), hasFailed: false }), REST);
    },

    /** One after another, so that each one's step is the last; a second press of the same adds nothing more. */
    add(piece: Piece) {
      const { current: all } = adding;
      if (all.has(piece.name)) return;
      clearTimeout(timer.current);
      added.current = piece.name;
      wanted.current = { pointer: null, focus: null };
      const { start } = placeOf(piece)!;
      lookAway();
      const turn = Promise.all(all.values())
        .then(() => bringIn(piece, start))
        .catch((failure: unknown) => noteError(failure, 'catalogue'))
        .finally(() => all.delete(piece.name));
      all.set(piece.name, turn);
    },

    useInChat(piece: Piece) {
      lookAway();
      putItemIntoChat(project, piece);
    },
  };
}
