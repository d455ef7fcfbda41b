import { create } from 'zustand';

interface StartState {
  /** Id of one of `startWays`. */
  way: string;
  words: string;
  /** Paths on this computer that the film may use. */
  files: string[];
  starting: boolean;
  error: string | null;
}

const draftPlace = 'vna-home-draft';

/** What the person has begun to write on Home; it outlives a reload and a closed window. */
export const useStart = create<StartState>(() => ({
  way: 'idea',
  words: localStorage.getItem(draftPlace) ?? '',
  files: [],
  starting: false,
  error: null,
}));

useStart.subscribe(({ words }, before) => {
  if (words !== before.words) localStorage.setItem(draftPlace, words);
});

export async function addFiles(): Promise<void> {
  const chosen = await desktop.projects.chooseFiles({});
  useStart.setState(({ files }) => ({ files: [...new Set([...files, ...chosen])] }));
}

export function removeFile(path: string): void {
  useStart.setState(({ files }) => ({ files: files.filter((file) => file !== path) }));
}
