import type { DiskRefusal } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { RenderFormat } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { Folder, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { stat, statfs } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname } from 'node:path';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { diskName } from './diskName.ts';

/**
 * Pictures pass from the browser to the encoder through a few reused slots, so a render needs the same small room
 * whatever its length; only the film itself grows.
 */
export const TEMPORARY_BYTES = 600e6;

/** Left free on every disk: systems misbehave on a full one. */
export const DISK_FLOOR = 200e6;

/** Bits that one pixel of one frame takes at most in ordinary films. All but ProRes lie there twice while their sound joins them. */
const bitsPerPixel: Record<RenderFormat, number> = { mp4: 2 * 0.15, webm: 2 * 0.1, mov: 3.6 };

export interface Place {
  folder: Folder;
  need: number;
  /** The film is written here. */
  onOutput: boolean;
}

/** The mix, before and after it is levelled. */
const soundBytesPerSecond = 48_000 * 2 * (4 + 2);

/** The most that is likely to lie beside the film while it is made. */
export function outputBytes(format: RenderFormat, film: Size & { seconds: Seconds }, framesPerSecond: number): number {
  return film.seconds * ((film.width * film.height * framesPerSecond * bitsPerPixel[format]) / 8 + soundBytesPerSecond);
}

/** The first disk that has too little room for all that it must take; nothing when all have enough. */
export async function findShortage(places: readonly Place[], freeAt = freeBytesAt): Promise<DiskRefusal | undefined> {
  const disks = new Map<unknown, Place>();
  for (const place of places) {
    const disk = await diskOf(place.folder);
    const known = disks.get(disk);
    const need = place.need + (known?.need ?? 0);
    disks.set(disk, known?.onOutput ? { ...known, need } : { ...place, need });
  }
  for (const { folder, need, onOutput } of disks.values()) {
    const free = await freeAt(folder).catch(() => undefined);
    const more = free === undefined ? 0 : Math.ceil(need + DISK_FLOOR - free);
    if (more <= 0) continue;
    const otherFolder = onOutput ? ' or choose another folder' : '';
    const disk = await diskName(folder);
    const message = `There isn't enough room on ${disk} to export. ${fileSize(more, Math.ceil)} more is needed. Free up space${otherFolder}, then export again.`;
    return { message, more, disk, folder, onOutput };
  }
  return undefined;
}

/** What is free on the disk that holds the folder, or will hold it. */
export async function freeBytesAt(folder: Folder): Promise<number> {
  const { bavail, bsize } = await atNearest(folder, (path) => statfs(path));
  return bavail * bsize;
}

export async function diskOf(folder: Folder): Promise<number | undefined> {
  return atNearest(folder, (path) => stat(path)).then(
    ({ dev }) => dev,
    () => undefined,
  );
}

/** "system": the disk of the person's own files. */
export type VolumeKind = 'system' | 'network' | 'other';

/** NFS, SMB, CIFS and SMB2, as Linux numbers them. */
const networkTypes = [0x6969, 0x517b, 0xff534d42, 0xfe534d42];

export async function volumeKind(folder: Folder): Promise<VolumeKind> {
  const type = process.platform === 'linux' ? (await statfs(folder).catch(() => undefined))?.type : undefined;
  if (folder.startsWith('\\\\') || networkTypes.includes(type ?? 0)) return 'network';
  return (await diskOf(folder)) === (await diskOf(homedir())) ? 'system' : 'other';
}

async function atNearest<Facts>(folder: Folder, read: (folder: Folder) => Promise<Facts>): Promise<Facts> {
  try {
    return await read(folder);
  } catch (failure) {
    const parent = dirname(folder);
    if (codeOf(failure) !== 'ENOENT' || parent === folder) throw failure;
    return atNearest(parent, read);
  }
}
