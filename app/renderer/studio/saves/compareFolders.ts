import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { listProjectFiles, readProjectFile } from './projectFiles.ts';

/** "M": both have it, with other contents. "A": only this side has it. */
export interface FileDifference {
  path: ProjectPath;
  mark: 'M' | 'A';
}

export interface FolderDifference {
  mine: FileDifference[];
  theirs: FileDifference[];
  /** Files of both that were compared by their names alone. */
  unchecked: number;
}

/** Texts alone: media are too large to be read for a glance. */
const COMPARED = /\.(?:html?|css|m?js|json|md|txt|svg|srt|vtt)$/i;
const MOST = 200;
const AT_ONCE = 8;

/** What two versions of a project hold, by the ids under which they are served, and where they differ. */
export async function compareProjectFolders(mine: string, theirs: string): Promise<FolderDifference> {
  const [own, other] = await Promise.all([filesOf(mine), filesOf(theirs)]);
  const common = [...own].filter((path) => other.has(path));
  const compared = common.filter((path) => COMPARED.test(path)).slice(0, MOST);
  const differing: FileDifference[] = [];
  for (let at = 0; at < compared.length; at += AT_ONCE) {
    const isOther = await Promise.all(
      compared.slice(at, at + AT_ONCE).map(async (path) => {
        const [was, now] = await Promise.all([mine, theirs].map(async (id) => readProjectFile(id, path)));
        return !saysTheSame(was!, now!);
      }),
    );
    isOther.forEach((differs, index) => differs && differing.push({ path: compared[at + index]!, mark: 'M' }));
  }
  const only = (files: Set<ProjectPath>, others: Set<ProjectPath>) =>
    [...files].filter((path) => !others.has(path)).map((path): FileDifference => ({ path, mark: 'A' }));
  return {
    mine: [...differing, ...only(own, other)],
    theirs: [...differing, ...only(other, own)],
    unchecked: common.length - compared.length,
  };
}

/** The app gives elements their edit ids as it opens a film: they are nobody's change. */
export const saysTheSame = (one: string, other: string): boolean => withoutIds(one) === withoutIds(other);
const withoutIds = (text: string) => text.replaceAll(/ data-vna-id="[^"]*"/g, '');

/** What the app itself writes of each project says nothing of the film. */
const ownRecords = new Set(['project.json', 'boards/storyboard.json', '.media/received.json']);
const isOwnRecord = (path: ProjectPath) => ownRecords.has(path) || /^renders\/[^/]+\.meta\.json$/.test(path);

const filesOf = async (projectId: string) =>
  new Set((await listProjectFiles(projectId)).filter((path) => !isOwnRecord(path)));
