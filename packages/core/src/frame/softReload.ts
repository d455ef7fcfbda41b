import type { SoftReload } from '@vantora/studio-contracts/preview/requests.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { PAGE_GLOBALS } from '../marks.ts';
import type { CompositionPage, Runtime } from '../runtime/runtime.ts';
import type { TimelineRegistry } from '../runtime/timelines.ts';
import { animatedElements, retimeTweens } from './animationScript.ts';
import type { Answers } from './reading.ts';
import { authoredId } from './sources.ts';

interface Revertible {
  revert?: () => unknown;
  kill?: () => unknown;
}

/**
 * Puts a changed animation script in the place of the running one, at the same moment of the film, without a new load.
 *
 * Elements are named as "vna:" with their edit id or "id:" with the id of their file. `sets`: selector to the inline
 * properties that the old script had set for good. `authored`: element to its `style` attribute. `timing`: element to
 * its attributes, null removing one. `restore`: elements given back their inside, as `{ element, html }`.
 */
export function softReloadRequest(
  page: CompositionPage,
  runtime: Runtime,
): Pick<Answers, 'soft-reload' | 'retime-tweens'> {
  const { document } = page;

  const elementsByName = () => {
    const found = new Map<string, HTMLElement>();
    const add = (name: string, element: HTMLElement) => found.has(name) || found.set(name, element);
    for (const element of document.querySelectorAll<HTMLElement>(`[id], [${names.editId}]`)) {
      if (element.hasAttribute(names.editId)) add(`vna:${element.getAttribute(names.editId)}`, element);
      if (element.id) add(`id:${authoredId(element)}`, element);
    }
    return found;
  };

  const apply = ({ script, time, sets, authored, timing, restore }: SoftReload) => {
    const elements = elementsByName();
    const registry = runtime.registry();
    const keys = registeredKeys(script);
    const olds = [...document.scripts].filter((old) => !old.src && isOwnScript(old.text, keys));
    if (script && (keys.length === 0 || olds.length === 0 || keys.some((key) => !registry[key]))) return false;

    for (const { element, html } of restore as { element?: string; html?: string }[]) {
      const inside = element === undefined ? undefined : elements.get(element);
      if (inside && html !== undefined) inside.innerHTML = html;
    }
    for (const [name, attributes] of Object.entries(timing as Record<string, Record<string, string | null>>)) {
      for (const [attribute, value] of Object.entries(attributes)) {
        if (value === null) elements.get(name)?.removeAttribute(attribute);
        else elements.get(name)?.setAttribute(attribute, value);
      }
    }
    if (script) {
      dropTimelines(registry, keys, sets as Record<string, string[]>);
      for (const [name, style] of Object.entries(authored as Record<string, string>)) {
        const element = elements.get(name);
        if (element && style) element.setAttribute('style', style);
        else element?.removeAttribute('style');
      }
      if (!run(script, olds)) return false;
      if (keys.some((key) => !registry[key])) return false;
    }
    runtime.redraw();
    void runtime.seek(time);
    return true;
  };

  const dropTimelines = (registry: TimelineRegistry, keys: string[], sets: Record<string, string[]>) => {
    const touched = new Set(keys.flatMap((key) => [...animatedElements(registry[key])]));
    for (const key of keys) {
      const old = registry[key] as Revertible | undefined;
      if (old?.revert) old.revert();
      else old?.kill?.();
      delete registry[key];
    }
    for (const [selector, properties] of Object.entries(sets)) {
      for (const element of document.querySelectorAll<HTMLElement>(selector)) {
        touched.add(element);
        for (const property of properties) element.style.removeProperty(property);
      }
    }
    // The library remembers where it has put an element; it has to look again.
    for (const element of touched) delete (element as { _gsap?: unknown })._gsap;
  };

  /** A script that fails, or that builds elements, cannot run a second time in the same page. */
  const run = (script: string, olds: HTMLScriptElement[]): boolean => {
    let failed = false;
    const hear = () => {
      failed = true;
    };
    const count = document.body.querySelectorAll('*').length;
    const made = document.createElement('script');
    made.textContent = `(() => {\n${script}\n})()`;
    page.addEventListener('error', hear);
    document.body.append(made);
    page.removeEventListener('error', hear);
    const built = document.body.querySelectorAll('*').length !== count + 1;
    made.textContent = script; // as it would stand in a page that was loaded anew
    for (const old of olds) old.remove();
    return !failed && !built;
  };

  return {
    'soft-reload': (change) => ({ status: apply(change) ? 'applied' : 'cannot-soft-reload' }),
    'retime-tweens'(tweens) {
      const film = runtime.registry()[runtime.stage.root()?.getAttribute(names.compositionId) ?? ''];
      const applied = film !== undefined && retimeTweens(document, film, tweens);
      if (applied) runtime.redraw();
      return { applied };
    },
  };
}

const REGISTERS = new RegExp(
  `${PAGE_GLOBALS.timelines}\\s*(?:\\[\\s*(['"\`])(.+?)\\1\\s*\\]|\\.\\s*([\\w$]+))\\s*=(?!=)`,
  'g',
);

function registeredKeys(script: string): string[] {
  return [...new Set([...script.matchAll(REGISTERS)].map((match) => match[2] ?? match[3]!))];
}

function isOwnScript(text: string, keys: string[]): boolean {
  return registeredKeys(text).some((key) => keys.includes(key));
}
