import type { Box, Seconds } from '@vantora/studio-contracts/units.ts';
import { selectorInPage } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { PAGE_GLOBALS } from '../marks.ts';
import type { CompositionPage, Runtime } from '../runtime/runtime.ts';
import { tweensOf, type FilmTween } from './animationScript.ts';
import { createGeometry, isVisible } from './geometry.ts';
import { createTargetFinder, type SourceTarget } from './sources.ts';

export interface InspectedTarget {
  selector: string;
  /** Only matches within this one. */
  within?: string;
  /** Only what is written at this place of its file. */
  source?: SourceTarget;
}

export interface InspectedElement {
  target: SourceTarget;
  tag: string;
  classes: string[];
  label?: string;
  /** The name of its file, without the folders. */
  src?: string;
  /** The id of the composition that it is. */
  composition?: string;
  text: string;
  box: Box;
  visible: boolean;
  /** When the clip that it is, or lies in, is on screen. */
  on?: { start: Seconds; end: Seconds };
  styles: Record<string, string>;
  /** Its content is wider than itself, or cut off. */
  overflows?: true;
}

/** One element that something happens to, in seconds of the film. */
export interface FilmEvent extends FilmTween {
  kind: 'animation' | 'clip';
  element: Omit<InspectedElement, 'text' | 'box' | 'visible' | 'on' | 'styles' | 'overflows'>;
}

export interface FoundElements {
  /** Null: no browser knows such a selector. */
  matches: number | null;
  elements: InspectedElement[];
}

interface PageInspection {
  elements: (targets: InspectedTarget[], most: number) => FoundElements[];
  events: () => FilmEvent[];
}

const LONGEST_TEXT = 160;
const STYLES = [
  'display',
  'position',
  'z-index',
  'opacity',
  'transform',
  'color',
  'background-color',
  'background-image',
  'font-family',
  'font-size',
  'font-weight',
  'line-height',
  'letter-spacing',
  'text-align',
  'padding',
  'margin',
  'border-radius',
  'box-shadow',
  'filter',
  'clip-path',
  'object-fit',
];
const PLAIN = new Set(['none', 'normal', 'auto', '0px', 'static', 'rgba(0, 0, 0, 0)', 'fill']);

/** For tools that look at a page of its own; a page in a frame is asked by messages. */
export function offerInspection(page: CompositionPage, runtime: Runtime): void {
  const { document } = page;
  const geometry = createGeometry(document);

  const about = (element: Element, targetOf = createTargetFinder()): FilmEvent['element'] => {
    const [label, composition, src] = [names.label, names.compositionId, 'src'].map((name) =>
      element.getAttribute(name),
    );
    return {
      target: targetOf(element),
      tag: element.localName,
      classes: [...element.classList],
      ...(label && { label }),
      ...(composition && { composition }),
      ...(src && { src: src.startsWith('data:') ? 'data:' : src.split(/[?#]/)[0]!.split('/').at(-1)! }),
    };
  };
  const describe = (element: Element): InspectedElement => {
    const clip = element.closest(`[${names.start}]`);
    const on = runtime.stage.windows().find((window) => window.element === clip);
    const styles = getComputedStyle(element);
    const shown = STYLES.map((name) => [name, styles.getPropertyValue(name)] as const);
    // Letters of most fonts reach over a tight line; that is no fault.
    const isCut = styles.overflowY !== 'visible' && element.scrollHeight > element.clientHeight + 1;
    const overflows = element.scrollWidth > element.clientWidth + 1 || isCut;
    return {
      ...about(element),
      text: textOf(element).replaceAll(/\s+/g, ' ').trim().slice(0, LONGEST_TEXT),
      box: geometry.boxOf(element),
      visible: isVisible(element),
      ...(on && { on: { start: on.start, end: Math.min(on.end, runtime.duration()) } }),
      styles: Object.fromEntries(shown.filter(([, value]) => value && !PLAIN.has(value))),
      ...(overflows && element.clientWidth > 0 && { overflows: true }),
    };
  };

  const isKnown = (selector: string) => {
    try {
      document.createDocumentFragment().querySelector(selector);
      return true;
    } catch {
      return false;
    }
  };

  const inspection: PageInspection = {
    elements: (targets, most) =>
      targets.map(({ selector, source, within }) => {
        if (![selector, within ?? '*'].every(isKnown)) return { matches: null, elements: [] };
        const around = within === undefined ? [document] : [...document.querySelectorAll(selectorInPage(within))];
        const targetOf = createTargetFinder();
        const found = [...new Set(around.flatMap((one) => [...one.querySelectorAll(selectorInPage(selector))]))].filter(
          (element) => {
            if (!source) return true;
            const { selector: own, selectorIndex, sourceFile } = targetOf(element);
            return (
              sourceFile === source.sourceFile && own === source.selector && selectorIndex === source.selectorIndex
            );
          },
        );
        return { matches: found.length, elements: found.slice(0, most).map(describe) };
      }),
    events() {
      const targetOf = createTargetFinder();
      const moves = tweensOf(document, runtime.stage.startOfComposition).flatMap(({ elements, ...tween }) =>
        elements.map((element) => ({ ...tween, kind: 'animation' as const, element: about(element, targetOf) })),
      );
      const clips = runtime.stage.windows().map(({ element, start, end }) => ({
        kind: 'clip' as const,
        tween: '',
        composition: '',
        start,
        end: Math.min(end, runtime.duration()),
        values: {},
        element: about(element, targetOf),
      }));
      return [...clips, ...moves];
    },
  };
  Object.defineProperty(page, PAGE_GLOBALS.inspection, { value: inspection, configurable: true });
}

/** The text of an element, also of one that is not seen at the moment, for which `innerText` is empty. */
function textOf(node: Node): string {
  if (node instanceof Text) return node.data;
  return node instanceof HTMLBRElement ? ' ' : [...node.childNodes].map(textOf).join('');
}
