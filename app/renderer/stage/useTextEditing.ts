import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { PreviewEvents } from '@vantora/studio-contracts/preview/messages.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { areCaptions } from '../studio/layers/selectElement.ts';
import { useStudio } from '../studio/store/studioStore.ts';

export type TypedText = PreviewEvents['text'];

/** The person types into the picture itself. It ends with Enter, Escape or a press anywhere else, and keeps the words. */
export function useTextEditing() {
  const film = useFilm();
  const [editing, setEditing] = useState<DomEditSelection | null>(null);
  const [typed, setTyped] = useState<TypedText | null>(null);
  const letGo = useRef<() => void>(undefined);
  const lift = useRef<string>(undefined);
  /** The press that ends the typing may be one on the bar, which shows another line of captions. */
  const shownAt = useRef(0);

  /** The press that ends the typing may leave the film, which then cannot say any more what was typed. */
  const told = useRef<TypedText>(undefined);

  // Heard from the start: the words are chosen before the frame has answered.
  useEffect(
    () =>
      film.player.on('text', (text) => {
        told.current = text;
        setTyped(text);
      }),
    [film],
  );

  const putBack = useCallback(() => {
    if (lift.current !== undefined) void film.player.link()?.request('release', lift.current);
    lift.current = undefined;
  }, [film]);

  async function begin(selection: DomEditSelection, at?: Point) {
    const link = film.player.link();
    const blocked = film.edits.timelineBlockReason() ?? selection.capabilities.reasonIfDisabled;
    if (blocked !== undefined) return film.edits.onNotice(blocked);
    film.player.pause();
    shownAt.current = film.player.playhead.time();
    // Words on their way would go with the film.
    letGo.current = film.player.hold();
    // Words that something covers, or that are not shown now, are seen while they are typed; hidden ones take no keys.
    lift.current = (await link?.request('reveal', selection.handle))?.token;
    if (await link?.request('text-begin', selection.handle, at)) {
      // Letters that came to the film before it was ready for them would be lost.
      link?.lendFocus(true);
      return setEditing(selection);
    }
    putBack();
    letGo.current();
  }

  const end = useCallback(async () => {
    if (!editing) return;
    setEditing(null);
    setTyped(null);
    const link = film.player.link();
    link?.lendFocus(false);
    putBack();
    const ending = Promise.resolve(link?.request('text-end', true)).then((last) => {
      const answer = last ?? told.current;
      const saving =
        answer &&
        (areCaptions(editing)
          ? film.edits.retypeCaption(editing, answer.html, shownAt.current)
          : film.edits.commitWords(editing, answer.html));
      letGo.current?.();
      return { saving };
    });
    const { saving } = await film.saves.expect(ending);
    await saving;
  }, [film, editing, putBack]);
  useEffect(() => () => letGo.current?.(), []);

  useEffect(() => {
    const { on } = film.player;
    if (!editing) return;
    const { x, y, width, height } = editing.boundingBox;
    const stops = [
      film.saves.beforeSettling(end),
      // Keys that a frame tells of may be its script's invention: they end the typing, and never run a command.
      on('key', ({ key }) => {
        if (key !== 'Shift') void end();
        if (key === 'Escape') useStudio.getState().selectOnStage(null, null);
      }),
      on('ready', () => void end()),
      on('pressed', (point) => {
        const inside = point.x >= x && point.y >= y && point.x <= x + width && point.y <= y + height;
        if (!inside) void end();
      }),
    ];
    const pressed = (event: Event) => {
      if (!(event.target as Element).closest('[data-text-toolbar], [data-kit-popup]')) void end();
    };
    window.addEventListener('pointerdown', pressed, true);
    return () => {
      window.removeEventListener('pointerdown', pressed, true);
      for (const stop of stops) stop();
    };
  }, [film, editing, end]);

  return { editing, typed, begin };
}
