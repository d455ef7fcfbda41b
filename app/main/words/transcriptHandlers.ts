/*
 * Exposes the transcripts of a project to its pages. Handlers for a single recording share the
 * wrapper `forRecording`, so `pages` receives only a checked folder and a path inside it. The
 * switch for automatic transcription belongs to the whole app and needs no project.
 */
import type { transcriptsBridge } from '@vantora/studio-contracts/bridge/areas/transcripts.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import type { ProjectService } from '../projects/projectService.ts';
import type { transcriptsOf } from './transcriptService.ts';

/** A project's words for its pages: which there are, and how to get others. */
export function buildTranscriptHandlers(
  { pages, isOn, setOn }: ReturnType<typeof transcriptsOf>,
  { open }: Pick<ProjectService, 'open'>,
): Handlers<typeof transcriptsBridge> {
  // `More` carries the extra arguments of each method through with their types, so `redo` and
  // `words` can share the wrapper although their signatures may differ.
  const forRecording =
    <More extends unknown[], Answer>(work: (project: Folder, src: ProjectPath, ...more: More) => Promise<Answer>) =>
    async (_event: unknown, folder: Folder, src: ProjectPath, ...more: More) => {
      const project = await open.check(folder);
      await insideProject(project, src);
      return work(project, src, ...more);
    };
  // `setOn` compares with true, so any other value from a page switches transcription off.
  return {
    'transcripts:list': async (_event, folder) => pages.list(await open.check(folder)),
    'transcripts:words': forRecording(pages.words),
    'transcripts:readOne': forRecording(pages.readAgain),
    'transcripts:options': forRecording(pages.options),
    'transcripts:redo': forRecording(pages.redo),
    'transcripts:undoRewrite': forRecording(pages.undoRewrite),
    'transcripts:isOn': isOn,
    'transcripts:setOn': (_event, on) => setOn(on === true),
  };
}
