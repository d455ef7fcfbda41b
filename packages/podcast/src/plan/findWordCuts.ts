import { findRetakes } from '@vantora/core/words/script/findRetakes.ts';
import { isSentenceEnd } from '@vantora/core/words/script/splitSentences.ts';
import type { PlannedCut, RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { answeringSounds, fillerPhrases, goesOnWith } from '@vantora/studio-contracts/podcast/talkWords.data.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { isFiller, plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { findRestart, isSameVoice } from './findRestart.ts';
import { spansIn } from './snapCut.ts';

/** Within one thought nobody waits longer. */
const thoughtGap: Seconds = 1;
/** Who says a line anew has heard that it went wrong, and takes a breath. */
const lineBreath: Seconds = 0.4;

/** Shorter lines that were said to their end are said again for effect. */
const shortestLine = 5;
const longestRound = 3;
const meantSayings = 4;

const phrases = new Map(
  fillerPhrases.map((phrase) => [phrase, phrase.split(' ').length] as const).toSorted(([, a], [, b]) => b - a),
);
const longestPhrase = Math.max(...phrases.values());

/** What somebody says without meaning to, in the recording's order and apart. Words lie in order. */
export function findWordCuts(words: readonly RecordedWord[]): PlannedCut[] {
  const taken = new Set<RecordedWord>();
  const cuts: PlannedCut[] = [];
  function offer(run: readonly RecordedWord[], why: 'um' | 'filler' | 'restart'): void {
    if (run.length === 0 || run.some((word) => taken.has(word)) || isTalkedOver(run, words)) return;
    for (const word of run) taken.add(word);
    cuts.push(cutOf(run, why));
  }

  for (const run of umsIn(words)) offer(run, 'um');
  const said = words.filter((word) => !taken.has(word));
  for (const run of linesBegunAnew(said)) offer(run, 'restart');
  for (const run of restartsIn(said)) offer(run, 'restart');
  for (const run of fillersIn(said)) offer(run, 'filler');
  return cuts.toSorted((a, b) => a.start - b.start);
}

export function cutOf(run: readonly RecordedWord[], why: PlannedCut['why']): PlannedCut {
  const [first] = run;
  // Words of one stretch may come from two files; then each word says for itself where it is.
  const src = run.every((word) => word.src === first?.src) ? first?.src : undefined;
  return {
    start: first!.start,
    end: Math.max(...run.map(({ end }) => end)),
    why,
    words: run.length,
    ...(src !== undefined && { src }),
    ids: run.map(({ id }) => id ?? ''),
    texts: run.map(({ text }) => text),
  };
}

/** A stretch that is cut or silenced takes with it whatever others say meanwhile. */
function isTalkedOver(run: readonly RecordedWord[], words: readonly RecordedWord[]): boolean {
  const span = { start: run[0]!.start + SNAP_S, end: run.at(-1)!.end - SNAP_S };
  return spansIn(words, span).some((word) => !run.includes(word) && !isSameVoice(word, run[0]));
}

/** A sound of thinking, and no answer. */
export const isUm = (words: readonly RecordedWord[], at: number): boolean =>
  isFiller(words[at]!.text) && (!answeringSounds.has(plainWord(words[at]!.text)) || isWithinThought(words, at));

function umsIn(words: readonly RecordedWord[]): RecordedWord[][] {
  const runs: RecordedWord[][] = [];
  for (const [at, word] of words.entries()) {
    if (!isUm(words, at)) continue;
    const last = runs.at(-1);
    if (last && last.at(-1) === words[at - 1] && isSameVoice(last[0], word)) last.push(word);
    else runs.push([word]);
  }
  return runs;
}

function isWithinThought(words: readonly RecordedWord[], at: number): boolean {
  const [before, word, next] = [words[at - 1], words[at]!, words[at + 1]];
  return (
    isSameVoice(before, word) &&
    isSameVoice(next, word) &&
    word.start - before!.end < thoughtGap &&
    next!.start - word.end < thoughtGap
  );
}

/** A line that somebody stops, and says again from its beginning: the last saying stays. */
function linesBegunAnew(words: readonly RecordedWord[]): RecordedWord[][] {
  let turn = 0;
  // Others may say the same line, as an answer. So each one's turns are looked at alone.
  const lines = words.map((word, index) => {
    if (index > 0 && !isSameVoice(words[index - 1], word)) turn += 1;
    const source = { start: word.start, end: word.end };
    return { ...word, id: word.id ?? '', seat: 0, src: String(turn), index, source, cut: false, silenced: false };
  });
  return findRetakes(lines, lineBreath).flatMap(({ takes }) =>
    takes
      .slice(0, -1)
      .filter((take) => take.length >= shortestLine || !isSentenceEnd(take.at(-1)!))
      .map((take) => take.map(({ index }) => words[index]!)),
  );
}

function restartsIn(words: readonly RecordedWord[]): RecordedWord[][] {
  const runs: RecordedWord[][] = [];
  for (let at = 0; at < words.length; at += 1) {
    const meant = meantTo(words, at);
    const last = meant === undefined ? (findRestart(words, at)?.last ?? brokenOff(words, at)) : undefined;
    if (last !== undefined) runs.push(words.slice(at, last + 1));
    at = meant ?? last ?? at;
  }
  return runs;
}

/**
 * Where a phrase that goes round on purpose ends: "year after year after year", or what is said four times. Begun in its
 * middle, it would look like a false start.
 */
function meantTo(words: readonly RecordedWord[], at: number): number | undefined {
  for (let length = longestRound; length > 0; length -= 1) {
    let last = at + length;
    while (isSameVoice(words[last], words[at]) && isAlike(words[last]!, words[last - length]!)) last += 1;
    const sayings = (last - at) / length;
    const goesRound = length === 2 && sayings > 1 && goesOnWith.has(plainWord(words[at + 1]!.text));
    if (sayings >= meantSayings || goesRound) return last - 1;
  }
  return undefined;
}

const isAlike = (one: RecordedWord, other: RecordedWord) => plainWord(one.text) === plainWord(other.text);

/** "I wa- I was": a word that breaks off, with what is said again behind it. */
function brokenOff(words: readonly RecordedWord[], at: number): number | undefined {
  for (let last = at; last < at + 3; last += 1) {
    const [word, again] = [words[last], words[last + 1 + last - at]];
    if (!word || !isSameVoice(word, words[at])) return undefined;
    if (!/\p{L}-$/u.test(word.text)) continue;
    const begun = plainWord(word.text);
    const isSaidAgain =
      isSameVoice(again, word) &&
      plainWord(again!.text).startsWith(begun) &&
      words
        .slice(at, last)
        .every(({ text }, place) => plainWord(text) === plainWord(words[last + 1 + place]?.text ?? ''));
    return isSaidAgain ? last : undefined;
  }
  return undefined;
}

const isSetApart = ({ text }: { text: string }) => /[\p{P}]$/u.test(text.trim());

function fillersIn(words: readonly RecordedWord[]): RecordedWord[][] {
  const runs: RecordedWord[][] = [];
  for (let at = 0; at < words.length; at += 1) {
    const before = words[at - 1];
    if (isSameVoice(before, words[at]) && !isSetApart(before!)) continue;
    for (let length = longestPhrase; length > 0; length -= 1) {
      const run = words.slice(at, at + length);
      const text = run.map((word) => plainWord(word.text)).join(' ');
      const next = words[at + length];
      if (run.length < length || phrases.get(text) !== length || !run.every((word) => isSameVoice(word, run[0])))
        continue;
      // At the end of a sentence it asks for an answer, or lets the voice fall.
      if (!run.at(-1)!.text.trim().endsWith(',') || !isSameVoice(next, run[0])) continue;
      runs.push(run);
      at += length - 1;
      break;
    }
  }
  return runs;
}
