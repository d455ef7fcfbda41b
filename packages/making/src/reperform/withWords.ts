import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ReperformPiece } from './job.ts';
import { secondsOf } from './planFrames.ts';

/** `start`: from the start of the re-performed span. */
export interface Word {
  text: string;
  start: Seconds;
}

/** By the name of a piece. */
export type PieceNotes = Record<string, { moves?: string | undefined; line?: string | undefined }>;

/** What is said in each piece: nothing, where none of the words are. One that has takes stays as they were made. */
export const withWords = (pieces: readonly ReperformPiece[], words: readonly Word[]): ReperformPiece[] =>
  pieces.map((piece) => {
    const [from, to] = [secondsOf(piece.start), secondsOf(piece.end)];
    const said = words.filter(({ start }) => start >= from && start < to).map(({ text }) => text.trim());
    return piece.takes.length || !words.length ? piece : { ...piece, line: said.join(' ') };
  });

/** A note replaces what was known of a piece; an empty line means that nothing is said. */
export const withNotes = (pieces: readonly ReperformPiece[], notes: PieceNotes): ReperformPiece[] =>
  pieces.map((piece) => {
    const { line, moves } = (Object.hasOwn(notes, piece.name) && notes[piece.name]) || {};
    if (piece.takes.length) return piece;
    return { ...piece, ...(moves !== undefined && { moves }), ...(line !== undefined && { line }) };
  });
