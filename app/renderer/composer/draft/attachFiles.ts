import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { importFiles } from '../../studio/saves/importFiles.ts';
import { draftOf } from './draftStore.ts';
import { copyToken, updateCopies } from './fileCopies.ts';

/** Copies files into the project; answers the tokens that stand for them in the prompt, at once. */
export function attachFiles({ id, path: project }: RecentProject, files: readonly File[]): string[] {
  const update = () => draftOf(project).setState(({ words }) => ({ words: updateCopies(words) }));
  return files.map((file) => {
    const copied = importFiles(id, [file]).then(({ files: [path], note }) => {
      if (path === undefined) throw new Error(note || `${file.name} could not be added.`);
      return path;
    });
    const token = copyToken(file, copied);
    copied.then(update, (failure: unknown) => {
      update();
      noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    });
    return token;
  });
}
