/*
 * Joins the project's transcripts, the marks on the film and the removed words into one snapshot
 * per film. The sources are followed only while somebody listens: the first listener starts them,
 * and the last to leave stops them and empties the snapshot. A change in any source rebuilds the
 * snapshot, then tells the listeners. Components read it through `useScript`, and `read` serves a
 * single look.
 */
import { clipSpeed, readSpeed } from '@vantora/core/lanes/rateLane.ts';
import { wordsPerClip } from '@vantora/core/words/script/wordsPerClip.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ScriptBlock, SpeakingClip } from '@vantora/studio-contracts/words/script.ts';
import type { SpeakerHint, SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useSyncExternalStore } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import type { Film } from '../studio/film.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { pathOfFile } from '../studio/frameToken.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { createFilmMarks } from '../studio/words/filmMarks.ts';
import { createProjectWords } from './projectWords.ts';
import { createRemovedWords, withRemoved } from './removedWords.ts';

export interface Script {
  /** Undefined until the first answer. */
  blocks?: ScriptBlock[];
  /** By how much word edits have made the film shorter. */
  cutSeconds: number;
  /** The film's recordings, with what is known of their words. */
  rows: TranscriptRow[];
  speakers: SpeakerNames;
  /** Names that an agent has heard, by recording and speaker. */
  hints: Record<ProjectPath, Record<string, SpeakerHint>>;
}

const NOTHING: Script = { cutSeconds: 0, rows: [], speakers: { names: {}, into: {} }, hints: {} };

const speaking = (): SpeakingClip[] =>
  useStudio.getState().elements.flatMap((clip) => {
    const src = clip.src && pathOfFile(clip.src);
    // A clip without a speed in its automation plays at 1.
    return (clip.tag === 'video' || clip.tag === 'audio') && src
      ? [{ ...clip, key: keyOf(clip), src, speed: clipSpeed(readSpeed(clip.automation) ?? 1) }]
      : [];
  });

/** The film's words as it plays them, for as long as somebody looks. */
function createFilmScript({ path, picture }: Film) {
  const words = createProjectWords(path);
  const removed = createRemovedWords(path);
  const marks = createFilmMarks({
    clips: speaking,
    read: picture.read,
    onClips(changed) {
      // The store tells of every change, so the elements are compared by identity and other
      // changes cost no new reading of the marks.
      const stops = [
        picture.onShown(changed),
        useStudio.subscribe((now, before) => now.elements !== before.elements && changed()),
      ];
      return () => stops.forEach((stop) => stop());
    },
  });
  const listeners = new Set<() => void>();
  let script = NOTHING;
  let stops: (() => void)[] = [];

  function renew(): void {
    const { rows, transcripts, hints } = words.get();
    const read = marks.get();
    // Recordings whose clips are gone but still stand in the marks keep their rows; the project's
    // other recordings are dropped.
    const used = new Set([...(read?.clips ?? []), ...(read?.marks.gone ?? [])].map(({ src }) => src));
    // Blocks stay undefined until both transcripts and marks have answered, which keeps "not known
    // yet" apart from "no words". The object must be a new one, or `useSyncExternalStore` would
    // see no change.
    script = {
      ...(transcripts &&
        read && {
          blocks: withRemoved(wordsPerClip(transcripts, read.clips, read.marks), removed.get()),
        }),
      cutSeconds: read?.marks.seconds ?? 0,
      rows: rows.filter(({ src }) => used.has(src)),
      speakers: read?.marks.speakers ?? NOTHING.speakers,
      hints,
    };
    for (const listener of listeners) listener();
  }

  function subscribe(listener: () => void): () => void {
    listeners.add(listener);
    if (listeners.size === 1) stops = [words, marks, removed].map((source) => source.subscribe(renew));
    return () => {
      // `delete` answers false the second time, so a repeated call can't stop the sources again.
      if (!listeners.delete(listener) || listeners.size > 0) return;
      for (const stop of stops) stop();
      script = NOTHING;
    };
  }

  return {
    // Hands out the same object until the next renewal; a fresh one on each call would make React
    // render without end.
    get: () => script,
    subscribe,
    /** An hour of words takes a moment to come: they are fetched before anybody looks. Answers the end of that. */
    keepWords: () => words.subscribe(() => undefined),
    /** Once, for whoever does not look on; nothing where that takes too long. */
    async read(longestMs: number): Promise<ScriptBlock[] | undefined> {
      const blocks = () => (useStudio.getState().timelineReady ? script.blocks : undefined);
      // The executor below runs at once and replaces this with the real unsubscribe.
      let stop = () => {};
      const read = new Promise<void>((settle) => {
        stop = subscribe(() => blocks() && settle());
        if (blocks()) settle();
        // Settling twice does no harm, so the timer may fire after the words have come.
        setTimeout(settle, longestMs);
      });
      await read;
      // Must be read before `stop`: if this was the last listener, stopping empties the script.
      const found = blocks();
      stop();
      return found;
    },
  };
}

/**
 * The weak key means that this map alone doesn't keep a film in memory.
 */
const scripts = new WeakMap<Film, ReturnType<typeof createFilmScript>>();

/**
 * The same film must get the same store, as a new `subscribe` on each render would make React
 * subscribe anew.
 */
export function scriptOf(film: Film) {
  const known = scripts.get(film) ?? createFilmScript(film);
  scripts.set(film, known);
  return known;
}

export function useScript(): Script {
  const { subscribe, get } = scriptOf(useFilm());
  return useSyncExternalStore(subscribe, get);
}
