/** Edits of a film by its spoken words: cut, put back, silence, and speak anew. */
import type { ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { WordEdit, WordEditAnswer, WordEditsAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';
import { cutOut, isByPerson, missingOf, playedIn, putBack, type Asked, type CutSound } from './cutWords.ts';
import { openFilm, type FilmTexts, type OpenFilm } from './openFilm.ts';
import { silence, speakAnew, timesPlayed, unsilence } from './silenceWords.ts';

/** `sound`: as the recording was found to sound there. */
export type HeardEdit = WordEdit & { sound?: CutSound };

export interface WordEditOptions {
  by: 'agent' | 'person';
  /** The words of a recording, where they are known: of a longer cut, only those that are asked for come back. */
  wordsOf?: (recording: ProjectPath) => readonly Span[];
}

const REFUSALS = {
  notPlayed: 'The film does not play these words.',
  notCut: 'Nothing was cut or silenced there.',
  notSilenced: 'There is nothing to silence there.',
  ofPerson: 'The person cut or changed these words themselves. Ask them before you put them back.',
  spokenAnew: 'These were spoken anew already. Put the struck words back, then fix them again.',
  twice: 'The film plays these words more than once. Cut the others first.',
} as const;

/**
 * Makes the edits one after another. One that is refused, or changes nothing, holds up no other. The texts are new in the
 * answer only: nothing is written here.
 */
export function editWords(texts: FilmTexts, edits: readonly HeardEdit[], options: WordEditOptions): WordEditsAnswer {
  const answer: WordEditsAnswer = { html: texts.html, files: {}, was: {}, told: [], made: [] };
  let known = texts;
  // Edits of one kind need to open and write the film only once.
  for (let from = 0; from < edits.length;) {
    const { kind } = edits[from]!;
    const next = edits.findIndex((edit, place) => place > from && edit.kind !== kind);
    const to = next === -1 ? edits.length : next;
    const film = openFilm(known);
    const made: number[] = [];
    for (let place = from; place < to; place += 1) {
      const refused = edit(film, edits[place]!, options);
      if (refused === null) made.push(place);
      else {
        answer.firstRefusal ??= refused;
        answer.refusals = { ...answer.refusals, [place]: refused };
      }
    }
    from = to;
    if (made.length === 0) continue;
    const written = film.write();
    known = { html: written.html, files: { ...known.files, ...written.files } };
    answer.made.push(...made);
    answer.html = written.html;
    for (const [path, text] of Object.entries(written.files)) {
      answer.was[path] ??= texts.files[path]!;
      answer.files[path] = text;
    }
  }
  return answer;
}

/** Silences the stretch, which the film plays once, and lays new speech over it. */
export function fixWords(
  texts: FilmTexts,
  { audio, duration, ...asked }: Asked & { audio: ProjectPath; duration: Seconds },
): WordEditAnswer {
  const film = openFilm(texts);
  const times = timesPlayed(film, asked);
  const refused = refusalOf(film, asked) ?? (times === 0 ? whyNot(film, asked) : times > 1 ? REFUSALS.twice : null);
  if (refused !== null) return { refused };
  if (!speakAnew(film, asked, audio, duration)) return { refused: REFUSALS.spokenAnew };
  const { html, files } = film.write();
  return { html, files, was: Object.fromEntries(Object.keys(files).map((path) => [path, texts.files[path]!])) };
}

/** Null, or why it is refused. */
function edit(film: OpenFilm, { kind, sound, ...asked }: HeardEdit, { by, wordsOf }: WordEditOptions): string | null {
  const refusal = refusalOf(film, asked);
  if (refusal !== null) return refusal;
  if (kind === 'cut') return cutOut(film, asked, by, sound) ? null : whyNot(film, asked);
  if (kind === 'mute') return silence(film, asked) ? null : REFUSALS.notSilenced;
  if (unsilence(film, asked, by === 'person')) return by === 'agent' ? REFUSALS.ofPerson : null;
  if (by === 'agent' && missingOf(film, asked).some(isByPerson)) return REFUSALS.ofPerson;
  return putBack(film, asked, wordsOf?.(asked.src) ?? []) ? null : REFUSALS.notCut;
}

/** Scenes that cannot be edited refuse what they play, and what was cut out of them. */
function refusalOf({ scenes }: OpenFilm, asked: Asked): string | null {
  const refusing = scenes.filter(({ refusal }) => refusal !== undefined);
  const concerned = refusing.find(
    (scene) => playedIn(scene, asked).length > 0 || missingOf({ scenes: [scene] }, asked).length > 0,
  );
  return concerned?.refusal ?? null;
}

function whyNot({ scenes }: OpenFilm, { src }: Asked): string {
  const isUsed = scenes.some(({ timeline }) => timeline.items.some((item) => item.recordings.includes(src)));
  return isUsed ? REFUSALS.notPlayed : `The film does not use “${src}”.`;
}
