import { statfs } from 'node:fs/promises';
import { homedir } from 'node:os';

import type { StepResult } from './setupWords.ts';

/** What an agent's program takes, with what its installer unpacks on the way. */
const neededBytes = 1e9;

/** Free bytes where agents are installed; nothing where that cannot be told. */
export async function freeForInstalls(): Promise<number | undefined> {
  const room = await statfs(homedir()).catch(() => undefined);
  return room && room.bavail * room.bsize;
}

export const isTooLittle = (free: number | undefined): free is number => free !== undefined && free < neededBytes;

/** Also for a disk that fills up while the installer works. */
export function noRoom(label: string, free: number | undefined): StepResult {
  const place = process.platform === 'win32' ? homedir().slice(0, 2) : homedir();
  const megabytes = free === undefined ? undefined : Math.floor(free / 1e6);
  const left = megabytes === undefined ? ' free there' : ` and only ${megabytes} MB is free there`;
  return {
    ok: false,
    outcome: 'disk-full',
    noRoom: true,
    message: `There isn't room to install ${label} on ${place}. It needs about ${neededBytes / 1e9} GB${left}. Free up some space, then try again.`,
    ...(megabytes !== undefined && { facts: { free_mb: megabytes } }),
  };
}
