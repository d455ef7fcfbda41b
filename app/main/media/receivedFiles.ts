import { isWithin } from '@vantora/agent-runtime/projects/unreadable.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { listFiles, readFacts } from '@vantora/studio-server/files/projectFiles.ts';
import { appendJsonLines, readJsonLines } from '@vantora/system/files/jsonFile.ts';
import { join } from 'node:path';

interface ReceivedContent {
  sha: string;
  size: number;
}

/**
 * Files that came with a project from elsewhere, rather than from the person or an agent. They are known by what they
 * hold, in a list of the app's own: so a renamed, moved, copied or restored file stays received, one that was written
 * anew is not, and no project can say of itself where its files are from.
 */
export function createReceivedFiles(list: string) {
  let reading: Promise<Map<number, Set<string>>> | undefined;

  function note(known: Map<number, Set<string>>, { sha, size }: ReceivedContent) {
    known.set(size, (known.get(size) ?? new Set()).add(sha));
  }
  async function read() {
    const known = new Map<number, Set<string>>();
    for (const line of (await readJsonLines(list)) as Partial<ReceivedContent>[])
      if (typeof line?.sha === 'string' && typeof line.size === 'number') note(known, line as ReceivedContent);
    return known;
  }
  const load = () => (reading ??= read());

  async function isReceived(project: Folder, path: ProjectPath): Promise<boolean> {
    const facts = await readFacts(project, path);
    const alike = facts && (await load()).get(facts.size);
    return alike !== undefined && alike.has(await hashFile(join(project, path), facts!.size));
  }

  return {
    isReceived,

    /** Call it when a project, or files for one, have arrived and before anybody can change them. */
    async record(project: Folder, paths: readonly ProjectPath[]): Promise<void> {
      const known = await load();
      const contents: ReceivedContent[] = [];
      for (const path of paths) {
        const facts = await readFacts(project, path);
        if (!facts?.size) continue; // an empty file is like any other
        const sha = await hashFile(join(project, path), facts.size);
        if (!known.get(facts.size)?.has(sha)) contents.push({ sha, size: facts.size });
      }
      await appendJsonLines(list, contents);
      for (const content of contents) note(known, content);
    },

    /** The received files of a project, or of one folder in it. */
    async listIn(project: Folder, folder: ProjectPath = ''): Promise<ProjectPath[]> {
      const found: ProjectPath[] = [];
      for (const { path } of await listFiles(project))
        if (isWithin(join(project, folder), join(project, path)) && (await isReceived(project, path))) found.push(path);
      return found;
    },
  };
}
