/** The words of a film in the order in which it plays them, a block for each clip; cut words stay in their places. */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type {
  CutStretch,
  FilmMarks,
  ScriptBlock,
  SpeakingClip,
  SpokenTranscript,
} from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord, TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { wordSpans } from '@vantora/studio-contracts/words/wordSpans.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { fileOfAddress, folderOf } from '../../references/projectPaths.ts';

/** A service that tells speakers apart by itself: what it heard reads on without a new paragraph. */
const READS_ON = 'zentrik';

interface Entry {
  clip: SpeakingClip;
  transcript: SpokenTranscript;
  words: ScriptWord[];
}

export function wordsPerClip(
  transcripts: readonly SpokenTranscript[],
  clips: readonly SpeakingClip[],
  marks: FilmMarks,
): ScriptBlock[] {
  const entries = transcripts.flatMap((transcript): Entry[] => {
    const playing = voices(clips.filter((clip) => plays(clip, transcript.src)));
    const gone = voices(marks.gone.filter((clip) => plays(clip, transcript.src)));
    const cutFromGone = gone.map((clip) => ({ clip, transcript, words: cutWords(transcript, clip, clip.cuts) }));
    return [...cutFromGone, ...playedWords(transcript, playing, marks)];
  });
  const sorted = entries.toSorted((a, b) => a.clip.start - b.clip.start || a.clip.track - b.clip.track);
  return sorted.map(({ clip, transcript, words }, at) => {
    const before = sorted[at - 1];
    const { engine, detectedLanguage, fillerPrompt, unreadable } = transcript;
    const isOther = before?.transcript.src !== transcript.src;
    const within = marks.newWords.get(clip.key);
    const isNew = within !== undefined || (before && marks.newWords.has(before.clip.key));
    const readsOn = isNew || [engine, before?.transcript.engine].includes(READS_ON);
    return {
      key: clip.key,
      family: marks.families.get(clip.key) ?? clip.key,
      ...(within !== undefined && { within }),
      src: transcript.src,
      n: at + 1,
      start: clip.start,
      end: clip.start + clip.duration,
      words,
      para: !before || words.length === 0 || before.words.length === 0 || (isOther && !readsOn),
      engine,
      label: clip.label,
      clip,
      ...(detectedLanguage !== undefined && { language: detectedLanguage }),
      ...(fillerPrompt !== undefined && { fillerPrompt }),
      ...(unreadable !== undefined && { unreadable }),
    };
  });
}

function plays({ src, sourceFile = FILM_PAGE, playbackRate = 1 }: SpeakingClip, recording: ProjectPath): boolean {
  if (!src || !(playbackRate > 0)) return false;
  // Scenes name their media from their own folder or from the project's.
  return [folderOf(sourceFile), ''].some((folder) => fileOfAddress(src, { folder })?.path === recording);
}

/** A picture and its sound say the same words: they are shown once, with the picture. */
function voices<Clip extends SpeakingClip>(clips: readonly Clip[]): Clip[] {
  const begins = ({ start, playbackStart = 0, playbackRate = 1 }: Clip) => start - playbackStart / playbackRate;
  const isSame = (one: Clip, other: Clip) =>
    Math.abs(begins(one) - begins(other)) < SNAP_S &&
    one.start < other.start + other.duration + SNAP_S &&
    other.start < one.start + one.duration + SNAP_S &&
    Math.min(one.start + one.duration, other.start + other.duration) - Math.max(one.start, other.start) >=
      Math.min(one.duration, other.duration) - SNAP_S;
  const pictures = clips.filter(({ tag }) => tag === 'video');
  return clips.filter((clip) => clip.tag === 'video' || !pictures.some((picture) => isSame(picture, clip)));
}

function playedWords(transcript: SpokenTranscript, clips: readonly SpeakingClip[], marks: FilmMarks): Entry[] {
  const numbers = new Map(transcript.words.map((word, index) => [word, index]));
  const byClip = new Map(clips.map((clip) => [clip, [] as ScriptWord[]]));
  for (const { word, start, end, source, clip } of wordSpans(transcript.words, clips)) {
    // They are struck as cut ones are, and the new words stand behind them.
    const cut = marks.replaced.has(clip.key);
    byClip.get(clip)!.push({
      ...word,
      src: transcript.src,
      index: numbers.get(word)!,
      start: cut ? clip.start : start,
      end: cut ? clip.start : end,
      source,
      cut,
      silenced: marks.muted.has(clip.key),
    });
  }
  return [...byClip].map(([clip, played]) => {
    const shown = new Set(played.map(({ index }) => index));
    const cut = cutWords(transcript, clip, marks.cuts.get(clip.key) ?? []).filter(({ index }) => !shown.has(index));
    return { clip, transcript, words: [...played, ...cut].toSorted((a, b) => a.index - b.index) };
  });
}

/** They stand at the end of the clip that they were cut from. */
function cutWords({ src, words }: SpokenTranscript, clip: SpeakingClip, cuts: readonly CutStretch[]): ScriptWord[] {
  const { start, duration, playbackStart = 0 } = clip;
  const found = new Map<number, ScriptWord>();
  for (const cut of cuts)
    for (let index = firstWord(words, cut.from); index < words.length && words[index]!.start < cut.to; index += 1) {
      const word = words[index]!;
      if (!isMostlyIn(word, cut)) continue;
      const at = word.start < playbackStart + SNAP_S ? start : start + duration;
      const source = { start: word.start, end: word.end };
      found.set(index, { ...word, src, index, start: at, end: at, source, cut: true, silenced: false, cutBy: cut.by });
    }
  return [...found.values()].toSorted((a, b) => a.index - b.index);
}

/** The first one that is still spoken at a second of the recording; they stand in the order in which they are said. */
function firstWord(words: readonly TranscriptWord[], second: number): number {
  let [low, high] = [0, words.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (words[middle]!.end <= second) low = middle + 1;
    else high = middle;
  }
  return low;
}

function isMostlyIn({ start, end }: TranscriptWord, { from, to }: CutStretch): boolean {
  const margin = Math.min(SNAP_S, (end - start) / 2);
  return end > from + margin && start < to - margin && Math.min(end, to) - Math.max(start, from) >= (end - start) / 2;
}
