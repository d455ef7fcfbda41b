import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { derivedBoard } from '@vantora/studio-server/files/projectFiles.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { openInside, readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import type { SyncedFile } from '../records.ts';
import { boardText, largestBoardBytes, parseStoryboardBoard, type StoryboardBoard } from './parseStoryboard.ts';

const sourceFile = 'boards/storyboard.md';
const largestStillBytes = 20 * 2 ** 20;

/** The plan as it is written; null for none, and for one that changes while it is read. */
async function readStoryboardSource(project: Folder): Promise<Buffer | null> {
  const named = await unlessMissing(lstat(join(project, sourceFile), { bigint: true }));
  if (!named?.isFile() || named.size > largestBoardBytes) return null;
  const file = await openInside(project, sourceFile);
  try {
    const facts = await file.stat({ bigint: true });
    if (facts.ino !== named.ino || facts.dev !== named.dev || facts.size !== named.size) return null;
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Number(named.size) + 1));
    return bytesRead === Number(named.size) ? buffer.subarray(0, bytesRead) : null;
  } finally {
    await file.close();
  }
}

async function makeBoard(project: Folder): Promise<StoryboardBoard | null> {
  const source = await readStoryboardSource(project);
  return (source && parseStoryboardBoard(source)?.board) ?? null;
}

const stillsOf = ({ frames }: StoryboardBoard) => [...new Set(frames.flatMap(({ still }) => still ?? []))];
const isStillSize = (size: number) => size > 0 && size <= largestStillBytes;

/**
 * Lays the plan beside its source in the form that a review's page shows. An old one never travels with a new plan: where
 * no board can be made, there is none. True when there is one.
 */
export async function writeStoryboardBoard(project: Folder): Promise<boolean> {
  const board = await makeBoard(project);
  const looks = (board ? stillsOf(board) : []).map((path) => unlessMissing(lstat(join(project, path))));
  const stills = await Promise.all(looks);
  try {
    if (!board || !stills.every((facts) => facts?.isFile() && isStillSize(facts.size))) {
      await removeInside(project, derivedBoard);
      return false;
    }
    const there = await unlessMissing(readInside(project, derivedBoard));
    // Written again, it would be a change for everybody who looks at files.
    if (there?.toString('utf8') !== boardText(board))
      await writeInside(project, derivedBoard, boardText(board), { mode: 0o600 });
    return true;
  } catch (failure) {
    if (failure instanceof Refusal) return false; // a folder on the way is a link
    throw failure;
  }
}

/** Whether a version in the cloud holds the plan as it is now, with all that its page shows. */
export async function boardMatchesManifest(project: Folder, files: readonly SyncedFile[]): Promise<boolean> {
  const board = await makeBoard(project);
  const listed = new Map(files.map((file) => [file.path, file]));
  if (!board || !listed.has(FILM_PAGE) || listed.get(sourceFile)?.sha256 !== board.source_sha256) return false;
  const text = boardText(board);
  const kept = listed.get(derivedBoard);
  if (kept?.sha256 !== contentHash(text) || kept.size !== Buffer.byteLength(text)) return false;
  return stillsOf(board).every((path) => isStillSize(listed.get(path)?.size ?? 0));
}
