/** Lines that were said more than once, and which of them the film keeps. */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import type { RetakeGroup } from '@vantora/studio-contracts/words/script.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { WordEdit } from '@vantora/studio-contracts/words/wordStretch.ts';
import { groupedBy } from '../groupedBy.ts';
import { stretchOver } from './selectionStretch.ts';
import { isSentenceEnd, splitSentences } from './splitSentences.ts';

/** Who begins anew takes a breath first. */
const lineBreak: Seconds = 0.6;
/** Words: fewer are said twice by chance. */
const shortestTake = 3;
/** Nobody says so many words twice for effect, whatever sign the recogniser heard at their end. */
const certainTake = 7;
const lookAhead = 12;
const alignWindow = 4;
/** Lines after a take among which it may be said again. */
const nearLines = 4;

/** `words`: in the Script's order, cut ones too. `breath`: the shortest silence before a line. */
export function findRetakes(words: readonly ScriptWord[], breath = lineBreak): RetakeGroup[] {
  return [...groupedBy(words, ({ src }) => src).values()].flatMap((run) => retakesIn(run, breath));
}

function retakesIn(run: readonly ScriptWord[], breath: Seconds): RetakeGroup[] {
  const breaks = run.flatMap((word, at) =>
    at === 0 || word.source.start - run[at - 1]!.source.end >= breath ? [at] : [],
  );
  const lineEnd = (start: number) => breaks.find((at) => at > start) ?? run.length;
  const groups: RetakeGroup[] = [];
  let done = -1;
  for (const first of breaks) {
    if (first <= done) continue;
    const starts = [first];
    for (let from = breaks.indexOf(first); ;) {
      const next = breaks
        .slice(from + 1, from + 1 + nearLines)
        .find((at) => isRetake(run, starts.at(-1)!, at, lineEnd(at)));
      if (next === undefined) break;
      starts.push(next);
      from = breaks.indexOf(next);
    }
    const [before, last] = starts.slice(-2);
    if (last === undefined) continue;
    const end = Math.min(lastTakeEnd(run, before!, last), lineEnd(last) - 1);
    const takes = starts.map((start, at) => run.slice(start, starts[at + 1] ?? end + 1));
    groups.push({ takes, stretches: takes.map((take) => stretchOver(take)), line: run.slice(last, lineEnd(last)) });
    done = end;
  }
  return groups;
}

/** Whether the line at `later` says again all that was said from `earlier` up to it, and perhaps goes on. */
function isRetake(run: readonly ScriptWord[], earlier: number, later: number, lineEnd: number): boolean {
  const [first, again] = [plainWord(run[earlier]!.text), plainWord(run[later]!.text)];
  // Nearly all lines end here: to take them apart is what costs.
  if (again === '' || (first !== '' && first !== again)) return false;
  const line = splitSentences(run.slice(later, lineEnd));
  const said = splitSentences(run.slice(earlier, later));
  if (said.length < shortestTake || line.length < said.length) return false;
  return said.every((token, at) => {
    const again = line[at]!;
    const isLast = at === said.length - 1;
    const isOver = isLast && token.end !== '' && line.length > said.length;
    const endsAlike = (token.end === again.end || (token.end === '' && again.end === '.')) && !isOver;
    const isSame = !token.unheard && plainWord(token.text) === plainWord(again.text);
    return isSame && (endsAlike || (isLast && said.length >= certainTake));
  });
}

/** The last word of the last take: it may go on where the one before broke off. */
function lastTakeEnd(run: readonly ScriptWord[], before: number, last: number): number {
  let sentences = run.slice(before, last).filter(isSentenceEnd).length + 1;
  let bound = run.length - 1;
  const furthest = Math.min(run.length, last + 4 * (last - before) + lookAhead + 2);
  for (let at = last; at < furthest; at += 1) {
    if (!isSentenceEnd(run[at]!)) continue;
    sentences -= 1;
    if (sentences > 0) continue;
    bound = at;
    break;
  }
  let [end, next] = [last, last];
  for (const word of run.slice(before, last)) {
    const found = run
      .slice(next, next + alignWindow + 1)
      .findIndex(({ text }) => plainWord(text) === plainWord(word.text));
    if (found === -1) continue;
    end = next + found;
    next = end + 1;
  }
  end = Math.min(end, bound);
  for (let at = end; at <= Math.min(end + lookAhead, bound); at += 1) if (endsLine(run, at)) return at;
  return end;
}

function endsLine(run: readonly ScriptWord[], at: number): boolean {
  const next = run[at + 1];
  return !next || isSentenceEnd(run[at]!) || next.source.start - run[at]!.source.end >= lineBreak;
}

/** The take of which most is still in the film; undefined where nothing is. */
export function keptTake({ takes }: RetakeGroup): number | undefined {
  const kept = takes.map((take) => take.filter(({ cut }) => !cut).length / take.length);
  const most = Math.max(...kept);
  return most > 0 ? kept.lastIndexOf(most) : undefined;
}

/** Null where the pressed take is the one that the film keeps. `takeOf`: the clip family in which a word is placed. */
export function switchTake(
  group: RetakeGroup,
  pressed: number,
  takeOf: (word: ScriptWord) => string | undefined,
): { edits: WordEdit[]; label: string } | null {
  const kept = keptTake(group);
  if (kept === undefined || kept === pressed || !group.takes[pressed]) return null;
  const edit = (kind: WordEdit['kind'], number: number): WordEdit => {
    const take = takeOf(group.takes[number]![0]!);
    return { ...group.stretches[number]!, kind, ...(take !== undefined && { take }) };
  };
  return {
    edits: [edit('restore', pressed), edit('cut', kept)],
    label: `Kept take ${pressed + 1} of ${group.takes.length}`,
  };
}
