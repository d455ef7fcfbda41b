import { pauseBetween, pauseFloor, stretchKey } from '@vantora/core/words/script/cleanupStretches.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import type { ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { Span } from '@vantora/studio-contracts/units.ts';
import type { SpeakerHint, SpeakerNames } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';

/** A paragraph of what one person says. Its words are counted through the whole Script. */
export interface Turn {
  /** The place of its first word. */
  from: number;
  /** Somebody else has spoken before, or another recording. */
  opens: boolean;
  words: readonly ScriptWord[];
  block: ScriptBlock;
  speaker?: { label: string; name: string };
  /** A name that an agent has heard this speaker give. */
  hint?: SpeakerHint;
}

/** The words of one clip, also where cuts have made several of it. */
export interface ScriptSection extends Span {
  key: string;
  name: string;
  /** The place of its first word. */
  from: number;
  blocks: readonly ScriptBlock[];
}

/** `isTalk`: people answer each other from clip to clip, and all of it is read as one. */
export function sectionsOf(blocks: readonly ScriptBlock[], isTalk = false): ScriptSection[] {
  const sections: (ScriptSection & { blocks: ScriptBlock[] })[] = [];
  let from = 0;
  for (const block of blocks) {
    const last = sections.at(-1);
    if (last && (isTalk || last.blocks[0]!.family === (block.within ?? block.family))) {
      last.blocks.push(block);
      last.end = Math.max(last.end, block.end);
    } else if (block.words.length > 0)
      sections.push({ key: block.key, name: block.label, start: block.start, end: block.end, from, blocks: [block] });
    from += block.words.length;
  }
  return sections;
}

export const languageName = (code: string | undefined): string | undefined => {
  try {
    return code && new Intl.DisplayNames(['en'], { type: 'language' }).of(code);
  } catch {
    return undefined;
  }
};

/** Words after which a paragraph ends with its sentence, and after which it ends in any case. */
const [LONG, LONGEST] = [45, 110];

/** A silence between two words of one recording, and what is left of it in the film. */
export interface Pause {
  was: number;
  now: number;
}

/** The speaker's name; without one, a number. Labels that are one person answer the same. */
function speakerOf({ src, speaker }: Pick<ScriptWord, 'src' | 'speaker'>, { names, into }: SpeakerNames) {
  if (speaker === undefined) return undefined;
  const label = into[src]?.[speaker] ?? speaker;
  const number = Number(/\d+$/.exec(label)?.[0] ?? 0) + 1;
  return { label, name: names[src]?.[label] ?? `Speaker ${number}` };
}

export function turnsOf(blocks: readonly ScriptBlock[], speakers: SpeakerNames): Turn[] {
  const turns: (Turn & { words: ScriptWord[] })[] = [];
  let count = 0;
  for (const block of blocks) {
    for (const [at, word] of block.words.entries()) {
      const speaker = speakerOf(word, speakers);
      const last = turns.at(-1);
      const isOther = at === 0 && (block.para || last?.block.family !== (block.within ?? block.family));
      const opens = !last || isOther || (!block.within && last.speaker?.label !== speaker?.label);
      const length = last?.words.length ?? 0;
      const isLong = length >= LONGEST || (length >= LONG && /[.!?…]["”’)]?$/.test(last!.words.at(-1)!.text));
      if (opens || isLong) turns.push({ from: count, opens, words: [word], block, ...(speaker && { speaker }) });
      else last.words.push(word);
      count += 1;
    }
  }
  return turns;
}

/** For each turn the names of the others in its recording, a name on each line. */
export function otherSpeakers(turns: readonly Turn[]): Map<Turn, string> {
  const people = new Map<string, Map<string, string>>();
  const peopleOf = ({ block: { src } }: Turn) => people.get(src) ?? people.set(src, new Map()).get(src)!;
  for (const turn of turns) if (turn.speaker) peopleOf(turn).set(turn.speaker.label, turn.speaker.name);
  return new Map(
    turns.flatMap((turn) => {
      const others = [...peopleOf(turn)].filter(([label]) => label !== turn.speaker?.label);
      return turn.speaker ? [[turn, others.map(([, name]) => name).join('\n')] as const] : [];
    }),
  );
}

export function pauseAfter(word: ScriptWord, next: ScriptWord | undefined): Pause | null {
  if (!next || next.src !== word.src || next.index !== word.index + 1 || word.cut || next.cut) return null;
  const was = next.source.start - word.source.end;
  return was < pauseFloor ? null : { was, now: Math.min(was, Math.max(0, next.start - word.end)) };
}

export const isShortened = ({ was, now }: Pause): boolean => was - now > 0.2;

/** The keys of pauses that the film has shortened already. */
export function shortenedPauses(words: readonly ScriptWord[]): Set<string> {
  const heard = words.filter(({ cut }) => !cut);
  return new Set(
    heard.flatMap((word, at) => {
      const next = heard[at + 1];
      const pause = pauseAfter(word, next);
      const stretch = pause && isShortened(pause) ? pauseBetween(word, next!) : null;
      return stretch ? stretchKey(stretch) : [];
    }),
  );
}

/** Where these words stand one after another, whatever is written between them. */
export function findWords(words: readonly ScriptWord[], text: string): [from: number, to: number][] {
  const wanted = text.split(/\s+/).map(plainWord).filter(Boolean);
  if (wanted.length === 0) return [];
  const plain = words.map((word) => plainWord(word.text));
  return plain.flatMap((_, at): [number, number][] => {
    // The last word may still be under the hand.
    const fits = wanted.every((one, place) =>
      place === wanted.length - 1 ? plain[at + place]?.startsWith(one) : plain[at + place] === one,
    );
    return fits ? [[at, at + wanted.length - 1]] : [];
  });
}

export type CopyForm = 'text' | 'speakers' | 'timestamps';

/** What is heard, as text for elsewhere. */
export function copyScript(turns: readonly Turn[], form: CopyForm, timeText: (seconds: number) => string): string {
  return turns
    .flatMap(({ words, speaker }) => {
      const heard = words.filter(({ cut, silenced }) => !cut && !silenced);
      const [first] = heard;
      if (!first) return [];
      const said = heard.map(({ text }) => text).join(' ');
      if (form === 'timestamps') return `${timeText(first.start)}  ${said}`;
      return form === 'speakers' && speaker ? `${speaker.name}: ${said}` : said;
    })
    .join('\n\n');
}

/** The names with one speaker renamed. Another's name makes them one person. Null: nothing would change. */
export function renameSpeaker(
  all: SpeakerNames,
  { src, label, name }: { src: string; label: string; name: string },
  labels: readonly string[],
): SpeakerNames | null {
  const wanted = name.trim();
  const nameOf = (one: string) => speakerOf({ src, speaker: one }, { ...all, into: {} })!.name;
  if (!wanted || wanted === nameOf(label)) return null;
  const same = labels.find((one) => one !== label && nameOf(one).toLowerCase() === wanted.toLowerCase());
  if (same === undefined) return { ...all, names: { ...all.names, [src]: { ...all.names[src], [label]: wanted } } };
  const moved = Object.entries(all.into[src] ?? {}).map(([from, to]) => [from, to === label ? same : to]);
  const { [label]: _, ...names } = all.names[src] ?? {};
  return {
    names: { ...all.names, [src]: names },
    into: { ...all.into, [src]: { ...Object.fromEntries(moved), [label]: same } },
  };
}
