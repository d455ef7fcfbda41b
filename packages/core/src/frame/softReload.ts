import type { SoftReload } from '@vantora/studio-contracts/preview/requests.ts';
import { selectorInPage } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { GENERATED_SCRIPT_ATTR, PAGE_GLOBALS } from '../marks.ts';
import type { CompositionPage, Runtime } from '../runtime/runtime.ts';
import type { TimelineRegistry } from '../runtime/timelines.ts';
import { animatedElements, retimeTweens } from './animationScript.ts';
import type { Answers } from './reading.ts';
import { fileScope } from './sources.ts';

interface Revertible {
  revert?: () => unknown;
  kill?: () => unknown;
}

/** Puts a changed animation script in the place of the running one, at the same moment of the film, without a new load. */
export function softReloadRequest(
  page: CompositionPage,
  runtime: Runtime,
): Pick<Answers, 'soft-reload' | 'retime-tweens'> {
  const { document } = page;

  const apply = ({ script, time, sets, authored, inside, scene }: SoftReload) => {
    const registry = runtime.registry();
    const running = scene ? findSceneScript(document, scene, script) : findOwnScripts(document, script);
    const isRegistered = () => running.keys.length > 0 && running.keys.every((key) => registry[key]);
    if (running.olds.length === 0 || !isRegistered()) return false;

    for (const element of dropTimelines(registry, running, sets)) writeAuthored(element, authored);
    const count = countElements();
    for (const part of running.within) takeBack(part, inside);
    if (scene?.data !== undefined) {
      const places = sceneRoots(document, scene.file).map((root) =>
        root.querySelector(':scope > script[type$="json"]'),
      );
      for (const place of places) if (place) place.textContent = scene.data;
    }
    // From other data a script builds other things.
    if (!run(running, scene?.data === undefined ? count : undefined) || !isRegistered()) return false;
    runtime.redraw();
    if (!runtime.state.isPlaying) void runtime.seek(time);
    return true;
  };

  const dropTimelines = (registry: TimelineRegistry, { keys, within }: Running, sets: Record<string, string[]>) => {
    const touched = new Set(keys.flatMap((key) => [...animatedElements(registry[key])]));
    for (const key of keys) {
      const old = registry[key] as Revertible | undefined;
      if (old?.revert) old.revert();
      else old?.kill?.();
      delete registry[key];
    }
    for (const [selector, properties] of Object.entries(sets)) {
      for (const element of within.flatMap((part) => [
        ...part.querySelectorAll<HTMLElement>(selectorInPage(selector)),
      ])) {
        touched.add(element);
        for (const property of properties) element.style.removeProperty(property);
      }
    }
    // The library remembers where it has put an element; it has to look again.
    for (const element of touched) delete (element as { _gsap?: unknown })._gsap;
    return touched;
  };

  const countElements = () => document.body.querySelectorAll('*').length;

  /** A script that fails, or that builds something else than the first time, leaves a page that only a new load can set right. */
  const run = ({ script, olds }: Running, count?: number): boolean => {
    let failed = false;
    const hear = () => {
      failed = true;
    };
    const made = document.createElement('script');
    if (olds.some((old) => old.hasAttribute(GENERATED_SCRIPT_ATTR))) made.setAttribute(GENERATED_SCRIPT_ATTR, '');
    made.textContent = `(() => {\n${script}\n})()`;
    page.addEventListener('error', hear);
    document.body.append(made);
    page.removeEventListener('error', hear);
    const builtOthers = count !== undefined && countElements() !== count + 1;
    made.textContent = script; // as it would stand in a page that was loaded anew
    for (const old of olds) old.remove();
    return !failed && !builtOthers;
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

/** The looks that its file gives an element: what the library took into its own transform comes back. */
function writeAuthored(element: HTMLElement, authored: Record<string, string>) {
  const id = element.getAttribute(names.editId) ?? '';
  if (!Object.hasOwn(authored, id)) return;
  if (authored[id]) element.setAttribute('style', authored[id]);
  else element.removeAttribute('style');
}

/** Takes out what the old script has built, which the new one builds again. Everything that a file holds has its edit id. */
function takeBack(part: ParentNode, inside: Record<string, string>) {
  const stage = part.querySelector(`[${names.compositionId}]`);
  for (const built of stage?.querySelectorAll(`[${names.editId}] > :not([${names.editId}])`) ?? []) {
    const around = built.parentElement;
    if (!around || built.matches(PART_OF_OTHERS) || isOurs(built) || fileScope(built) !== fileScope(stage!)) continue;
    const words = inside[around.getAttribute(names.editId)!];
    if (words === undefined) built.remove();
    else {
      // A scene's data has come to stand in its root.
      const data = words.includes('<script') ? [] : around.querySelectorAll(':scope > script');
      around.innerHTML = words;
      around.append(...data);
    }
  }
}

const PART_OF_OTHERS =
  'style, link, meta, template, noscript, script, title, br, wbr, source, track, param, defs, defs *, clipPath, mask, pattern, symbol';
const isOurs = (element: Element) => element.getAttributeNames().some((name) => name.startsWith('data-vna-'));

/** A script to run in the place of others. */
interface Running {
  script: string;
  /** The names of the timelines that it registers. */
  keys: string[];
  olds: HTMLScriptElement[];
  /** Where its selectors look. */
  within: ParentNode[];
}

function findOwnScripts(page: Document, script: string): Running {
  const keys = registeredKeys(script);
  const olds = [...page.scripts].filter(
    (old) =>
      !old.src &&
      !old.hasAttribute(GENERATED_SCRIPT_ATTR) &&
      registeredKeys(old.text).some((key) => keys.includes(key)),
  );
  return { script, keys, olds, within: [page] };
}

const sceneRoots = (page: Document, file: string) => [
  ...page.querySelectorAll(`[${names.compositionFile}="${CSS.escape(file)}"]`),
];

/** The compiler has put a scene's script into one of its own, which runs it for each mount. */
function findSceneScript(page: Document, { file, was }: NonNullable<SoftReload['scene']>, script: string): Running {
  const roots = sceneRoots(page, file);
  const old = [...page.scripts].find((one) => one.hasAttribute(GENERATED_SCRIPT_ATTR) && one.text.includes(was));
  return {
    script: old?.text.replace(was, () => script) ?? '',
    keys: roots.map((root) => root.getAttribute(names.compositionId) ?? ''),
    olds: old ? [old] : [],
    within: roots.flatMap((root) => root.parentElement ?? []),
  };
}

const REGISTERS = new RegExp(
  `${PAGE_GLOBALS.timelines}\\s*(?:\\[\\s*(['"\`])(.+?)\\1\\s*\\]|\\.\\s*([\\w$]+))\\s*=(?!=)`,
  'g',
);

function registeredKeys(script: string): string[] {
  return [...new Set([...script.matchAll(REGISTERS)].map((match) => match[2] ?? match[3]!))];
}
