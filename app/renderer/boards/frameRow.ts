import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { takePointedStill } from '../composer/comments/pointedStill.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import { isEmptyComment } from '../composer/comments/commentDraft.ts';
import { markOf } from '../composer/comments/commentRows.ts';
import type { Film } from '../studio/film.ts';
import { importFiles } from '../studio/saves/importFiles.ts';
import { rowOfFile } from '../composer/staged/stagedEditRow.ts';
import { dropFrameDraft, frameDraftsOf, type FrameDraft } from './frameDraft.ts';
import { BOARD, frameName, type Board, type BoardFrame } from './readBoard.ts';

type OpenFilm = Pick<Film, 'id' | 'path'>;

export const notAdded = 'The drawing could not be added.';

/** In place of the one that was made of the same before. */
const addRow = ({ path }: OpenFilm, row: EditRow) =>
  draftOf(path).setState(({ rows }) => ({ rows: [...rows.filter(({ id }) => id !== row.id), row] }));

/** What moment of the board a picture comes to rest in. */
export const restOf = ({ seconds, start }: BoardFrame): number => start + seconds * 0.75;

/** What was drawn and said about a picture becomes a line of the next request. Until it is one, the draft stays. */
export async function addFrameNote(
  film: OpenFilm,
  { height, width }: Board,
  frame: BoardFrame,
  draft: FrameDraft,
): Promise<void> {
  const { number, title } = frame;
  const { id, point, strokes, words } = draft;
  const drawn = { strokes, ...(point && { point }) };
  const still = await takePointedStill(
    film.id,
    { width, height },
    { ...drawn, time: restOf(frame), scene: { path: BOARD } },
  );
  // An agent is told of it in the pixels of the still.
  const onStill = ([x, y]: [number, number]): [number, number] => [
    Math.round((x / width) * still.width),
    Math.round((y / height) * still.height),
  ];
  const mark = markOf({
    strokes: strokes.map((stroke) => ({ ...stroke, points: stroke.points.map(onStill) })),
    ...(point && { point: onStill(point) }),
  });
  addRow(film, {
    id,
    label: frameName(frame),
    instruction: '',
    target: null,
    frame: { doc: BOARD, number, title },
    still: { ...still, label: `${frameName(frame)} (${BOARD})` },
    wordless: true,
    ...(mark && { mark }),
    ...(words.trim() && { note: words.trim() }),
  });
  // What was added to it meanwhile is still to come.
  if (frameDraftsOf(film.path).getState().drafts.includes(draft)) dropFrameDraft(film.path, draft);
}

/** All that was drawn and said on the board's pictures. */
export async function addFrameNotes(film: OpenFilm, board: Board): Promise<void> {
  const { drafts } = frameDraftsOf(film.path).getState();
  await Promise.all(
    drafts.map(async (draft) => {
      const frame = board.frames[draft.frame - 1];
      if (frame && !isEmptyComment(draft)) await addFrameNote(film, board, frame, draft);
    }),
  );
}

/** Files that were dropped on a picture. */
export async function addFrameFiles(film: OpenFilm, frame: BoardFrame, dropped: readonly File[]): Promise<void> {
  const { files, note } = await importFiles(film.id, dropped);
  for (const path of files)
    addRow(film, {
      ...rowOfFile(path),
      instruction: `Use the file ${path} in frame ${frame.number} of ${BOARD}`,
      frame: { doc: BOARD, number: frame.number, title: frame.title },
    });
  // Others of them may have come in.
  if (note) throw new Error(note);
}

/**
 * The lines of the next request that are about a picture, how many they are, and the newest of them with its kind: a drawing or
 * words say more than a file.
 */
export function notesOn(rows: readonly EditRow[], number: number) {
  const own = rows.filter(({ frame }) => frame?.doc === BOARD && frame.number === number);
  const said = own.findLast(({ file }) => !file);
  const kind = said?.mark?.strokes ? 'drawing' : said ? 'comment' : 'file';
  return { rows: own, count: own.length, kind, newest: said ?? own.at(-1) } as const;
}
