import type { Word, WordBlock } from '../page/readWords.ts';

/** A thing to tell of some words. `time`: where the film shows it. */
export interface WordFault {
  code: string;
  message: string;
  fixHint: string;
  time: number;
}

/**
 * How much of each word can be seen, 0 to 1, how far it stands out from what is behind it, as a contrast, and how much of
 * that has nearly its own colour, 0 to 1.
 */
export interface Ink {
  share: number;
  contrast: number;
  lostIn: number;
}

interface Frame {
  width: number;
  height: number;
}

/** As a share of the frame's shorter side: smaller letters are lost on a phone. */
const smallestLetters = 0.022;
const shortestSeconds = 0.5;
const secondsAWord = 0.15;
/** A word's ink that is drawn at all changes more of its box than this. */
const leastInk = 0.01;
const leastContrast = 1.3;
/** Of what is smaller than such letters, as a share of the frame's shorter side. */
const leastSmallContrast = 2;
const smallLetters = 0.05;
const mostLostIn = 0.04;

const short = (text: string) => `“${text.length > 40 ? `${text.slice(0, 40).trim()}…` : text}”`;
const seconds = (value: number) => `${Number(value.toFixed(1))} s`;

/** What a viewer would not see or not manage to read at this moment: the worst of it. */
export function judgeWords(
  block: WordBlock,
  { ink, moment, words }: { ink: readonly (Ink | undefined)[]; moment: number; words: readonly Word[] },
  frame: Frame,
): WordFault | undefined {
  const { place, shownSeconds, text } = block;
  const time = Number(moment.toFixed(2));
  const name = `${short(text)} (${place})`;
  const side = outsideBy(words, frame);
  if (side)
    return {
      code: 'words_outside',
      message: side === 'all' ? `${name} lies outside the frame.` : `${name} is cut off by the ${side} of the frame.`,
      fixHint:
        'Move it inside, break the line or make it smaller. Words that leave the frame on purpose have data-runs-out.',
      time,
    };

  const shares = ink.flatMap((one) => (one ? [one.share] : []));
  // Where something lies over the end of a line, its first words tell how much ink the others should have.
  const least = Math.max(leastInk, 0.3 * Math.max(...shares, 0));
  // A dash has little ink.
  const lost = words.filter((word, index) => /[\p{L}\p{N}]/u.test(word.text) && (ink[index]?.share ?? 1) < least);
  if (lost.length > 0) {
    const which = lost.length === words.length ? name : `${short(lost.map((word) => word.text).join(' '))} in ${name}`;
    return {
      code: 'words_unseen',
      message: `${which} cannot be seen: something covers it, or it has the colour of what is behind it.`,
      fixHint: 'Bring it to the front, or give it another colour.',
      time,
    };
  }
  const letters = block.letterHeight / Math.min(frame.width, frame.height);
  const contrasts = ink.flatMap((one) => (one ? [one.contrast] : []));
  if (Math.min(...contrasts) < (letters < smallLetters ? leastSmallContrast : leastContrast))
    return {
      code: 'words_faint',
      message: `${name} hardly differs from what is behind it.`,
      fixHint: 'Make the words lighter or darker, or calm the picture behind them.',
      time,
    };

  const crossed = words.filter((_, index) => (ink[index]?.lostIn ?? 0) > mostLostIn);
  if (crossed.length > 0)
    return {
      code: 'words_crossed',
      message: `${crossed.length === words.length ? name : `${short(crossed.map((word) => word.text).join(' '))} in ${name}`} runs into something behind it that has nearly the same colour.`,
      fixHint: 'Move one of them, or give them colours that differ. Leave it where it is struck out on purpose.',
      time,
    };

  if (letters < smallestLetters)
    return {
      code: 'words_small',
      message: `${name} is ${Math.round(block.letterHeight)} px high, too small to be read on a phone.`,
      fixHint: 'Make it larger, or leave it out. Words that are only a pattern have aria-hidden="true".',
      time,
    };
  const needed = Math.max(shortestSeconds, secondsAWord * text.split(' ').length);
  if (!block.isCaption && shownSeconds < needed)
    return {
      code: 'words_short',
      message: `${name} is there for ${seconds(shownSeconds)}; reading it takes ${seconds(needed * 2)}.`,
      fixHint: 'Show it longer, or say it in fewer words.',
      time,
    };
  return undefined;
}

function outsideBy(words: readonly Word[], { height, width }: Frame): string | undefined {
  // A letter's box is larger than its ink.
  const slack = (word: Word) => word.height * 0.25;
  const beyond: [string, Word[]][] = [
    ['left edge', words.filter((word) => word.left < -slack(word))],
    ['right edge', words.filter((word) => word.left + word.width > width + slack(word))],
    ['top', words.filter((word) => word.top < -slack(word))],
    ['bottom', words.filter((word) => word.top + word.height > height + slack(word))],
  ];
  const gone = words.filter(
    (word) => word.left >= width || word.top >= height || word.left + word.width <= 0 || word.top + word.height <= 0,
  );
  if (words.length > 0 && gone.length === words.length) return 'all';
  return beyond.find(([, found]) => found.length > 0)?.[0];
}
