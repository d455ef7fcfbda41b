/*
 * Writes the script elements of a compiled page. addPageScripts puts the page mode, the runtime
 * and the shared globals at the start of the head, among them __vnaMount when something is
 * mounted. addMountScripts appends the scenes' scripts to the body, where they call __vnaMount
 * with the data of each mount and run against the view it makes. Scripts with an address are
 * declared once, and import maps are merged into a single one.
 */
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { VariableValues } from '../contract/variables.ts';
import { readDeclarations } from '../gsap/declarations.ts';
import { parseScript, unlessTooDeep } from '../gsap/locateTweens.ts';
import {
  CAPTURE_MODE,
  COMPOSITION_SCRIPT_ERROR_PREFIX,
  GENERATED_SCRIPT_ATTR,
  PAGE_MODE_META,
  RUNTIME_BOOTSTRAP_ATTR,
} from '../marks.ts';
import { MOUNT_SCRIPT, PAGE_SCRIPT } from './pageScript.data.ts';
import type { RenderBudget } from './renderBudget.ts';
import type { Mount, Scene } from './scene.ts';
import { kindOfScript } from '../contract/kindOfScript.ts';

/** A scene's script stands in the page once, and runs for each of its mounts. */
export function addMountScripts(
  page: HtmlDocument,
  mounts: Mount[],
  values: Map<HtmlElement, VariableValues>,
  budget: RenderBudget,
): void {
  // Mounts are grouped by the identity of the Scene object, which works because mountScenes hands
  // the same one to all mounts of a file and id.
  const byScene = new Map<Scene, Mount[]>();
  for (const mount of mounts) byScene.set(mount.scene, [...(byScene.get(mount.scene) ?? []), mount]);

  // Outside scripts of all scenes come before any inline one, so a library that a later scene
  // brings is declared ahead of the code of an earlier scene.
  for (const scene of byScene.keys()) {
    for (const script of scene.scripts) if (script.hasAttribute('src')) ensureScriptTag(page, script);
  }
  for (const [scene, sceneMounts] of byScene) {
    const inline = scene.scripts.filter((script) => !script.hasAttribute('src'));
    const ofKind = (kind: string) =>
      inline.filter((script) => kindOfScript(script) === kind).map((script) => script.textContent);
    // What __vnaMount needs to know of one mount, as JSON. A root for which no values are known
    // gets an empty object.
    const views = sceneMounts.map(({ runtimeId, root, ids }) =>
      scriptJson({ id: runtimeId, was: scene.compositionId, ids, values: values.get(root) ?? {} }),
    );
    mergeImportMaps(page, scene.compositionId, ofKind('importmap'));

    // The doubled braces give the script a block of its own inside the function. There it may
    // declare "const gsap" though a parameter has that name, which directly in the function body
    // would be a syntax error. The line break after the text ends a trailing line comment.
    const texts = runsOf(ofKind('classic')).map(
      (text) =>
        `for (const mount of [${views.join(',')}]) __vnaMount(mount, ` +
        `function (${MOUNT_NAMES.join(', ')}) {{\n${text}\n}});`,
    );
    // Import statements cannot stand inside a function, so a module is written out once per mount,
    // with its view taken apart into constants at the top.
    const modules = ofKind('module').flatMap((text) =>
      views.map((view) => `const { ${namesGivenTo(text).join(', ')} } = globalThis.__vnaMount(${view});\n${text}`),
    );
    for (const text of [...texts, ...modules]) budget.chargeGenerated(scene.path, text.length);
    for (const text of texts) page.body?.append(generated(page, text));
    for (const text of modules) page.body?.append(generated(page, text, { type: 'module' }));
  }
}

/**
 * These are the parameters of the function that __vnaMount calls, so their order must be that of
 * the arguments in its run.call. For modules they are the property names of the object it returns.
 */
const MOUNT_NAMES = ['window', 'document', 'gsap', '__timelines', '__vnaVariables', 'getVariables'];

/** A module that imports the library, or declares a name itself, would not run at all if it were given that name too. */
function namesGivenTo(module: string): string[] {
  const program = parseScript(module);
  const declarations = program && unlessTooDeep(() => readDeclarations(program));
  // A module with "import gsap from 'gsap'" gets the other five names. If it cannot be parsed or
  // is nested too deep, nothing is known of its declarations and it gets all of them.
  return MOUNT_NAMES.filter((name) => !declarations?.find(name, [program!]));
}

/** The scripts of a scene share their names, so they run as one. One that is broken must not take the others with it. */
function runsOf(scripts: readonly string[]): string[] {
  // The line break ends a trailing comment, and the semicolon keeps a script that starts with a
  // parenthesis from being read as a call of what came before.
  const join = (texts: readonly string[]) => texts.join('\n;\n');
  if (scripts.length < 2 || parseScript(join(scripts))) return scripts.length === 0 ? [] : [join(scripts)];
  // Of scripts a, b and c with b broken, a and c run joined and b stands in an element of its own.
  // If the sound ones do not parse together either, each script stands alone.
  const sound = scripts.filter((text) => parseScript(text));
  return parseScript(join(sound)) ? [join(sound), ...scripts.filter((text) => !sound.includes(text))] : [...scripts];
}

