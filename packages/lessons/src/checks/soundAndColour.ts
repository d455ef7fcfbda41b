/*
 * Checks captions, accent colours and the level of the music from what is written in the pages.
 * Words and colours are gathered over all pages into sets, so repeats count once, and then
 * compared with what the lesson allows. The music passes on the first of three grounds that holds:
 * its own volume, an effect that makes room for the voice, or volume automation that stays low
 * while the voice speaks.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { laneValueAt, readLanes } from '@vantora/core/lanes/automation.ts';
import { readChain } from '@vantora/core/lanes/effectChain.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { type Check, numberIn, textIn, textsIn, unverified, verdict } from './check.ts';
import { clipTiming, type Film, findIn, isMadeByScript } from './film.ts';
import { styleBlocksOf } from './styleText.ts';

/**
 * An apostrophe inside a word stays, so "Don't stop" gives `don't` and `stop`. Text without words
 * gives an empty list.
 */
const wordsIn = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]+(?:['’][\p{L}\p{N}]+)*/gu) ?? [];
const unseen = new Set(['script', 'style', 'title', 'template']);

/**
 * Texts are joined with a space, so words in neighbouring elements don't run together. A word
 * split over two elements is therefore not found whole.
 */
function shownWords({ pages }: Film): Set<string> {
  const texts = pages.flatMap(({ page }) =>
    [...elementsIn(page.documentElement)]
      .filter(({ tagName }) => !unseen.has(tagName))
      .flatMap(({ childNodes }) => childNodes.flatMap((node) => ('value' in node ? node.value : []))),
  );
  return new Set(wordsIn(texts.join(' ')));
}

export const spokenOnScreen: Check = ({ film }, parameters) => {
  const asked = textsIn(parameters, 'words').map((word) => word.toLowerCase());
  // Rounded up: 7 words at 0.6 make 4.2, so 5 are needed. A word listed twice counts twice, on
  // both sides.
  const needed = Math.ceil(asked.length * numberIn(parameters, 'fraction', 0.6));
  const shown = shownWords(film);
  const found = asked.filter((word) => shown.has(word)).length;
  if (found >= needed) return verdict(true, `${found} of the ${asked.length} spoken words are on screen.`);
  // Asked only once the count falls short, so a film with scripts still passes when its pages hold
  // enough words.
  if (isMadeByScript(film))
    return unverified("Couldn't confirm the captions: a script draws them. Ask Zibbo to say what is on screen.");
  return verdict(false, `${needed} of the ${asked.length} spoken words must be on screen as captions; ${found} are.`);
};

const colour = /#[\da-f]{6}\b|#[\da-f]{3}\b|rgba?\([^)]*\)/gi;

/**
 * Short hex is doubled, so `#f80` reads as `ff8800` and gives 255, 136 and 0. For `rgba` the first
 * three numbers are taken and the opacity is left out.
 */
function channelsOf(text: string): [red: number, green: number, blue: number] | undefined {
  const hex = text.startsWith('#') ? text.slice(1) : undefined;
  const pairs = hex?.length === 3 ? hex.match(/./g)!.map((digit) => digit + digit) : hex?.match(/../g);
  const values =
    pairs?.map((pair) => Number.parseInt(pair, 16)) ??
    text
      .match(/[\d.]+/g)
      ?.slice(0, 3)
      .map(Number);
  return values?.length === 3 ? (values as [number, number, number]) : undefined;
}

/** Thirty degrees of the colour circle count as one accent. Greys, and what is nearly black or white, are none. */
export function accentOf(text: string): number | undefined {
  const channels = channelsOf(text.toLowerCase());
  if (!channels) return undefined;
  const [red, green, blue] = channels;
  const [least, most] = [Math.min(...channels), Math.max(...channels)];
  const spread = most - least;
  // Near black or white the channels lie close together, as they do in a grey, so this one test
  // drops them all.
  if (spread < 64) return undefined;
  const turn =
    most === red ? (green - blue) / spread : most === green ? 2 + (blue - red) / spread : 4 + (red - green) / spread;
  // `turn` counts in steps of sixty degrees. For `#ff8800` it is 136 / 255, about 0.53, which
  // gives 13.07 and so part 1. Adding 12 keeps the turns below red from going negative: `#ff0088`
  // lands in part 11.
  return Math.round(turn * 2 + 12) % 12;
}

export const accentColors: Check = ({ film }, parameters) => {
  const max = numberIn(parameters, 'max');
  const styles = film.pages.flatMap(({ page }) => [
    styleBlocksOf(page),
    ...[...elementsIn(page.documentElement)].map((element) => element.getAttribute('style') ?? ''),
  ]);
  // Compared with undefined because red is part 0, which a plain truth test would drop.
  const accents = new Set((styles.join('\n').match(colour) ?? []).map(accentOf).filter((one) => one !== undefined));
  const found = `${accents.size} accent ${accents.size === 1 ? 'color' : 'colors'}.`;
  if (accents.size <= max) return verdict(true, found);
  return verdict(false, `${found} Ask for ${max === 1 ? 'one accent color' : `at most ${max} accent colors`}, named.`);
};

export const musicUnderVoice: Check = ({ film }, parameters) => {
  const max = numberIn(parameters, 'max');
  const [music] = findIn(film, textIn(parameters, 'music')).filter(
    ({ element }) => element.id !== '' || element.hasAttribute('src'),
  );
  if (!music) return unverified("Couldn't find the music track in your piece.");
  const written = music.element.getAttribute(ATTRIBUTE.volume)?.trim();
  // No volume, or an empty one, means full volume.
  const level = written ? Number(written) : 1;
  const percent = `${Math.round(level * 100)}%`;
  if (level <= max) return verdict(true, `The music plays at ${percent}.`);
  if (readChain(music.element.getAttribute(ATTRIBUTE.effects)).nodes.some((node) => node.enabled && node.fromCarve))
    return verdict(true, 'The music makes room for the voice.');

  const [voice] = findIn(film, textIn(parameters, 'voice', '#voice'));
  const said = voice && clipTiming(voice);
  // A start that is not known is NaN, and counts as 0.
  const begins = clipTiming(music).start || 0;
  // The voice's time is put on the music's own clock. Music from 2s and a voice from 5s for 10s
  // give a window of 3 to 13.
  const window =
    said && said.duration > 0 ? { from: said.start - begins, to: said.start - begins + said.duration } : undefined;
  const isLow = readLanes(music.element.getAttribute(ATTRIBUTE.automation)).some((lane) => {
    if (lane.target !== 'volume' || !lane.points.length) return false;
    // Without a known time for the voice, every point of the lane has to be low.
    const inside = lane.points.filter(({ t }) => !window || (t > window.from && t < window.to)).map(({ v }) => v);
    // The lane may have no point inside the window, or be loud just as the voice starts or ends,
    // so its value is read at both edges too.
    const atEdges = window ? [window.from, window.to].map((at) => laneValueAt(lane, at)!) : [];
    // Automation scales the volume: a level of 0.8 with a point at 0.25 plays at 0.2.
    return [...inside, ...atEdges].every((value) => level * value <= max);
  });
  if (isLow) return verdict(true, 'The music stays low under the voice.');
  return verdict(
    false,
    `The music is as loud as the voice (${percent}). Turn it down under the voice, or ask the music to make room for the voice.`,
  );
};
