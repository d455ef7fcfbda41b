import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';

interface FolderReader {
  list: (folder: Folder) => Promise<ProjectPath[]>;
  read: (folder: Folder, path: ProjectPath) => Promise<string>;
}

/** Texts alone: media are too large to be read for a glance. */
const COMPARED = /\.(?:html?|css|m?js|json|md|txt|svg|srt|vtt)$/i;
const MOST = 200;
const AT_ONCE = 8;

/** What two versions of a project hold, and where they differ. */
export async function compareProjectFolders(one: Folder, other: Folder, { list, read }: FolderReader) {
  const [first, second] = await Promise.all([list(one), list(other)]);
  const inSecond = new Set(second);
  const common = first.filter((path) => inSecond.has(path));
  const compared = common.filter((path) => COMPARED.test(path)).slice(0, MOST);
  const differing = new Set<ProjectPath>();
  for (let at = 0; at < compared.length; at += AT_ONCE) {
    const compare = async (path: ProjectPath) => {
      const [was, now] = await Promise.all([read(one, path), read(other, path)]);
      if (was !== now) differing.add(path);
    };
    await Promise.all(compared.slice(at, at + AT_ONCE).map(compare));
  }
  return { first, second, differing, notCompared: common.length - compared.length };
}
