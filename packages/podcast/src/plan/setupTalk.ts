/*
 * Finds the stretches where people talk about the recording, by looking for set phrases in short
 * sentences. Words are first joined into sentences; then the start and the end of the talk are
 * settled, and asides and long breaks are sought between the two. The spans then go through
 * limitSetupTalk, which drops them all when they would take too much.
 */
import { isSentenceEnd } from '@vantora/core/words/script/splitSentences.ts';
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { setupPhrases } from '@vantora/studio-contracts/podcast/talkWords.data.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import { isSameVoice } from './findRestart.ts';

export interface SetupSpan extends RecordingSpan {
  /** "break": the recording ran on while nobody worked. */
  why: 'before' | 'after' | 'aside' | 'break';
}

/** Nobody sets up for longer, and nobody talks about the devices in the middle of a talk. */
const longestSetup: Seconds = 900;
/**
 * Share of the recording, at either end, in which setup talk is looked for.
 */
const setupShare = 0.25;
/** After "shall we start" the talk begins within this time, or it had begun before. */
const greetingWithin: Seconds = 30;
const breakLength: Seconds = 60;
/** Words around a phrase: more, and it is about something else. */
const around = { technical: 5, starts: 2, ends: 4, asides: 4 };
const greetingWords = 8;

const mostSetup = 0.25;
const longestBreak: Seconds = 20 * 60;
/** Before the first word of the talk. */
const breath: Seconds = 0.4;

interface Sentence extends RecordingSpan {
  /**
   * Plain words with a space at both ends, so that a phrase matches whole words even at the edges.
   */
  text: string;
  words: number;
}

/** Where people talk about the recording and not in it. */
export function findSetupTalk(words: readonly RecordedWord[], duration: Seconds): SetupSpan[] {
  const sentences = sentencesOf(words);
  // A recording of 60 s gives 15 s; from an hour on, the limit of 900 s holds.
  const window = Math.min(longestSetup, duration * setupShare);
  const spans: SetupSpan[] = [];

  const early = sentences.filter(({ start }) => start < window);
  const isTechnical = (sentence: Sentence) => saysAlone(sentence, 'technical');
  // The last cue counts, so whatever is said between earlier cues goes as well.
  const last = early.findLastIndex((sentence) => isTechnical(sentence) || saysAlone(sentence, 'starts'));
  if (last >= 0) {
    const cue = early[last]!;
    const greeting = sentences
      .slice(last + 1)
      .find((sentence) => sentence.start - cue.end < greetingWithin && greets(sentence));
    // Without a greeting, the sentence after the last cue opens the talk, but just when somebody
    // spoke of the technical side. A mere "starts" phrase is too weak and cuts nothing.
    const next = greeting ?? (early.some(isTechnical) ? sentences[last + 1] : undefined);
    // When the talk follows at once, the breath would reach back into the cue; the cut then ends
    // where the cue does.
    if (next) spans.push({ start: 0, end: Math.max(cue.end, next.start - breath), why: 'before' });
  }

  const ending = sentences.find((sentence) => sentence.start > duration - window && saysAlone(sentence, 'ends'));
  if (ending) spans.push({ start: ending.start, end: duration, why: 'after' });

  const from = spans.find(({ why }) => why === 'before')?.end ?? 0;
  // Sentences already inside the first or last span are left out, so no aside is reported twice.
  const inTalk = sentences.filter(({ start }) => start >= from && start < (ending?.start ?? Infinity));
  for (const [at, sentence] of inTalk.entries()) {
    if (saysAlone(sentence, 'asides')) spans.push({ start: sentence.start, end: sentence.end, why: 'aside' });
    // A gap from 100 to 220 s becomes a break from 100.4 to 219.6, with a breath left on both
    // sides.
    const next = inTalk[at + 1];
    if (next && next.start - sentence.end > breakLength)
      spans.push({ start: sentence.end + breath, end: next.start - breath, why: 'break' });
  }
  return spans.toSorted((a, b) => a.start - b.start);
}

function sentencesOf(words: readonly RecordedWord[]): Sentence[] {
  const sentences: Sentence[] = [];
  let run: RecordedWord[] = [];
  for (const [at, word] of words.entries()) {
    run.push(word);
    if (!isSentenceEnd(word) && isSameVoice(word, words[at + 1])) continue;
    // Apostrophes go, so "let's" is compared as "lets" and a phrase in the list has to be written
    // that way.
    const text = run.map((one) => plainWord(one.text).replaceAll(/['’]/g, '')).join(' ');
    sentences.push({ start: run[0]!.start, end: word.end, text: ` ${text} `, words: run.length });
    run = [];
  }
  return sentences;
}

/**
 * The allowance is added to the phrase's own length: a technical phrase of three words counts in
 * sentences of up to eight.
 */
const saysAlone = ({ text, words }: Sentence, kind: keyof typeof around): boolean =>
  setupPhrases[kind].some((phrase) => words <= phrase.split(' ').length + around[kind] && text.includes(` ${phrase} `));

const greets = ({ text }: Sentence): boolean => {
  const opening = ` ${text.trim().split(' ').slice(0, greetingWords).join(' ')} `;
  return setupPhrases.greetings.some((phrase) => opening.includes(` ${phrase} `));
};

/** So much talk about a recording is no setup: the speakers were told apart wrongly, or the words were. */
export function limitSetupTalk(
  spans: readonly SetupSpan[],
  duration: Seconds,
): { spans: readonly SetupSpan[]; note?: string } {
  const total = spans.reduce((sum, { start, end }) => sum + end - start, 0);
  // All spans are given up, not just the surplus: if the total is wrong, none of them can be
  // relied on.
  const noted = (what: string) => ({
    spans: [],
    note: `Setup and direction talk was not cut: it would have taken ${what}, which is more than it should be. Check the mics in Who's who, then restyle.`,
  });
  if (total > duration * mostSetup) return noted(`${Math.round((total / duration) * 100)}% of the episode`);
  const pause = spans.find(({ why, start, end }) => why === 'break' && end - start > longestBreak);
  if (!pause) return { spans };
  const seconds = Math.round(pause.end - pause.start);
  // A break of 1265 s reads "21:05".
  return noted(`one stretch of ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`);
}
