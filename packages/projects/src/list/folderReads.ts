import { isWithin } from '@vantora/system/files/unreadable.ts';
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, parse, sep } from 'node:path';

export interface FolderReadLimits {
  /** Reads of one drive at a time. The system has four threads for files: one dead drive must not take them all. */
  atOnce?: number;
  /** After this time a read counts as hanging. */
  longestMs?: number;
  /** How long a drive that hangs is left alone. */
  silenceMs?: number;
}

const mostHanging = 2;

interface Drive {
  running: number;
  hanging: number;
  waiting: (() => void)[];
  silentUntil: number;
}

/**
 * Reads of folders that may lie on a sleeping or unplugged drive, where the system itself waits for minutes. Nothing is
 * answered for a drive that hangs, and the others go on.
 */
export function createFolderReads({ atOnce = 24, longestMs = 5000, silenceMs = 30_000 }: FolderReadLimits = {}) {
  const drives = new Map<string, Drive>();
  const underWay = new Map<string, Promise<unknown>>();

  const driveFor = (path: string) => {
    const name = driveOf(path);
    const drive = drives.get(name) ?? { running: 0, hanging: 0, waiting: [], silentUntil: 0 };
    drives.set(name, drive);
    return { drive, limit: name === '' ? atOnce : 2 };
  };
  const isSilent = ({ hanging, silentUntil }: Drive) => hanging > 0 || Date.now() < silentUntil;
  /** Each drive that hangs holds threads; one more would leave none for the system's own disk. */
  const isBlocked = () => [...drives.values()].filter(({ hanging }) => hanging > 0).length >= mostHanging;

  async function run<Result>(path: string, work: () => Promise<Result>): Promise<Result | null> {
    const { drive, limit } = driveFor(path);
    if (drive.running >= limit) await new Promise<void>((go) => drive.waiting.push(go));
    else drive.running++;
    const next = () => {
      const go = drive.waiting.shift();
      if (go) go();
      else drive.running--;
    };
    if (isSilent(drive) || (driveOf(path) !== '' && isBlocked())) {
      next();
      return null;
    }
    return new Promise((settle, fail) => {
      let late = false;
      const timer = setTimeout(() => {
        late = true;
        drive.hanging++;
        drive.silentUntil = Date.now() + silenceMs;
        next(); // those who wait behind it get their answer: none
        settle(null);
      }, longestMs).unref();
      const end = () => {
        clearTimeout(timer);
        if (!late) next();
        else if (--drive.hanging === 0) drive.silentUntil = 0;
      };
      work().finally(end).then(settle, fail);
    });
  }

  return {
    /** Null while the drive does not answer. Asked twice at once for the same `kind`, a folder is read once. */
    read<Result>(path: string, kind: string, work: () => Promise<Result>): Promise<Result | null> {
      const key = `${kind}\0${path}`;
      const same = underWay.get(key) as Promise<Result | null> | undefined;
      if (same) return same;
      const reading = run(path, work).finally(() => underWay.delete(key));
      underWay.set(key, reading);
      return reading;
    },
    isSilent: (path: string) => isSilent(driveFor(path).drive),
    isBlocked,
  };
}

export type FolderReads = ReturnType<typeof createFolderReads>;

/** Empty for the system's own disk; other drives are letters, servers, or mounted somewhere. */
function driveOf(path: string): string {
  const { root } = parse(path);
  if (process.platform === 'win32') return root === parse(homedir()).root ? '' : root;
  const [, top, second, third] = path.split(sep);
  if (top === 'Volumes' || top === 'mnt') return `${top}/${second}`;
  if (top === 'media') return `${top}/${second}/${third}`;
  if (top === 'run' && second === 'media') return path.split(sep, 5).join(sep);
  if (top === 'net') return dirname(path);
  return farDrives().find((drive) => isWithin(drive, path)) ?? '';
}

const knownMs = 5000;
let known: { at: number; drives: string[] } = { at: -Infinity, drives: [] };

/** Shares can hang in anywhere, also in the home folder. The system's list of them asks none of them. */
function farDrives(): string[] {
  if (process.platform !== 'linux' || performance.now() - known.at < knownMs) return known.drives;
  known = { at: performance.now(), drives: farDrivesIn(readFileSync('/proc/self/mounts', 'utf8')) };
  return known.drives;
}

/** From the system's list of what hangs in where, the innermost first. */
export function farDrivesIn(mounts: string): string[] {
  const far = /^(?:nfs|cifs|smb|fuse\.|9p|afs|ceph|davfs|gluster|autofs)/;
  const drives = mounts
    .split('\n')
    .map((line) => line.split(' '))
    .filter(([, place, type]) => place && far.test(type ?? ''));
  // Blanks and the like are written as numbers.
  const places = drives.map(([, place]) =>
    place!.replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 8))),
  );
  return places.toSorted((one, other) => other.length - one.length);
}
