/*
 * Finds the names by which people are introduced in a list of words, with the time of the first
 * mention of each. A word opens a name when it is written like one, no sentence ends right before
 * it, and the words before it are one of the introducing phrases. Further words that look like
 * names are then added to it.
 */
import { isSentenceEnd } from '@vantora/core/words/script/splitSentences.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';

interface Word {
  text: string;
  start: Seconds;
}

/** Behind these comes a name, and nothing else that is written with a capital. */
const introducing = [
  ...[
    'my name is',
    'my name’s',
    "my name's",
    'my guest is',
    'my guest today is',
    'with me is',
    'joined by',
    'i am',
    'i’m',
    "i'm",
  ],
  ...['this is', 'please welcome', 'ich heiße', 'mein name ist', 'mein gast ist', 'mein gast heute ist', 'bei mir ist'],
  ...[
    'je m’appelle',
    "je m'appelle",
    'mon invité est',
    'mon invitée est',
    'me llamo',
    'mi nombre es',
    'mi invitado es',
  ],
].map((phrase) => phrase.split(' '));
const longestName = 3;

const isNamed = ({ text }: Word) => /^\p{Lu}[\p{L}’'-]+/u.test(text) && !/^I['’]/.test(text);

/** Where somebody is told by name for the first time. */
export function introductionsIn(words: readonly Word[]): { name: string; at: Seconds }[] {
  const found = new Map<string, Seconds>();
  for (let at = 1; at < words.length; at += 1) {
    const word = words[at]!;
    if (!isNamed(word) || isSentenceEnd(words[at - 1]!) || !introducing.some((phrase) => endsWith(words, at, phrase)))
      continue;
    const run = [word];
    // Punctuation closes a name: “Ingrid,” stands alone, whatever follows. So does the third word.
    while (run.length < longestName && !/[\p{P}]$/u.test(run.at(-1)!.text)) {
      const next = words[at + run.length];
      if (!next || !isNamed(next)) break;
      run.push(next);
    }
    // “Dahl’s” becomes “Dahl”, so that both forms count as one person.
    const name = run.map(({ text }) => text.replace(/[’']s$/u, '').replaceAll(/^\p{P}+|\p{P}+$/gu, '')).join(' ');
    if (!found.has(name)) found.set(name, word.start);
  }
  return [...found].map(([name, start]) => ({ name, at: start }));
}

/**
 * Compares the words right before `at`. Too near the start the missing ones count as empty text,
 * which matches no part of a phrase.
 */
const endsWith = (words: readonly Word[], at: number, phrase: readonly string[]): boolean =>
  phrase.every((part, place) => plainWord(words[at - phrase.length + place]?.text ?? '') === part);
