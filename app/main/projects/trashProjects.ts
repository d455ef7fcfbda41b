import { madeRecently } from '@vantora/agent-runtime/projects/madeRecently.ts';
import { projectIdOf } from '@vantora/agent-runtime/projects/projectId.ts';
import { holdProjects } from '@vantora/agent-runtime/projects/projectHolds.ts';
import { platformWords } from '@vantora/studio-contracts/platformWords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { AppWindow, Shell } from '@vantora/shell/types.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { ProjectService } from './projectService.ts';

const { trashName } = platformWords(process.platform);

export interface TrashAnswer {
  trashed: Folder[];
  failed: { path: Folder; reason: string }[];
}

/** Throws projects away, once the person has said so in a window of the system: a page alone cannot. */
export async function trashProjects(
  paths: Folder[],
  { projects, shell, window }: { projects: ProjectService; shell: Shell; window: AppWindow | undefined },
): Promise<TrashAnswer> {
  const records = await Promise.all([...new Set(paths)].map((path) => projects.recents.find(path)));
  const listed = records.filter((record) => record !== undefined);
  if (!listed.length || listed.length < records.length) {
    throw new Refusal('Only projects of your list can be moved to the trash.');
  }
  const isNew = listed.length === 1 && (await madeRecently(listed[0]!.path));
  if (!isNew) {
    const question = { kind: 'warning' as const, ...trashQuestion(listed.map(({ name }) => name)), cancel: 1 };
    const { button } = await inDialog(() => shell.dialogs.message({ ...question, ...(window && { window }) }));
    if (button !== 0) return { trashed: [], failed: [] };
  }

  const answer: TrashAnswer = { trashed: [], failed: [] };
  for (const { path } of listed) {
    try {
      if (projects.isBusy(path)) throw new Refusal('An agent is working in this project. Stop it first.');
      await holdProjects([path], 'moved to the trash', () => throwAway(path, projects, shell));
      answer.trashed.push(path);
    } catch (failure) {
      noteError(failure, 'trashProject');
      answer.failed.push({ path, reason: failure instanceof Error ? failure.message : String(failure) });
    }
  }
  track('desktop_projects_trashed', { trashed: answer.trashed.length, failed: answer.failed.length });
  return answer;
}

async function throwAway(path: Folder, { moves, recents, stills }: ProjectService, shell: Shell) {
  await moves.whileFree(path, async (lies) => {
    await shell.desktop.trash(path);
    lies(undefined);
    await recents.remove(path);
    await stills.remove(projectIdOf(path));
  });
}

function trashQuestion(names: string[]) {
  const quoted = names.map((name) => `“${name}”`);
  const count = `${names.length} projects`;
  const what = names.length === 1 ? quoted[0]! : `${count}: ${listNames(quoted)}`;
  return {
    message: `Move ${names.length === 1 ? what : count} to the ${trashName}?`,
    detail: `Vantora asked to move ${what} to the ${trashName}.\n\nMove ${names.length === 1 ? 'it' : 'them'} only if you just chose this yourself.`,
    buttons: [`Move to ${trashName}`, 'Cancel'],
  };
}

function listNames(quoted: string[]): string {
  return quoted.length > 3 ? `${quoted.slice(0, 3).join(', ')} and ${quoted.length - 3} more` : quoted.join(', ');
}
