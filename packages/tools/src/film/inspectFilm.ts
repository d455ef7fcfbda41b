/*
 * Answers a question about a film with the elements meant, how they look at one moment, and the
 * source lines behind them. `inspectFilm` turns each asked target into one the playing film
 * understands, looks it up there, then gathers, merges and trims the snippets. `refOf` and
 * `pageTarget` are opposites: one names an element by file and offset, the other finds it again.
 * Refs and snippet ids rest on places in the files, so an older generation is refused.
 */
import { idSelector } from '@vantora/core/contract/idSelector.ts';
import type { FoundElements, InspectedElement, InspectedTarget } from '@vantora/core/frame/inspection.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { elementsIn, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { classesOf } from './elementMap.ts';
import type { InspectQuery, QueryTarget } from './inspectQuery.ts';
import {
  fitSnippets,
  mergeSnippets,
  parsedPage,
  type ReadText,
  type Snippet,
  snippetAt,
  snippetsOf,
} from './snippets.ts';

/** A film that can be asked, as its files are now. */
export interface FilmToInspect {
  seconds: Seconds;
  /** Another one when a file has changed. */
  generation: string;
  read: ReadText;
  /**
   * The answers must come in the order of `targets`, since results are matched to questions by
   * index.
   */
  elementsAt: (at: Seconds, targets: InspectedTarget[], most: number) => Promise<FoundElements[]>;
}

export interface InspectedFilm {
  generation: string;
  time: Seconds;
  /**
   * `asked` is the target as the caller put it, not as `pageTarget` rewrote it.
   */
  targets: { asked: QueryTarget; matches: number | null; elements: (InspectedElement & { ref?: string })[] }[];
  snippets: Snippet[];
  /** To ask for with `snippets` and this generation. */
  omitted: string[];
}

/**
 * Handed to `elementsAt` as the most elements to return; `matches` is passed on beside them.
 */
const mostElements = 12;

/** Which elements are meant, how they look at a moment, and the lines that make them so. */
export async function inspectFilm(film: FilmToInspect, query: InspectQuery): Promise<InspectedFilm> {
  const { descendants, generation, maxBytes, targets, time } = query;
  // A question without a generation is taken as it is; one that carries an old generation would
  // point at places that have moved.
  if (generation !== undefined && generation !== film.generation)
    throw new Refusal('The files have changed since that answer. Ask for the targets again.');
  const asked = await Promise.all(targets.map((target) => pageTarget(target, film.read)));
  const look = (at: Seconds) => film.elementsAt(at, asked, mostElements);
  let at = time ?? 0;
  let found = asked.length ? await look(at) : [];
  const [first] = found.flatMap(({ elements }) => elements);
  // Without a time the film is looked at from 0. If the first element found is hidden then but has
  // a span, the middle of that span is used: 4 to 8 gives 6. A time that was asked for is kept,
  // even when nothing shows.
  if (time === undefined && first?.on && !first.visible) {
    at = (first.on.start + first.on.end) / 2;
    found = await look(at);
  }

  // `index + 1` ties each snippet to its target, counted from 1. Snippet ids that lead to nothing
  // are dropped without an error.
  const cut = await Promise.all([
    ...found.flatMap(({ elements }, index) =>
      elements.map(({ target }) => snippetsOf(target, index + 1, { read: film.read, descendants })),
    ),
    ...query.snippets.map(async (id) => [await snippetAt(id, film.read)].filter((one) => one !== undefined)),
  ]);
  // Merging comes before fitting, so that lines wanted by several targets take up the byte limit
  // once.
  const snippets = await mergeSnippets(cut.flat(), film.read);
  const { kept, omitted } = fitSnippets(snippets, maxBytes);
  return {
    generation: film.generation,
    time: at,
    targets: await Promise.all(
      found.map(async ({ elements, matches }, index) => ({
        asked: targets[index]!,
        matches,
        elements: await Promise.all(
          elements.map(async (element) => ({ ...element, ...(await refOf(element, film.read)) })),
        ),
      })),
    ),
    snippets: kept,
    omitted,
  };
}

/** A file and the place of an opening tag in it, as in "index.html@1204". */
export async function refOf({ target }: Pick<InspectedElement, 'target'>, read: ReadText): Promise<{ ref?: string }> {
  // Without a place in the source there is no `ref` field at all, so the element is still
  // reported.
  const place = (await parsedPage(target.sourceFile, read))?.source.find(target)?.sourceCodeLocation?.startOffset;
  return place === undefined ? {} : { ref: `${target.sourceFile}@${place}` };
}

/**
 * The first of `selector`, `vnaId` and `ref` that is given decides; `within` is carried along in
 * each case.
 */
export async function pageTarget(
  { selector, vnaId, ref, within }: QueryTarget,
  read: ReadText,
): Promise<InspectedTarget> {
  const around = within === undefined ? {} : { within };
  if (selector !== undefined) return { selector, ...around };
  if (vnaId !== undefined) return { selector: `[data-vna-id=${JSON.stringify(vnaId)}]`, ...around };
  // Splits at the last "@", so a path may hold one itself. A malformed or missing ref leaves the
  // file empty, no element is found, and it ends in the same refusal as an outdated one.
  const [, sourceFile = '', offset] = /^(.+)@(\d+)$/.exec(ref ?? '') ?? [];
  const html = sourceFile ? await read(sourceFile) : null;
  const source = openSource(html ?? '');
  const isMeant = ({ sourceCodeLocation: place }: HtmlElement) => place?.startOffset === Number(offset);
  const element = [...elementsIn(source.page.documentElement)].find(isMeant);
  if (!element) throw new Refusal(`Nothing begins at ${ref} any more. Ask with a selector.`);
  const own = selectorOf(element);
  // An id is taken to name one element. Other selectors may match several, so the place among all
  // matches of the page tells which is meant.
  const selectorIndex = element.id ? 0 : source.page.querySelectorAll(own).indexOf(element);
  return { selector: '*', source: { selector: own, selectorIndex, sourceFile }, ...around };
}

/** Letter for letter as the playing film names the same element. */
function selectorOf(element: HtmlElement): string {
  // Goes from the most exact name to the least: id, then a non-empty data attribute, then all
  // classes, and last the bare tag.
  if (element.id) return idSelector(element.id);
  // Borrows the escaping of `idSelector` and cuts off its leading "#", so a class such as "w-1/2"
  // gives a valid selector.
  const escaped = (name: string) => idSelector(name).slice(1);
  const attribute = ['data-vna-id', 'data-composition-id'].find((name) => element.getAttribute(name));
  if (attribute) return `[${attribute}="${escaped(element.getAttribute(attribute)!)}"]`;
  return (
    classesOf(element)
      .map((name) => `.${escaped(name)}`)
      .join('') || element.tagName
  );
}
