import type { ProjectFacts } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { readFile } from 'node:fs/promises';
import { win32 } from 'node:path';

import { type Measure, walkPaths } from '../walk/walkPaths.ts';

const mostFiles = 50_000;
const underWay = new Map<string, Promise<Measure>>();

/** How much a project holds. Asked twice at once, it is counted once. */
export function measureFolder(folder: string): Promise<Measure> {
  const same = underWay.get(folder);
  if (same) return same;
  const measuring = walkPaths([folder], mostFiles)
    .then(([measure]) => measure!)
    .finally(() => underWay.delete(folder));
  underWay.set(folder, measuring);
  return measuring;
}

/** Where other computers' folders hang in; only Linux tells it without asking each of them. */
export async function networkMounts(): Promise<string[]> {
  const table = await readFile('/proc/self/mounts', 'utf8').catch(() => '');
  return table.split('\n').flatMap((line) => {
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
    const service = /[\\/](OneDrive|Dropbox)[^\\/]*(?=[\\/]|$)/i.exec(path)?.[1];
    if (service) return { place: 'cloud', cloud: service.toLowerCase() === 'dropbox' ? 'Dropbox' : 'OneDrive' };
    const drive = win32.parse(path).root.slice(0, 2);
    return { place: drive && drive.toLowerCase() !== systemDrive.toLowerCase() ? 'external' : 'local' };
  }
  const isUnder = (folder: string) => path === folder || path.startsWith(`${folder}/`);
  if (networkMounts.some(isUnder)) return { place: 'network' };
  if (isUnder(`${home}/Library/Mobile Documents`)) return { place: 'icloud' };
  const services = `${home}/Library/CloudStorage`;
  if (isUnder(services)) {
    // "GoogleDrive-someone@example.com"
    const cloud = path.slice(services.length + 1).split(/[-/]/, 1)[0];
    return { place: 'cloud', ...(cloud && { cloud }) };
  }
  return { place: isUnder('/Volumes') ? 'external' : 'local' };
}
