import { elementsIn } from '@vantora/parsers/html/document.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { idSelector } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { withOwnStarts } from '../gsap/retimeTweens.ts';
import { parseForWrite } from '../gsap/scriptPatch.ts';
import { timelineScripts, type InlineScript } from '../source/timelineScript.ts';
import { cutScript } from './cutScript.ts';
import { groupedBy } from './groupedBy.ts';
import { skippedBy, type Item, type Timeline } from './openTimeline.ts';
import type { Clock } from './hiddenTime.ts';
import { withoutPieceStates, withPieceStates, type ShownPiece } from './pieceStates.ts';
import type { Placed } from './placeItems.ts';

/** Has the animations of a composition follow its clips. */
export function writeAnimations(
  timeline: Timeline,
  { clock, places, joined }: { clock: Clock; places: ReadonlyMap<Item, Placed>; joined: Iterable<Item> },
): void {
  const remembered = new Map<string, Seconds>();
  const clips = clipsIn(timeline);
  const families = new Map([...clips.values()].flatMap((pieces) => pieces.map((item) => [selectorOf(item), pieces])));
  for (const item of joined) families.set(selectorOf(item), clips.get(idSelector(item.family)) ?? []);
  const gone = new Set([...places.values()].flatMap(({ item, isOut }) => (isOut ? [selectorOf(item)] : [])));
  for (const script of scriptsOf(timeline)) {
    const cut = cutScript(openForCut(withoutPieceStates(script.text), timeline, clock), {
      before: timeline.clock,
      after: clock,
      remembered: timeline.tweens,
      firstKey: remembered.size + 1,
      isShown: (selector) => !gone.has(selector),
      targetAt(selector, whole) {
        const pieces = families.get(selector);
        const piece = pieces?.findLast((one) => one.whole.from <= whole + SAME_MOMENT) ?? pieces?.[0];
        return piece ? selectorOf(piece) : selector;
      },
    });
    for (const [key, whole] of cut.remembered) remembered.set(key, whole);
    const shown = [...clips.values()].map((pieces) => shownPieces(pieces, clock, places));
    const text = withPieceStates(
      cut.script,
      shown.filter((pieces) => pieces.length > 1),
      clock,
    );
    if (text !== script.text) timeline.source.editRange(script.start, script.end, text);
  }
  timeline.tweens = remembered;
}

/** Only a tween with a time of its own can follow its clip: where any has to move, all are given theirs. */
function openForCut(script: string, { clock: before, source }: Timeline, after: Clock): string {
  const open = withOwnStarts(script, source.page);
  const starts = open === script ? [] : (parseForWrite(open)?.located ?? []).map(({ animation }) => animation.position);
  const isMoved = (start: Seconds) => Math.abs(after.filmStart(before.wholeStart(start)).at - start) > SAME_MOMENT;
  return starts.some((start) => typeof start === 'number' && isMoved(start)) ? open : script;
}

const selectorOf = ({ element }: Item) => idSelector(element.id);

/** Clips that have been cut, by the selector of their first piece. */
function clipsIn({ items }: Timeline): Map<string, Item[]> {
  const media = items.filter(({ recordings, element }) => recordings.length > 0 && element.id !== '');
  const clips = groupedBy(media, ({ family }) => idSelector(family));
  for (const pieces of clips.values()) pieces.sort((a, b) => a.whole.from - b.whole.from);
  return clips;
}

function shownPieces(pieces: readonly Item[], clock: Clock, places: ReadonlyMap<Item, Placed>): ShownPiece[] {
  return pieces.flatMap((item) => {
    const { start, isOut } = places.get(item)!;
    if (isOut) return [];
    return [{ selector: selectorOf(item), start, whole: item.whole.from + skippedBy(clock, item.whole.from) }];
  });
}

/** Those of the composition itself: not of one that lies in it, nor of the one that it lies in. */
function scriptsOf({ html, source, root }: Timeline): InlineScript[] {
  const compositions = [...elementsIn(source.page.documentElement)].filter(
    (element) => element.hasAttribute(ATTRIBUTE.compositionId) && element.sourceCodeLocation,
  );
  return timelineScripts(html).filter(({ start }) => {
    const around = compositions.findLast(({ sourceCodeLocation: place }) => {
      return place!.startOffset <= start && start < place!.endOffset;
    });
    return (around ?? compositions[0]) === root;
  });
}
