import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { create } from 'zustand';
import { signInFor } from '../account/signInFor.ts';
import { openKeyAsk } from '../frame/keyAsk.ts';
import { noteError } from '../frame/reports.ts';
import type { Film } from '../studio/film.ts';

/** What is being spoken for each film. It goes on when the Script is closed. */
export const useNewWords = create<Record<Folder, readonly string[] | undefined>>(() => ({}));

/** What was typed and not spoken stands in the field when it is opened again. */
const unsaid = new Map<string, string>();
const placeOf = (path: Folder, { from, src, to }: WordStretch) => `${path}\n${src} ${from} ${to}`;
export const typedWords = (path: Folder, at: WordStretch): string => unsaid.get(placeOf(path, at)) ?? at.text;

/** Has other words spoken in the voice of the recording, and puts them in the place of those that were said. */
export async function speakNewWords(film: Pick<Film, 'edits' | 'path'>, at: WordStretch, text: string): Promise<void> {
  const { edits, path } = film;
  unsaid.set(placeOf(path, at), text);
  if (!(await signInFor('have new words spoken'))) return;
  const said = () => useNewWords.getState()[path] ?? [];
  useNewWords.setState({ [path]: [...said(), text] });
  const { kind, need } = await edits.words.fix(at, text);
  if (kind === 'done') unsaid.delete(placeOf(path, at));
  useNewWords.setState({ [path]: said().toSpliced(said().indexOf(text), 1) });
  if (need) openKeyAsk({ from: 'words', then: () => void speakNewWords(film, at, text) });
}

export const stopNewWords = (path: Folder) =>
  desktop.words.stopSpeaking(path).catch((failure: unknown) => noteError(failure, 'stopSpeaking'));