/** What stands before every script of the page: its mode, the runtime, and the film's own variables. */
export function addPageScripts(
  page: HtmlDocument,
  parts: { values: VariableValues; warnings: string[]; hasMounts: boolean; runtimeScript: string; capture: boolean },
): void {
  // A page that was compiled before brings these along, and they would stand there twice.
  for (const old of page.querySelectorAll(`script[${RUNTIME_BOOTSTRAP_ATTR}], meta[name="${PAGE_MODE_META}"]`))
    old.remove();
  // The value is given through a function because in a replacement string "$&" and its like have a
  // meaning, and variables may contain them.
  const text =
    PAGE_SCRIPT.replace('VARIABLES', () => scriptJson(parts.values)) +
    parts.warnings.map((warning) => `console.warn(${scriptJson(warning)});\n`).join('') +
    (parts.hasMounts ? MOUNT_SCRIPT.replace('ERROR_PREFIX', COMPOSITION_SCRIPT_ERROR_PREFIX) : '');
  // Each prepend goes before the last, so the page reads in reverse: charset, mode, runtime, then
  // the globals.
  page.head.prepend(generated(page, text));
  page.head.prepend(page.createElement('script', { [RUNTIME_BOOTSTRAP_ATTR]: '1' }, parts.runtimeScript));
  const mode = { name: PAGE_MODE_META, ...(parts.capture ? { content: CAPTURE_MODE } : {}) };
  page.head.prepend(page.createElement('meta', mode));
  page.head.prepend(page.createElement('meta', { charset: 'utf-8' })); // must stand in the first 1024 bytes
}

/** Declares an outside script once, with the one integrity value that all who ask for it agree on. */
function ensureScriptTag(page: HtmlDocument, wanted: HtmlElement): void {
  const address = wanted.getAttribute('src')!.trim();
  const present = page
    .querySelectorAll('script[src]')
    .filter((script) => script.getAttribute('src')?.trim() === address);
  const scripts = present.length > 0 ? present : [page.createElement('script', { src: address })];

  // Elements that state no integrity do not count as disagreeing. If one asks for a hash and
  // another for none, both end up with the hash; two different hashes refuse the page.
  const values = new Set([wanted, ...present].map(integrityOf).filter((value) => value !== ''));
  if (values.size > 1) throw new Refusal(`Conflicting script integrity requirements for ${address}`);
  const type = wanted.getAttribute('type')?.trim();
  const crossorigin = wanted.getAttribute('crossorigin');
  for (const script of scripts) {
    for (const integrity of values) script.setAttribute('integrity', integrity);
    if (crossorigin !== null) script.setAttribute('crossorigin', crossorigin);
    if (type) script.setAttribute('type', type);
  }
  if (present.length === 0) page.body?.append(scripts[0]!);
}

function integrityOf(script: HtmlElement): string {
  const written = script.getAttribute('integrity')?.trim() ?? '';
  // Only the name of the algorithm is lowered, so "SHA384-AbC" equals "sha384-AbC", while the
  // digest after it keeps its case, which matters.
  return written.replaceAll(/(?<=^|\s)sha(?:256|384|512)(?=-)/gi, (name) => name.toLowerCase());
}

type Imports = Record<string, string>;
interface ImportMap {
  imports?: Imports | null;
  scopes?: Record<string, Imports | null> | null;
}

/** What the page itself says of a name holds. */
function mergeImportMaps(page: HtmlDocument, compositionId: string, texts: string[]): void {
  const maps = texts.flatMap((text) =>
    parseImportMap(text, `${compositionId}: import map is not valid JSON, so it is skipped.`),
  );
  if (maps.length === 0) return;
  const script = page.querySelector('script[type="importmap"]') ?? page.createElement('script', { type: 'importmap' });
  // A map element made just now has no parent and no text, and parsing that would warn of a broken
  // map.
  const written = script.parentNode ? script.textContent : '{}';
  const [merged = {}] = parseImportMap(written, "the page's import map is not valid JSON; replacing it.");
  const add = (given: ImportMap['imports'], others: ImportMap['imports'], where = ''): Imports => {
    const own = given ?? {};
    for (const [name, address] of Object.entries(others ?? {})) {
      if (!Object.hasOwn(own, name) || own[name] === address) continue;
      console.warn(
        `[Vantora] ${compositionId}: "${name}"${where} is mapped to ${own[name]} already; ${address} is not used.`,
      );
    }
    // The first spread keeps the order of the names and the last one restores their addresses: {a:
    // 1} with {a: 2, b: 3} gives {a: 1, b: 3}. As scenes are merged in turn, an earlier one also
    // wins over a later one.
    return { ...own, ...others, ...own };
  };
  for (const map of maps) {
    merged.imports = add(merged.imports, map.imports);
    for (const [scope, imports] of Object.entries(map.scopes ?? {})) {
      // Looked up as an own property, because a scope may be called like something every object
      // inherits.
      const own = merged.scopes && Object.hasOwn(merged.scopes, scope) ? merged.scopes[scope] : {};
      merged.scopes = { ...merged.scopes, [scope]: add(own, imports, ` in scope ${scope}`) };
    }
  }
  script.textContent = scriptJson(merged);
  // A new map goes to the start of the head, as it has to stand before the modules that rely on
  // it.
  if (!script.parentNode) page.head.prepend(script);
}

function parseImportMap(text: string, warning: string): ImportMap[] {
  try {
    const map: unknown = JSON.parse(text);
    // A list or null is valid JSON but no map, and falls through to the warning.
    if (typeof map === 'object' && map !== null && !Array.isArray(map)) return [map];
  } catch {
    // told below
  }
  console.warn(`[Vantora] ${warning}`);
  return [];
}

function generated(page: HtmlDocument, text: string, attributes: Record<string, string> = {}): HtmlElement {
  return page.createElement('script', { [GENERATED_SCRIPT_ATTR]: '', ...attributes }, text);
}

/** JSON that may stand inside a script element. */
function scriptJson(value: unknown): string {
  // A "</script>" within a value would end the element. Written as an escape it cannot, and
  // JavaScript reads the same character back.
  return JSON.stringify(value).replaceAll('<', String.raw`\u003c`);
}
