import type { CreationKind, CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { type Asks, firstAsks, guessKind, lengthOf, lengthsFor, musicLengths } from './asks.ts';

interface WordsDraft {
  prompt: string;
  kind: CreationKind;
  /** The kind follows the words until the person has chosen one. */
  guessing: boolean;
  asks: Asks;
  /** How long a picture stands in the film. */
  still: Seconds;
}

const empty: WordsDraft = { prompt: '', kind: 'image', guessing: true, asks: firstAsks, still: 5 };
const drafts = new Map<Folder, ReturnType<typeof createDraft>>();

/** What somebody has begun to write in a words bar. It waits there, also while the bar is closed. */
export function wordsDraft(project: Folder) {
  const known = drafts.get(project) ?? createDraft();
  drafts.set(project, known);
  return known;
}

function createDraft() {
  const store = createStore<WordsDraft>(() => empty);
  return {
    store,
    type: (prompt: string) =>
      store.setState(({ guessing, kind }) => ({ prompt, kind: guessing && prompt.trim() ? guessKind(prompt) : kind })),
    pick: (kind: CreationKind) => store.setState({ kind, guessing: false }),
    choose: (ask: CreationRequest) =>
      store.setState(({ asks }) => ({ asks: { ...asks, [ask.kind]: ask }, kind: ask.kind, guessing: false })),
    /** To change the words of something that was asked for before. */
    load: ({ prompt, ...ask }: CreationRequest) =>
      store.setState(({ asks, prompt: before }) => ({
        // What it left to the service is chosen here.
        asks: { ...asks, [ask.kind]: { ...firstAsks[ask.kind], ...ask, prompt: '' } },
        kind: ask.kind,
        guessing: false,
        prompt: prompt || before,
      })),
    setStill: (still: Seconds) => store.setState({ still }),
    /** Who speaks is asked once. */
    clear: () =>
      store.setState(({ asks: { avatar, voice } }) => ({ ...empty, asks: { ...empty.asks, avatar, voice } })),
  };
}

const mostStill: Seconds = 15;
const within = (seconds: Seconds, least: Seconds, most: Seconds) =>
  Math.max(least, Math.min(most, Math.round(seconds)));

/** How long what is asked for would be in the film. `room`: until the next clip. */
export function lengthIn({ asks, kind, prompt, still }: WordsDraft, room: Seconds): Seconds {
  return Math.min(room, lengthOf({ ...asks[kind], prompt }) ?? still);
}

/** Sets it as near to `seconds` as its kind can be. */
export function setLength(project: Folder, seconds: Seconds, room: Seconds): void {
  const { choose, setStill, store } = wordsDraft(project);
  const { asks, kind } = store.getState();
  if (kind === 'image') setStill(Math.min(room, within(seconds, 1, mostStill)));
  else if (kind === 'video')
    choose({ ...asks.video, duration: within(seconds, lengthsFor(asks.video)[0]!, lengthsFor(asks.video).at(-1)!) });
  else if (kind === 'music') choose({ ...asks.music, duration_seconds: within(seconds, 5, musicLengths.at(-1)!) });
}

export const askOf = ({ asks, kind, prompt }: WordsDraft): CreationRequest => ({
  ...asks[kind],
  prompt: prompt.trim(),
});
