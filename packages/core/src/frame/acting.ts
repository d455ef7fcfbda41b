import type { StageAct, StageElement, StageNote } from '@vantora/studio-contracts/stage/stageElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { realTime } from '../runtime/realTime.ts';
import { KEPT_STYLES, showChange, type Show } from './actShows.ts';
import type { Geometry } from './geometry.ts';
import type { Answers } from './reading.ts';
import { diffStageElements, type StageChange } from './stageChanges.ts';

interface Parts {
  page: Document;
  geometry: Geometry;
  runtime: Runtime;
}

const MOST_ELEMENTS = 2_000;
/** Nobody could follow more. The others are as they are now at once. */
const MOST_ACTS = 12;
const SKIPPED = 'script, style, link, meta, template, noscript';
/** Characters. What is larger just goes. */
const LONGEST_REMAINS = 100_000;
/** A page that has gone away must leave no film that shows what it was. Milliseconds. */
const LONGEST_SILENCE = 8_000;

/**
 * What an edit has done to the stage, and how it can be seen happening. From the note on, a changed thing stays as it was
 * before the next picture is painted, so that no frame shows the end first. All of it is given back.
 */
export function actingRequests({ page, geometry, runtime }: Parts) {
  let note: StageNote | undefined;
  let notedAt: Seconds = 0;
  let running: { act: StageAct; show: Show }[] = [];
  let silence: number | undefined;

  const observer = new MutationObserver(hold);
  const observe = () =>
    observer.observe(page.body, { subtree: true, childList: true, characterData: true, attributes: true });

  function letGo() {
    for (const { show } of running) show.end();
    running = [];
  }
  function end() {
    observer.disconnect();
    realTime.clearTimeout(silence);
    const wasShown = running.length > 0;
    letGo();
    note = undefined;
    // Clips and places were told as they stood half-way.
    if (wasShown) runtime.redraw();
    return true as const;
  }
  function staysAlive() {
    realTime.clearTimeout(silence);
    silence = realTime.setTimeout(end, LONGEST_SILENCE);
  }
  function hold() {
    // At another moment of the film everything is elsewhere.
    if (!note || runtime.state.currentTime !== notedAt) return void end();
    observer.disconnect();
    letGo();
    const { elements, shown } = look();
    const parents = new Map([...note.elements, ...elements].map(({ key, parent }) => [key, parent]));
    const changes = diffStageElements(note.elements, elements);
    for (const change of changes.slice(0, MOST_ACTS)) {
      const element = change.kind === 'removed' ? undefined : shown.get(change.after.key);
      const show = showChange(page, change, element, note.remains, geometry.corner());
      if (show) running.push({ act: actOf(change, parents), show });
    }
    // The own changes are none of the film's.
    observe();
  }

  /** All that can be seen, in the order of the page. */
  function look() {
    const keys = new Map<Element, string>();
    const shown = new Map<string, HTMLElement>();
    const elements: StageElement[] = [];
    const corner = geometry.corner();
    /** How many children of an element have been met. */
    const met = new Map<Element, number>();
    for (const element of page.body.querySelectorAll<HTMLElement>('*')) {
      const around = element.parentElement!;
      const parent = keys.get(around);
      const place = met.get(around) ?? 0;
      met.set(around, place + 1);
      if (element.matches(SKIPPED) || (parent === undefined && around !== page.body)) continue;
      const vnaId = element.getAttribute(names.editId);
      const key = vnaId ?? (parent === undefined ? String(place) : `${parent}>${place}`);
      keys.set(element, key);
      if (elements.length >= MOST_ELEMENTS) break;
      if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
      const { fontSize, color, backgroundColor, position } = getComputedStyle(element);
      const { left, top, width, height } = element.getBoundingClientRect();
      shown.set(key, element);
      elements.push({
        key,
        vnaId,
        id: element.id || null,
        tag: element.localName,
        parent: parent ?? null,
        text: ownText(element),
        box: { x: left - corner.left, y: top - corner.top, width, height },
        fontSize,
        color,
        background: backgroundColor,
        placed: position === 'absolute' || position === 'fixed',
      });
    }
    return { elements, shown };
  }

  return {
    'act-note'(gone) {
      end();
      const { elements, shown } = look();
      const remains: StageNote['remains'] = {};
      for (const key of gone) {
        const element = shown.get(key);
        if (!element || element.outerHTML.length > LONGEST_REMAINS) continue;
        const styles = getComputedStyle(element);
        remains[key] = {
          html: element.outerHTML,
          styles: KEPT_STYLES.map((name) => [name, styles.getPropertyValue(name)]),
        };
      }
      note = { elements, remains };
      notedAt = runtime.state.currentTime;
      observe();
      staysAlive();
      return true as const;
    },
    'act-noted': () => note ?? null,
    'act-begin'(before) {
      if (before) {
        end();
        note = before;
        notedAt = runtime.state.currentTime;
        hold();
      }
      // What else may change is the film's own business from here.
      observer.disconnect();
      note = undefined;
      staysAlive();
      return running.map(({ act }) => act);
    },
    'act-draw'(draws) {
      staysAlive();
      running.forEach(({ show }, place) => draws[place] && show.draw(draws[place]));
      return true as const;
    },
    'act-end': end,
  } satisfies Partial<Answers>;
}

function actOf(change: StageChange, parents: ReadonlyMap<string, string | null>): StageAct {
  const [before, after] = ['before' in change && change.before, 'after' in change && change.after];
  const [from, to] = [before || after, after || before] as [StageElement, StageElement];
  const keys = [to.key];
  for (let key = to.parent; key !== null && !keys.includes(key); key = parents.get(key) ?? null) keys.push(key);
  // Only what moves begins elsewhere.
  return {
    kind: change.kind,
    keys,
    id: to.id,
    from: change.kind === 'moved' ? from.box : to.box,
    to: to.box,
    chars: to.text.length,
  };
}

function ownText(element: Element): string {
  const texts = [...element.childNodes].filter((node) => node instanceof Text);
  return texts
    .map(({ data }) => data)
    .join('')
    .replaceAll(/\s+/g, ' ')
    .trim();
}
