import { selectionStretch } from '@vantora/core/words/script/selectionStretch.ts';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { flyToRow } from '../composer/comments/flyToRow.ts';
import { projectChat } from '../composer/projectChat.ts';
import type { Film } from '../studio/film.ts';

export type WordTarget = Extract<RequestTarget, { kind: 'words' }>;

/** What an agent could put on spoken words. */
export const LAYERS = [
  { id: 'zoom', name: 'Zoom', icon: 'zoomIn' },
  { id: 'b-roll', name: 'B-roll', icon: 'film' },
  { id: 'title', name: 'Title', icon: 'font' },
] as const;

/** Words as the agent finds them. `place`: the clip that says them, and its family. */
export function wordTarget(
  words: readonly ScriptWord[],
  { family, label }: { family: string; label: string },
): WordTarget | null {
  const planned = selectionStretch(words, false);
  if (!planned) return null;
  const [start, end] = [words[0]!.start, Math.max(...words.map((word) => word.end))];
  return { ...planned.stretch, kind: 'words', take: family, start, end, clip: label };
}

/** Puts an edit of words among the lines of the next request. `box`: where the person has pressed. */
export function stageWords(film: Film, target: WordTarget, words: NonNullable<EditRow['words']>, box?: HTMLElement) {
  const id = crypto.randomUUID();
  projectChat(film.path).rows.add([{ id, label: target.text, instruction: '', target, words }]);
  if (box) flyToRow(box, id);
}
