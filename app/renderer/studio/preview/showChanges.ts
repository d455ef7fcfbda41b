import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { parseGsapScriptAcorn } from '@vantora/core/gsap/parseScript.ts';
import { planRetime } from '@vantora/core/gsap/planRetime.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import type { TextChange } from '../saves/projectFiles.ts';
import { diffTexts, type ElementChange, type PageDifference } from './diffTexts.ts';

/** Shows changed texts in the running film. False where it could not, or not all of it: then the film must be loaded anew. */
export async function showChanges(
  link: PreviewLink | undefined,
  changes: readonly TextChange[],
  time: Seconds,
): Promise<boolean> {
  if (!link) return false;
  const differences: (PageDifference & { path: ProjectPath })[] = [];
  for (const { path, before, after } of changes) {
    const difference = diffTexts(before, after);
    if (!difference) return false;
    const { elements, selectors } = difference;
    // The compiler has put a scene's styles and addresses into the film's own words.
    if (path !== FILM_PAGE && (selectors.length > 0 || elements.some(({ come }) => come))) return false;
    if (path.includes('/') && elements.some(namesFile)) return false;
    differences.push({ path, ...difference });
  }
  const edits = differences.map(async ({ path: file, elements, selectors }) => {
    if (elements.length === 0 && selectors.length === 0) return true;
    return (await link.request('edit-page', { file, elements, selectors }))?.applied === true;
  });
  const hasNewClips = differences.some(({ elements }) => elements.some(({ come }) => come));
  const scripts = differences.map(async ({ path, script }) => {
    if (!script) return true;
    // New times need not wait, but for clips whose picture is still fetched.
    if (hasNewClips) await Promise.all(edits);
    if (await retime(link, path, script)) return true;
    // A script that runs anew begins from what the elements are.
    await Promise.all(edits);
    return runAnew(link, path, script, time);
  });
  return (await Promise.all([...edits, ...scripts])).every(Boolean);
}

/** What a scene in a folder calls a file is put into the film's own words as that is built. */
const namesFile = ({ styles, attributes, html = '' }: ElementChange) =>
  attributes.some(([name]) => /^(?:src|srcset|href|poster)$/.test(name)) ||
  /url\(|\b(?:src|href)=/.test([html, ...styles.map(([, value]) => value)].join());

/** Attributes of one element of a file. */
export type AttributesAhead = { path: ProjectPath } & Pick<ElementChange, 'vnaId' | 'attributes'>;

/** Shows attributes that no text holds yet. Answers the way back. */
export async function showAttributes(link: PreviewLink, elements: readonly AttributesAhead[]): Promise<() => void> {
  const edits = elements.map(({ path, ...change }) => editElement(link, path, { styles: [], ...change }));
  const before = (await Promise.all(edits)).flatMap((edited) => edited ?? []);
  return () => {
    for (const request of before) void link.request('edit-element', request);
  };
}

/** Handles found before, by the file and edit id of their element. A frame and its link end together. */
const found = new WeakMap<PreviewLink, Map<string, Handle[]>>();

/** Answers the requests that would take it back; null where it was not shown. */
async function editElement(link: PreviewLink, path: ProjectPath, { vnaId, ...change }: ElementChange) {
  const known = found.get(link) ?? new Map<string, Handle[]>();
  found.set(link, known);
  const name = `${path} ${vnaId}`;
  const edit = async (handles: readonly Handle[]) => {
    const answers = await Promise.all(handles.map((handle) => link.request('edit-element', { handle, ...change })));
    if (answers.length === 0 || !answers.every((answer) => answer?.applied)) return null;
    return handles.map((handle, at) => ({ ...answers[at]!.before, handle }));
  };
  // Nothing is awaited before the first request: it leaves with the task that asks.
  const edited = known.has(name) && (await edit(known.get(name)!));
  if (edited) return edited;
  const matches = (await link.request('query', `[data-vna-id="${CSS.escape(vnaId)}"]`))?.matches ?? [];
  const handles = matches.filter(({ source }) => source === path).map(({ handle }) => handle);
  known.set(name, handles);
  return edit(handles);
}

/** False where the scripts differ in more than the times of their tweens. */
async function retime(link: PreviewLink, file: ProjectPath, { before, after }: NonNullable<PageDifference['script']>) {
  const retimed = file === FILM_PAGE && before !== after && planRetime(before, after);
  return Boolean(retimed && (await link.request('retime-tweens', retimed))?.applied);
}

async function runAnew(
  link: PreviewLink,
  file: ProjectPath,
  { before, after, authored, data }: NonNullable<PageDifference['script']>,
  time: Seconds,
) {
  const isFilm = file === FILM_PAGE;
  if (isFilm && data !== undefined) return false;
  const change = {
    script: after,
    time,
    sets: setsOf(before),
    authored: authored.styles,
    inside: authored.inside,
    // Pages are read with plain line ends.
    ...(!isFilm && { scene: { file, was: before.replaceAll(/\r\n?/g, '\n'), ...(data !== undefined && { data }) } }),
  };
  return (await link.request('soft-reload', change))?.status === 'applied';
}

/** Inline properties that a script has set outside its timeline, by selector: no timeline takes them back. */
function setsOf(script: string): Record<string, string[]> {
  const written = (name: string) => name.replaceAll(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
  const sets = parseGsapScriptAcorn(script).animations.filter(({ global }) => global);
  return Object.fromEntries(
    sets.map(({ targetSelector, properties }) => [
      targetSelector,
      ['transform', ...Object.keys(properties).map(written)],
    ]),
  );
}
