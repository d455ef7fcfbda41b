/*
 * Joins the studio's clips, the film's marks and the transcripts of its recordings into what the
 * Script shows. Transcripts come over the desktop bridge, and are read again after each change
 * notice for the project. The marks come from a source that is subscribed to and reads the clips
 * for itself. A change in any of these computes the result anew.
 */
import { wordsPerClip } from '@vantora/core/words/script/wordsPerClip.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ScriptBlock, SpeakingClip, SpokenTranscript } from '@vantora/studio-contracts/words/script.ts';
import type { SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { noteError } from '../frame/reports.ts';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { pathOfFile } from '../studio/frameToken.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { createFilmMarks } from '../studio/words/filmMarks.ts';

const speaking = (): SpeakingClip[] =>
  useStudio.getState().elements.flatMap((clip) => {
    // A clip without a source, or whose source gives no path, is left out by the check below.
    const src = clip.src && pathOfFile(clip.src);
    return (clip.tag === 'video' || clip.tag === 'audio') && src ? [{ ...clip, key: keyOf(clip), src }] : [];
  });

export interface Script {
  /** Undefined until the first answer. */
  blocks?: ScriptBlock[];
  /** By how much word edits have made the film shorter. */
  cutSeconds: number;
  /** The film's recordings, with what is known of their words. */
  rows: TranscriptRow[];
  speakers: SpeakerNames;
}

/** The film's words as it plays them, for as long as somebody looks. */
export function useScript(project: Folder): Script {
  const film = useFilm();
  const elements = useStudio((studio) => studio.elements);
  const { rows, transcripts } = useTranscripts(project);
  const source = useMemo(
    () =>
      createFilmMarks({
        clips: speaking,
        read: film.picture.read,
        // `speaking` reads the store without subscribing to it, so changed elements have to be
        // reported here, next to a newly shown picture.
        onClips(changed) {
          const stops = [
            film.picture.onShown(changed),
            useStudio.subscribe((now, before) => now.elements !== before.elements && changed()),
          ];
          return () => stops.forEach((stop) => stop());
        },
      }),
    [film],
  );
  const marks = useSyncExternalStore(source.subscribe, source.get);

  return useMemo(() => {
    // The clips are read where the marks read them too.
    const clips = elements.length > 0 ? speaking() : [];
    // Recordings in `marks.gone` count as used, so their rows stay listed even when no clip has
    // them.
    const used = new Set([...clips, ...marks.gone].map(({ src }) => src));
    return {
      ...(transcripts && { blocks: wordsPerClip(transcripts, clips, marks) }),
      cutSeconds: marks.seconds,
      rows: rows.filter(({ src }) => used.has(src)),
      speakers: marks.speakers,
    };
  }, [transcripts, rows, marks, elements]);
}

/** What has been written down of the project's recordings; it grows while the Script is open. */
function useTranscripts(project: Folder) {
  const [state, setState] = useState<{ rows: TranscriptRow[]; transcripts?: SpokenTranscript[] }>({ rows: [] });
  useEffect(() => {
    // Reads may overlap, and only the newest may set the state: if a notice starts read 2 while
    // read 1 still waits, `turn` is 2 and the answer of read 1 is dropped.
    let turn = 0;
    const known = new Map<ProjectPath, { sign: string; transcript: SpokenTranscript }>();
    async function read() {
      const mine = (turn += 1);
      try {
        const rows = await desktop.transcripts.list(project);
        const transcripts = await Promise.all(
          rows
            .filter(({ readable }) => readable)
            .map(async (row) => {
              // As long as these fields stay the same, the words already fetched are used again.
              // The text also holds the `sha` by which a notice finds its entry.
              const sign = JSON.stringify([
                row.sha,
                row.provenance,
                row.language,
                row.detectedLanguage,
                row.rewrittenWith,
              ]);
              const before = known.get(row.src);
              // A row in another state than 'ready' is fetched every time, since its words may
              // still grow under the same sign.
              if (before?.sign === sign && row.state === 'ready') return before.transcript;
              const words = await desktop.transcripts.words(project, row.src);
              const transcript = {
                src: row.src,
                engine: '',
                words: words?.words ?? [],
                ...(words?.detectedLanguage && { detectedLanguage: words.detectedLanguage }),
              };
              known.set(row.src, { sign, transcript });
              return transcript;
            }),
        );
        if (mine === turn) setState({ rows, transcripts });
      } catch (failure) {
        noteError(failure, 'script');
        // One failed recording fails the whole read. Earlier transcripts stay; if there are none,
        // an empty list ends the wait, as `blocks` would otherwise remain undefined.
        if (mine === turn) setState((now) => ({ ...now, transcripts: now.transcripts ?? [] }));
      }
    }
    void read();
    const deaf = desktop.transcripts.onChanged(({ projectPath, sha }) => {
      if (projectPath !== project) return;
      // Forgets the entry even if its row comes back with the same sign, so that its words are
      // fetched again.
      for (const [src, { sign }] of known) if (sign.includes(sha)) known.delete(src);
      void read();
    });
    return () => {
      // No read has this number, so those still under way can't set the state after the project
      // has changed or the Script has closed.
      turn = Infinity;
      deaf();
    };
  }, [project]);
  return state;
}
