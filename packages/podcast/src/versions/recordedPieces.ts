/*
 * Keeps the record of the pieces that a project's steps have made, and works out from it what
 * holds now. Pieces from outside are checked first, then added under a file lock with the id of
 * their step. Pieces of undone steps are passed over when the record is boiled down to one piece
 * of each kind, and each of those can become a node of the version tree.
 */
import type { RecordedPiece } from '@vantora/studio-contracts/podcast/episode.ts';
import {
  versionPieces,
  type MadePiece,
  type VersionNode,
  type VersionPiece,
} from '@vantora/studio-contracts/podcast/versions.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { z } from 'zod';
import { records } from '../projectPaths.ts';

const recorded = z.object({
  piece: z.enum(versionPieces),
  settings: z.record(z.string(), z.unknown()),
  entryId: z.string(),
  label: z.string().optional(),
  at: z.number(),
});
const record = z.object({ schema: z.literal(1), pieces: z.array(recorded) });

export function checkPiece(given: unknown): MadePiece {
  const { piece, settings, label } = (given ?? {}) as Record<string, unknown>;
  if (!versionPieces.includes(piece as VersionPiece)) throw new Refusal('That is not a piece.');
  if (!z.record(z.string(), z.unknown()).safeParse(settings).success)
    throw new Refusal("A piece's settings are an object.");
  // An empty label is left out, so that asNode falls back on the name of the piece.
  return {
    piece: piece as VersionPiece,
    settings: settings as Record<string, unknown>,
    ...(typeof label === 'string' && label && { label }),
  };
}

export const asNode = ({ piece, settings, label = piece }: MadePiece): Omit<VersionNode, 'id' | 'parent'> => ({
  ...{ piece, settings, label },
  summary: label,
});

/** Every piece that was ever made, in its order; one whose step was undone stays, for a redo brings it back. */
export async function readPieces(project: Folder): Promise<RecordedPiece[]> {
  // A record that is missing, unreadable or of another shape counts as empty; one malformed piece
  // is enough to fail the whole check.
  const found = record.safeParse(await readJsonOr(join(project, records.pieces), undefined).catch(() => undefined));
  return (found.data?.pieces ?? []) as RecordedPiece[];
}

export async function addPieces(project: Folder, pieces: readonly MadePiece[], entryId: string): Promise<void> {
  await withFileLock(join(project, records.pieces), async () => {
    const at = Date.now();
    // Read inside the lock, or two additions at once could each write back a list without the
    // other's pieces.
    const all = [...(await readPieces(project)), ...pieces.map((piece) => ({ ...piece, entryId, at }))];
    await writeJsonInside(project, records.pieces, { schema: 1, pieces: all });
  });
}

/** The pieces in effect: of each the last one whose step stands, where it was first made. */
export function piecesInEffect(all: readonly RecordedPiece[], undone: ReadonlySet<string>): MadePiece[] {
  // A Map keeps a key where it was first set: cap, cut, cap gives the second cap, then the cut.
  // With the first cap's step undone the order is cut, cap.
  const latest = new Map<string, MadePiece>();
  for (const piece of all) if (!undone.has(piece.entryId)) latest.set(piece.piece, piece as MadePiece);
  return [...latest.values()];
}
