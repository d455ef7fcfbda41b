/*
 * Holds what a caption picker needs: the library of looks, the style the film has now, which of
 * its recordings have readable words, and the rare letters in those words. Each comes from its own
 * effect and is read again when its source changes. From `spoken` the path goes on to `letters`,
 * and `use` needs it too, since a look is applied to those recordings. Changes of look run through
 * one promise chain, and their outcome is told by notices.
 */
import { captionedIn } from '@vantora/core/captions/layCaptions.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useNotices } from '../../frame/notices/noticeStore.ts';
import { failureSentence, noteError, track } from '../../frame/reports.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { rareLettersIn, type RareLetters } from './looksForWords.ts';

const noLetters: RareLetters = new Map();

type Looks = { at: 'loading' | 'failed' } | { at: 'ready'; looks: CaptionLook[] };

/** For figures of use: a website that the person has named is nobody's business. */
export const lookKey = ({ id, picture }: CaptionLook): string => (picture === null ? 'other' : id);

/** The film's captions, and the looks that they can have. */
export function useCaptions(project: Folder) {
  const film = useFilm();
  const { showNotice } = useNotices('captions');
  const [library, setLibrary] = useState<Looks>({ at: 'loading' });
  const [current, setCurrent] = useState<string>();
  /** Recordings of the film whose words are known; undefined until the first answer. */
  const [spoken, setSpoken] = useState<ProjectPath[]>();
  const [pending, setPending] = useState<string>();
  const [letters, setLetters] = useState(noLetters);
  // `apply` catches its own failures, so a change that fails does not keep those behind it in the
  // queue from running.
  const queue = useRef(Promise.resolve());
  /** The last one that was asked for, until it is there. */
  const wanted = useRef<string>(undefined);
  const elements = useStudio((studio) => studio.elements);
  const loads = useFilmState(({ version }) => version);

  const load = useCallback(async () => {
    await desktop.captions.library().then(
      ({ entries }) => setLibrary({ at: 'ready', looks: entries }),
      (failure: unknown) => {
        // A failed reading also replaces a library that was already shown.
        noteError(failure, 'captions');
        setLibrary({ at: 'failed' });
      },
    );
  }, []);
  useEffect(() => void load(), [load]);

  useEffect(() => {
    // Takes the style of the first captioned part found in the film's page; `current` is undefined
    // when there is none.
    const read = () =>
      film.picture.read(FILM_PAGE).then(
        (html) => setCurrent(captionedIn(html)[0]?.style),
        (failure) => noteError(failure, 'captions'),
      );
    void read();
    return film.picture.onShown(() => void read());
  }, [film, loads]);

  useEffect(() => {
    let isGone = false;
    // Transcripts can exist for recordings that the film does not use, so the rows are held
    // against the files of its elements.
    const used = new Set(elements.map(({ src }) => src && pathOfFile(src)));
    const read = () =>
      desktop.transcripts.list(project).then(
        (rows) => isGone || setSpoken(rows.filter((row) => row.readable && used.has(row.src)).map(({ src }) => src)),
        (failure) => noteError(failure, 'captions'),
      );
    void read();
    const deaf = desktop.transcripts.onChanged(({ projectPath }) => projectPath === project && void read());
    return () => {
      isGone = true;
      deaf();
    };
  }, [project, elements]);

  // Every answer of the list makes a new array. As a string it compares by content, so the words
  // are read again only when the recordings differ.
  const recordings = JSON.stringify(spoken ?? []);
  useEffect(() => {
    let isGone = false;
    const reading = (JSON.parse(recordings) as ProjectPath[]).map((src) => desktop.transcripts.words(project, src));
    // If the words of one recording cannot be read, the letters stay as they were for all of them.
    Promise.all(reading).then(
      (all) => isGone || setLetters(rareLettersIn(all.flatMap((said) => said?.words ?? []).map(({ text }) => text))),
      (failure) => noteError(failure, 'captions'),
    );
    return () => {
      isGone = true;
    };
  }, [project, recordings]);

  async function apply(look: CaptionLook, recordings: readonly ProjectPath[]) {
    setPending(look.id);
    try {
      await film.saves.settle({ onlyCurrent: true });
      const answer = await desktop.captions.apply(project, look.id, [...recordings]);
      // A refusal arrives as an answer and is not thrown; `finally` still runs after this return.
      if ('answer' in answer) return showNotice(answer.answer, 'error');
      const { lines } = answer.applied;
      const entry = answer.historyEntryId;
      track(`caption_style_used:swap:${lookKey(look)}`);
      const undo = async (dismiss: () => void) => {
        dismiss();
        // The notice offers Undo only when `entry` is not null, which the assertion here rests on.
        const undone = await desktop.agent.undoChange(project, entry!);
        if (!undone.ok) showNotice(undone.reason, 'error');
      };
      const what = `Captions are ${look.title} now, on ${lines} ${lines === 1 ? 'line' : 'lines'}.`;
      showNotice(what, 'info', entry === null ? null : { label: 'Undo', run: undo }, { distinct: true });
    } catch (failure) {
      showNotice(failureSentence(failure, "Couldn't change the captions"), 'error');
    } finally {
      setPending(undefined);
      // Ask for A, then B: when A is done, `wanted` is B and stays, so that pressing B again still
      // does nothing.
      if (wanted.current === look.id) wanted.current = undefined;
    }
  }

  return {
    library,
    /** Reads the library anew, and shows the one that is there until then. */
    load,
    retry() {
      setLibrary({ at: 'loading' });
      void load();
    },
    current,
    spoken,
    letters,
    pending,
    /** One after another, in the order in which they were asked for. */
    use(look: CaptionLook) {
      // Without known words there is nothing to caption. Only a repeat of the latest wish is
      // dropped: A, B, A queues three changes.
      if (!spoken?.length || wanted.current === look.id) return;
      wanted.current = look.id;
      queue.current = queue.current.then(() => apply(look, spoken));
    },
  };
}
