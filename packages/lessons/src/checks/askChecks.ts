/*
 * Judges the person's asks in two ways: whether one of them is a complete brief, and how many
 * pointed at an element. Both checks read the asks through `askedFor`, which answers with a
 * verdict when they cannot be read, and both pass that verdict on. The patterns look only for
 * signs of a length, a shape and quoted words, not for their meaning.
 */
import { type Check, type CheckContext, numberIn, type Parameters, unverified, verdict } from './check.ts';

// What the person has asked an agent for, and what they have done by hand.

const numbers = 'one|two|three|four|five|six|seven|eight|nine|ten|twelve|fifteen|twenty|thirty|forty|sixty|ninety';
/**
 * The digits may not follow another digit, so "6-second" and "30s" count while "1980s" does not:
 * "198" is followed by 0, and a later start has a digit before it.
 */
const length = new RegExp(String.raw`(?:(?<!\d)\d{1,3}(?:[.,]\d+)?|\b(?:${numbers}))[\s-]*(?:s|secs?|seconds?)\b`, 'i');
const shapes = String.raw`\d+\s*[:x×]\s*\d+|square|vertical|horizontal|portrait|landscape|upright|wide\s?screen`;
const places =
  'reels?|stor(?:y|ies)|shorts|feed|posts?|website|site|homepage|landing page|header|banner|newsletter|email|presentation|slides?|keynote|talk|phones?|screens?|tv|billboard|instagram|tiktok|youtube|linkedin';
const shape = new RegExp(String.raw`\b(?:${shapes}|${places})\b`, 'i');
/**
 * A single quote opens only where no letter comes before it and closes only where none follows, so
 * the apostrophes in "It's" and "doesn't" make no quotation.
 */
const quoted = /["“„«][^"“”»]*[\p{L}\p{N}][^"“”»]*["“”»]|(?<!\p{L})['‘‚][^'’\n]*[\p{L}\p{N}][^'’\n]*['’](?!\p{L})/u;

const needs = [
  { name: 'duration', pattern: length, lack: 'No length in seconds' },
  { name: 'shape', pattern: shape, lack: 'No shape or where it plays' },
  { name: 'quoted', pattern: quoted, lack: 'No words in quotes' },
];

/** What a brief needs and this one has not. */
export const lacksOf = (text: string, asked: Parameters): string[] =>
  needs.filter(({ name, pattern }) => asked[name] === true && !pattern.test(text)).map(({ lack }) => lack);

async function askedFor(context: CheckContext) {
  const asks = await context.asks();
  return asks ?? unverified("Couldn't read what you have asked for in this project.");
}

/**
 * Asks are not added up: the one that lacks least decides. If two asks lack two things and one,
 * only the one is reported.
 */
export const briefAsk: Check = async (context, parameters) => {
  const asks = await askedFor(context);
  if (!Array.isArray(asks)) return asks;
  const [best] = asks.map(({ text }) => lacksOf(text, parameters)).toSorted((one, other) => one.length - other.length);
  if (!best) return verdict(false, 'No ask yet. Send your brief in the chat.');
  return best.length
    ? verdict(false, `${best.join('. ')}. Send an ask with all three.`)
    : verdict(true, 'You sent an ask with what a brief needs.');
};

export const pointedAt: Check = async (context, parameters) => {
  const asks = await askedFor(context);
  if (!Array.isArray(asks)) return asks;
  const count = asks.filter(({ targets }) => targets.some((kind) => /^elements?$/.test(kind))).length;
  return count >= numberIn(parameters, 'min', 1)
    ? verdict(true, `${count} of your runs pointed at something.`)
    : verdict(false, 'Point at it: click the thing in the preview, then say exactly what changes.');
};
