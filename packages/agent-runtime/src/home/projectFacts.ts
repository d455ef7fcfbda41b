/*
 * Measures how much a folder holds and tells from a path what kind of place it lies in. The two
 * halves are independent. Measuring walks the disk and shares a map of running counts, so that
 * calls made at the same time join one walk. Placing compares strings only; the network mounts it
 * needs are read separately and handed in by the caller.
 */
import type { ProjectFacts } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { lstat, readFile, readdir } from 'node:fs/promises';
import { join, win32 } from 'node:path';

const mostFiles = 50_000;

interface Measure {
  bytes: number;
  files: number;
  /**
   * True as soon as the count reaches the cap, even with exactly that many files; bytes and files
   * are then lower bounds.
   */
  capped: boolean;
}

/**
 * Holds only counts that still run. Each entry goes when its count ends, so a later call measures
 * afresh.
 */
const underWay = new Map<string, Promise<Measure>>();

/** How much a folder holds. Asked twice at once, it is counted once. */
export function measureFolder(folder: string, cap = mostFiles): Promise<Measure> {
  const same = underWay.get(folder);
  if (same) return same;
  const measuring = count(folder, cap).finally(() => underWay.delete(folder));
  underWay.set(folder, measuring);
  return measuring;
}

async function count(root: string, cap: number): Promise<Measure> {
  const total = { bytes: 0, files: 0, capped: false };
  const folders = [root];
  while (folders.length && !total.capped) {
    const folder = folders.pop()!;
    // A folder that cannot be read counts as empty, so one locked folder does not end the whole
    // measure.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) if (entry.isDirectory()) folders.push(join(folder, entry.name));
    // Takes no more than the cap still allows: with a cap of 5 and 3 files counted, a folder of 4
    // adds 2. Symbolic links are neither files nor directories here, so the walk cannot go round
    // in circles.
    const files = entries.filter((entry) => entry.isFile()).slice(0, cap - total.files);
    const sizes = files.map(({ name }) =>
      lstat(join(folder, name)).then(
        ({ size }) => size,
        () => 0,
      ),
    );
    for (const size of await Promise.all(sizes)) total.bytes += size;
    total.files += files.length;
    total.capped = total.files >= cap;
  }
  return total;
}

/** Where other computers' folders hang in; only Linux tells it without asking each of them. */
export async function networkMounts(): Promise<string[]> {
  const table = await readFile('/proc/self/mounts', 'utf8').catch(() => '');
  return table.split('\n').flatMap((line) => {
    // The fields are device, mount point and type. The table writes a space as \040, so
    // /mnt/my\040share becomes "/mnt/my share".
    const [, folder, kind = ''] = line.split(' ');
    return folder && /^(nfs4?|cifs|smb3|9p|fuse\.(sshfs|rclone))$/.test(kind) ? [folder.replaceAll('\\040', ' ')] : [];
  });
}

export interface PlaceFacts {
  platform: string;
  home: string;
  /** Windows: as in "C:". */
  systemDrive?: string;
  networkMounts?: readonly string[];
}

/** What kind of place a folder lies in; `cloud` is the name of the service, where its folder tells it. */
export function placeFor(
  path: string,
  { platform, home, systemDrive = 'C:', networkMounts = [] }: PlaceFacts,
): Pick<ProjectFacts, 'place' | 'cloud'> {
  if (platform === 'win32') {
    if (path.startsWith('\\\\')) return { place: 'network' };
    // The rest of the folder name may follow the service, so "OneDrive - Studio" still gives
    // OneDrive. This comes before the drive test, so a synced folder on D: is cloud, not external.
    const service = /[\\/](OneDrive|Dropbox)[^\\/]*(?=[\\/]|$)/i.exec(path)?.[1];
    if (service) return { place: 'cloud', cloud: service.toLowerCase() === 'dropbox' ? 'Dropbox' : 'OneDrive' };
    const drive = win32.parse(path).root.slice(0, 2);
    return { place: drive && drive.toLowerCase() !== systemDrive.toLowerCase() ? 'external' : 'local' };
  }
  // The slash keeps a sibling such as /VolumesOld from counting as /Volumes.
  const isUnder = (folder: string) => path === folder || path.startsWith(`${folder}/`);
  if (networkMounts.some(isUnder)) return { place: 'network' };
  if (isUnder(`${home}/Library/Mobile Documents`)) return { place: 'icloud' };
  const services = `${home}/Library/CloudStorage`;
  if (isUnder(services)) {
    // "GoogleDrive-someone@example.com"
    const cloud = path.slice(services.length + 1).split(/[-/]/, 1)[0];
    // The folder that holds the services belongs to none of them, so its answer has no cloud name.
    return { place: 'cloud', ...(cloud && { cloud }) };
  }
  return { place: isUnder('/Volumes') ? 'external' : 'local' };
}
