/** Which cuts a person who cleans up a talk is likely to make next, without asking anybody. */
import type { SuggestedCut } from '@vantora/studio-contracts/bridge/areas/script.ts';
import { isFiller, plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import type { CutRules, PlannedCut, RetakeGroup, ScriptBlock } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { pauseBetween, pauseFloor, stretchKey } from './cleanupStretches.ts';
import { keptTake } from './findRetakes.ts';
import { stretchOver } from './selectionStretch.ts';

export const FIRST_RULES: CutRules = { pauseFloor, kept: [] };

/** A phrase that was cut by hand is looked for elsewhere; a single word only once it was cut twice. */
const longestPhrase = 4;

interface Heard {
  word: ScriptWord;
  block: ScriptBlock;
}

/**
 * The key by which phrases are compared: kept ones, those cut by hand and those on offer all pass
 * through here. Words of which `plainWord` leaves nothing drop out, so runs of different length
 * can share a key.
 */
const said = (words: readonly { text: string }[]): string =>
  words
    .map(({ text }) => plainWord(text))
    .filter(Boolean)
    .join(' ');

interface PlanParts {
  rules: CutRules;
  /** As `findRetakes` finds them in these blocks. */
  retakes: readonly RetakeGroup[];
  /** What an agent expects. */
  batch?: readonly SuggestedCut[];
}

/** In the film's order. */
export function planCuts(blocks: readonly ScriptBlock[], { rules, retakes, batch = [] }: PlanParts): PlannedCut[] {
  const all = blocks.flatMap((block) => block.words.map((word) => ({ word, block })));
  const heard = all.filter(({ word }) => !word.cut && !word.silenced);
  // A word goes to the first offer that takes it, so the order of the passes below ranks them: the
  // agent's batch, retakes, phrases cut before, fillers.
  const taken = new Set<ScriptWord>();
  const planned: PlannedCut[] = [];
  const kept = new Set(rules.kept);

  // Takes a run whole or not at all: one word that is already taken, or a phrase that the person
  // keeps, drops it, even where the agent suggested it.
  function offer(run: readonly Heard[], why: string, agent?: true): void {
    const words = run.map(({ word }) => word);
    if (words.length === 0 || words.some((word) => taken.has(word)) || kept.has(said(words))) return;
    for (const word of words) taken.add(word);
    const [{ block }, last] = [run[0]!, words.at(-1)!];
    const stretch = { ...stretchOver(words), take: block.family };
    planned.push({ ...planOf(stretch, block), start: words[0]!.start, end: last.end, why, ...(agent && { agent }) });
  }

  for (const { src, from, to, why } of batch) {
    // Only words that lie wholly inside the suggested stretch count, give or take `SNAP_S` at
    // either edge.
    const run = heard.filter(
      ({ word }) => word.src === src && word.source.start >= from - SNAP_S && word.source.end <= to + SNAP_S,
    );
    // Where the recording plays twice, the first time stands for both.
    offer(
      run.filter(({ block }) => block === run[0]?.block),
      why || 'Your agent would cut this',
      true,
    );
  }
  // Looked up by the word object itself, so the retakes must hold the same objects as the blocks.
  // Words already cut or silenced are not in it and fall out of their take.
  const blockOf = new Map(heard.map(({ word, block }) => [word, block]));
  for (const group of retakes) {
    const best = keptTake(group);
    for (const [number, take] of group.takes.entries())
      if (number !== best)
        offer(
          take.flatMap((word) => (blockOf.has(word) ? { word, block: blockOf.get(word)! } : [])),
          'Said again, better',
        );
  }
  const phrases = phrasesCutByHand(all);
  for (const [at, { word }] of heard.entries()) {
    const run = runFrom(heard, at);
    // Longest first, so that a long phrase claims its words before a shorter one that begins it.
    for (let length = run.length; length > 0 && phrases.size > 0; length -= 1)
      if (phrases.has(said(run.slice(0, length).map((one) => one.word))))
        offer(run.slice(0, length), 'You have cut this before');
    // A run has at most four words, so of five fillers in a row the first four are one offer and
    // the fifth is another.
    const fillers = run.findIndex((one) => !isFiller(one.word.text));
    offer(run.slice(0, fillers === -1 ? run.length : fillers), 'A filler');

    const next = run[1];
    const silence = next ? next.word.source.start - word.source.end : 0;
    const pause = next && pauseBetween(word, next.word, rules.pauseFloor);
    // What is left of a pause that was cut is no pause any more.
    if (!pause || next.word.start - word.end < silence - SNAP_S) continue;
    // What stays on either side: a silence of 2.2 s with a cut of 1.8 s gives 0.2 s.
    const room = (silence - (pause.to - pause.from)) / 2;
    planned.push({
      ...planOf({ ...pause, take: next.block.family }, next.block),
      start: word.end + room,
      end: next.word.start - room,
      pause: silence,
      why: `${silence.toFixed(1)} s of silence`,
    });
  }
  return planned.toSorted((a, b) => a.start - b.start);
}

const planOf = (stretch: WordStretch, { key }: ScriptBlock) => ({ id: stretchKey(stretch), clip: key, stretch });

/** What is said on from there, in the same clip and without a word missing. */
function runFrom(heard: readonly Heard[], from: number): Heard[] {
  // Cut words are absent from `heard`, so a jump in the index shows that one is missing. The
  // family is compared and not the block, so a run can go on over the join between two pieces of
  // one clip.
  const run = [heard[from]!];
  for (const one of heard.slice(from + 1, from + longestPhrase)) {
    const { word, block } = run.at(-1)!;
    if (one.word.src !== word.src || one.word.index !== word.index + 1 || one.block.family !== block.family) break;
    run.push(one);
  }
  return run;
}

function phrasesCutByHand(all: readonly Heard[]): Set<string> {
  const counts = new Map<string, number>();
  const note = (run: readonly ScriptWord[]) => {
    // A longer run is not shortened to fit, it teaches nothing. Runs of fillers alone are left to
    // the filler pass.
    const phrase = run.length > 0 && run.length <= longestPhrase ? said(run) : '';
    if (phrase && !run.every(({ text }) => isFiller(text))) counts.set(phrase, (counts.get(phrase) ?? 0) + 1);
  };
  let run: ScriptWord[] = [];
  for (const { word } of all) {
    const last = run.at(-1);
    const isOut = word.cut && word.cutBy === 'person';
    if (isOut && last && last.src === word.src && last.index === word.index - 1) run.push(word);
    else {
      note(run);
      run = isOut ? [word] : [];
    }
  }
  // No word follows the last run to close it.
  note(run);
  return new Set([...counts].flatMap(([phrase, count]) => (count > 1 || phrase.includes(' ') ? phrase : [])));
}

/** What is learned from a cut that the person does not want, and how it is said to them. */
export function learnFrom(rules: CutRules, { pause, stretch }: PlannedCut): { rules: CutRules; told: string } {
  // Only pauses carry `pause`. The text goes through `said` so that it equals the key that `offer`
  // looks up.
  if (pause === undefined) {
    const text = said(stretch.text.split(' ').map((word) => ({ text: word })));
    return { rules: { ...rules, kept: [...rules.kept, text] }, told: `“${text}” stays wherever it is said.` };
  }
  // At least 0.05 s above the pause, so that it is not offered again: 2.2 gives ceil(22.5) / 10 =
  // 2.3. A floor that is already higher stays.
  const floor = Math.max(rules.pauseFloor, Math.ceil(pause * 10 + 0.5) / 10);
  return { rules: { ...rules, pauseFloor: floor }, told: `Pauses under ${floor.toFixed(1)} s stay.` };
}
