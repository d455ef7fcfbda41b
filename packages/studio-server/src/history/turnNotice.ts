import type { Folder } from '@vantora/studio-contracts/units.ts';
import { removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { isAlive } from '@vantora/system/process/isAlive.ts';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { z } from 'zod';
import { sideFolder } from '../files/projectFiles.ts';

/** Tells other copies of the app that an agent writes here: what it has written so far may be half of something. */
const noticeFile = `${sideFolder}/history-turn.json`;
const noticeShape = z.object({ turn: z.string(), pid: z.number(), host: z.string() });

const readNotice = async (project: Folder) =>
  noticeShape.safeParse(await readJsonOr(join(project, noticeFile), undefined).catch(() => undefined)).data;

export async function noteTurn(project: Folder, turn: string): Promise<void> {
  await writeJsonInside(project, noticeFile, { turn, pid: process.pid, host: hostname() });
}

/** Another copy may have put its own in the place. */
export async function endTurnNotice(project: Folder): Promise<void> {
  const notice = await readNotice(project);
  if (notice?.pid === process.pid && notice.host === hostname()) await removeInside(project, noticeFile);
}

/** One whose program has ended tells nothing any more. */
export async function isTurnOpen(project: Folder): Promise<boolean> {
  const notice = await readNotice(project);
  return notice !== undefined && (notice.host !== hostname() || isAlive(notice.pid));
}
