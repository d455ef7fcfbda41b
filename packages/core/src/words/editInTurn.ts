import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { WordEdit, WordEditAnswer, WordEditsAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';

/** Works out one edit. `files`: the scenes that earlier edits have rewritten, which count instead of those on disk. */
export type WordEditor = (html: string, edit: WordEdit, files: Record<ProjectPath, string>) => WordEditAnswer;

/** Each edit on the texts that the one before has left. One that is refused, or changes nothing, holds up no other. */
export function editInTurn(editor: WordEditor, html: string, edits: readonly WordEdit[]): WordEditsAnswer {
  let all: WordEditsAnswer = { html, files: {}, was: {}, told: [], made: [] };
  for (const [place, edit] of edits.entries()) {
    const answer = editor(all.html, edit, all.files);
    if ('refused' in answer) {
      all.firstRefusal ??= answer.refused;
      continue;
    }
    const { files = {}, was = {}, told = [] } = answer;
    const known = { ...was, ...all.files };
    if (answer.html === all.html && Object.entries(files).every(([path, text]) => text === known[path])) continue;
    all = {
      ...all,
      html: answer.html,
      files: { ...all.files, ...files },
      was: { ...was, ...all.was },
      told: [...new Set([...all.told, ...told])].filter(Boolean),
      made: [...all.made, place],
    };
  }
  return all;
}
