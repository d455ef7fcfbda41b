/*
 * Ties animation events seen in the playing film to lines in its source. `withSources` reads each
 * file once, `callsIn` lists the animation calls of its timeline script, and `meets` tells whether
 * a call's selector can mean the event's element. Clips, and events for which no call is found,
 * come back unchanged and without a `source`.
 */
import type { FilmEvent } from '@vantora/core/frame/inspection.ts';
import { parseGsapScriptAcorn, parseGsapScriptAcornForWrite } from '@vantora/core/gsap/parseScript.ts';
import { createLineIndex } from '@vantora/core/lint/places.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { ReadText } from './snippets.ts';
import type { SourcedEvent } from './timelineReport.ts';

/** Finds the call in the script that each event comes from: one that moves the same things of the same element. */
export async function withSources(events: readonly FilmEvent[], read: ReadText): Promise<SourcedEvent[]> {
  const files = new Set(events.map(({ element }) => element.target.sourceFile));
  const calls = new Map(await Promise.all([...files].map(async (file) => [file, callsIn(await read(file))] as const)));
  return events.map((event) => {
    const file = event.element.target.sourceFile;
    if (event.kind === 'clip') return event;
    // The part after the last colon is taken as the call's place in the script. If it isn't a
    // number, the lookup finds nothing and the other calls decide.
    const place = Number(event.tween.split(':').at(-1));
    const own = calls.get(file) ?? [];
    const isMeant = ({ properties }: Call) => Object.keys(event.values).every((name) => properties.includes(name));
    // The call at that place is tried first, then the rest in script order; it too must fit the
    // element.
    const candidates = [own[place], ...own].filter((one) => one && meets(one.selector, event));
    // A call that sets every property of the event wins. Failing that, the first whose selector
    // fits is taken, so the source can be an approximation.
    const call = candidates.find((one) => isMeant(one!)) ?? candidates[0];
    return call ? { ...event, source: { file, line: call.line } } : event;
  });
}

interface Call {
  selector: string;
  properties: string[];
  /**
   * Counted in the whole page, not within the script.
   */
  line: number;
}

function callsIn(html: string | null): Call[] {
  const script = html === null ? null : findTimelineScript(html);
  if (html === null || !script) return [];
  const places = new Map(
    parseGsapScriptAcornForWrite(script.text)?.located.map(({ id, call }) => {
      // In a chain, each call's node begins where the chain begins. The method name's own place is
      // used instead, so a `.to` two lines below `tl.from` gets its own line.
      const { property } = call.node.callee as unknown as { property?: { start: number } };
      return [id, property?.start ?? call.node.start];
    }),
  );
  // The index is over the page, so the script's start is added to each place. A call whose place
  // isn't known gets the line where the script's text begins.
  const lineOf = createLineIndex(html);
  return parseGsapScriptAcorn(script.text)
    .animations.filter(({ global }) => !global)
    .map(({ id, targetSelector, properties, keyframes }) => ({
      selector: targetSelector,
      properties: [
        ...Object.keys(properties),
        ...(keyframes ? ['keyframes', ...keyframes.keyframes.flatMap((frame) => Object.keys(frame.properties))] : []),
      ],
      line: lineOf(script.start + (places.get(id.split('~')[0]!) ?? 0)).line,
    }));
}

/**
 * Compares just the last step of each comma-separated part: of ".list > li.row", only "li.row"
 * counts, and it fits an element with the class "row". Ancestors are not checked.
 */
function meets(selector: string, { element: { target, tag, classes } }: FilmEvent): boolean {
  return selector.split(',').some((part) => {
    const last = part
      .trim()
      .split(/[\s>+~]+/)
      .at(-1)!;
    return (
      last === `#${target.id}` ||
      last === tag ||
      classes.some((name) => last.endsWith(`.${name}`)) ||
      last === target.selector
    );
  });
}
