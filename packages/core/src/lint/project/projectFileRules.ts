/** What only the whole folder tells: which page is the film, and whether styles find their files. */
import { cssAddresses } from '@vantora/parsers/addresses/cssAddresses.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { decodePath, fileOfAddress, folderOf, isRelativeReference } from '../../references/projectPaths.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { isHardCutsPath } from '../../facts/blends.ts';
import { checkSubCompositionUsability } from '../../facts/subCompositionUsability.ts';
import { readPage } from '../context.ts';
import { classesOf } from '../elements.ts';
import type { Found, Rule } from '../rule.ts';
import { sceneOf, type Composition, type ReadProject } from './readProject.ts';

/**
 * Finds faults that show when pages, sheets and the file list are seen together: rival entry
 * pages, mounts that show nothing, an empty film beside a finished one, and CSS addresses without
 * a file. The rules start from the compositions that the project has already read, and go back to
 * readText for pages that the film may not mount. The two rules for CSS files share
 * styleAddresses, and this set divides the work: mask images go to the error rule, and the
 * stylesheet rule skips them so that nothing is told twice.
 */
const MASKS = new Set(['mask-image', '-webkit-mask-image']);

export const projectFileRules: Rule<ReadProject>[] = [
  {
    code: 'multiple_root_compositions',
    severity: 'error',
    async check({ files, readText }) {
      // Takes top-level .html files alone: the pattern allows no "/" and no name that begins with
      // "._". Pages that isHardCutsPath knows are left out as well.
      const pages = files.filter((path) => /^(?!\._)[^/]+\.html$/.test(path) && !isHardCutsPath(path));
      const texts = await Promise.all(pages.map(readText));
      // Promise.all keeps the order of the pages, so the same index joins a page to its text. A
      // page whose text is null drops out. This is a search in the text, without parsing.
      const roots = pages.filter((_, at) => texts[at]?.toLowerCase().includes(ATTRIBUTE.compositionId));
      if (roots.length < 2) return [];
      return [
        {
          message: `Multiple root-level HTML files with data-composition-id: ${roots.join(', ')}. The runtime may discover both as entry points, causing duplicate audio playback.`,
          fixHint:
            'A project should have exactly one root index.html with data-composition-id. Remove or rename extra files.',
        },
      ];
    },
  },
  { code: 'sub_composition_unusable', severity: 'error', check: findUnusableScenes },
  { code: 'blank_root_with_standalone_composition', severity: 'error', check: findFilmElsewhere },
  {
    code: 'texture_mask_asset_not_found',
    severity: 'error',
    // A composition gives one finding that lists its missing mask files once, however many rules
    // use them.
    *check({ compositions, has }) {
      for (const composition of compositions) {
        const masks = styleAddresses(composition).filter(({ property }) => MASKS.has(property));
        const missing = [...masks, ...masksInBrokenSheets(composition)]
          .filter(({ address, folder }) => fileOfAddress(address, { folder, has })?.isThere === false)
          .map(({ address }) => address);
        const files = [...new Set(missing)];
        if (files.length === 0) continue;
        yield {
          file: composition.path,
          message: `CSS mask-image references file(s) not found in the project: ${files.join(', ')}.`,
          fixHint:
            files.length === 1
              ? `Add "${files[0]}" to the project, or update the mask-image URL to point to an existing texture mask.`
              : 'Add the missing texture mask files to the project, or update the mask-image URLs to point to existing files.',
        };
      }
    },
  },
  { code: 'missing_stylesheet_asset', severity: 'warning', check: findMissingSheetFiles },
];

/**
 * Judges each element that mounts a scene by a relative address. There are two ways to fail:
 * sceneOf finds no file, or the file's text does not pass checkSubCompositionUsability. The
 * message and the hint differ between the two.
 */
async function findUnusableScenes({ compositions, has, readText }: ReadProject): Promise<Found[]> {
  const found: Found[] = [];
  for (const { path, context } of compositions) {
    for (const element of context.elements) {
      const source = element.getAttribute(ATTRIBUTE.compositionSrc)?.trim() ?? '';
      if (!isRelativeReference(source)) continue;
      const scene = sceneOf(element, path, has);
      const usable = scene === null ? null : checkSubCompositionUsability(await readText(scene));
      // For a missing file usable is null, so this test fails too and the code goes on to the
      // finding.
      if (usable?.ok) continue;
      const why = usable ? usable.detail : 'the project has no such file';
      found.push(
        context.place({
          element,
          message: `"${source}" cannot be mounted: ${why}. The film shows nothing in its place.`,
          fixHint: usable
            ? `Write the scene into ${scene}: one element with a data-composition-id that holds all of it.`
            : 'Correct the path, which leads from the project folder, or add the file.',
        }),
      );
    }
  }
  return found;
}

/**
 * Elements that leave a composition empty: a root that holds nothing else counts as having no film
 * in it.
 */
const NO_CONTENT = new Set(['script', 'style', 'link', 'meta', 'template']);
/**
 * Elements that count as content by their tag alone, without a timing attribute or the clip class.
 */
const DRAWN = new Set(['video', 'audio', 'img', 'svg', 'canvas']);

/**
 * Works in two stages: first it makes sure that the film's root is empty, then it searches the
 * other pages for one with real content. The film is the first composition, an order that
 * readProject has to keep.
 */
async function findFilmElsewhere({ files, readText, compositions: [film] }: ReadProject): Promise<Found[]> {
  const root = film?.context.page.body?.querySelector(`[${ATTRIBUTE.compositionId}]`);
  // One ordinary element, such as a plain div below the root, ends the rule here. Scripts and
  // styles do not, nor does anything inside a template.
  if (!root || root.querySelectorAll('*').some((element) => !NO_CONTENT.has(element.tagName) && !isInTemplate(element)))
    return [];
  const standalone: string[] = [];
  for (const path of files) {
    // The film itself is skipped. The text is searched for the attribute before readPage runs,
    // which spares the parsing of pages that cannot be compositions.
    const html = path !== film!.path && path.endsWith('.html') ? await readText(path) : null;
    const other = html?.includes(ATTRIBUTE.compositionId) ? readPage(html).root : null;
    if (other?.querySelectorAll('*').some(isContent)) standalone.push(path);
  }
  const [first] = standalone;
  if (first === undefined) return [];
  // The empty texts are there because place needs a whole finding. The real message and hint must
  // come after the spread, or the empty ones would replace them.
  return [
    {
      ...film!.context.place({ element: root, message: '', fixHint: '' }),
      message:
        `The default index.html composition has no renderable content, but ${standalone.join(', ')} contains a standalone timed ` +
        'composition. Default check, snapshot, preview, render, and publish commands open index.html, so they will capture or ' +
        'publish only its background.',
      fixHint:
        'Move the authored composition into index.html, or mount it from index.html with data-composition-src and the ' +
        `sub-composition <template> contract. If the separate file is intentional, render it explicitly with --composition ${first}.`,
      suggestedComposition: first,
    },
  ];
}

/**
 * Climbs to the top of the tree that holds the element. The test relies on template content being
 * a tree of its own, as in the DOM, so that the climb ends below html.
 */
function isInTemplate(element: HtmlElement): boolean {
  let at: HtmlElement | null = element;
  while (at.parentElement) at = at.parentElement;
  return at.tagName !== 'html';
}

/**
 * A mount is ruled out first, even if it is timed or has the clip class, because its content
 * belongs to another file. After that a div with a start attribute counts, and so does a bare img,
 * but not a bare div.
 */
function isContent(element: HtmlElement): boolean {
  if (element.hasAttribute(ATTRIBUTE.compositionSrc)) return false;
  const isTimed = element.hasAttribute(ATTRIBUTE.start) || element.hasAttribute(ATTRIBUTE.derivedEnd);
  return isTimed || classesOf(element).includes('clip') || DRAWN.has(element.tagName);
}

/**
 * One address out of a declared value, with what is needed to resolve it and to report it.
 */
interface StyleAddress {
  property: string;
  address: string;
  /** Where it leads from. */
  folder: string;
  /** The linked sheet that it stands in. */
  sheet?: string;
  place: Partial<Found>;
}

/**
 * Flattens declarations into addresses: a value with two url() parts gives two entries that share
 * property, folder and place.
 */
function styleAddresses({ path, context }: Composition): StyleAddress[] {
  return context.declared().flatMap(({ property, value, block, node }) => {
    // A block without an element is a linked sheet, and its addresses lead from the sheet's
    // folder. All others lead from the page's folder and leave sheet undefined, which
    // findMissingSheetFiles uses to pass over them.
    const sheet = block?.element === null ? block.file : undefined;
    const place = block ? (context.locate(block, node?.source?.start?.offset) ?? {}) : {};
    return cssAddresses(value).map(({ address }) => ({
      property,
      address,
      folder: folderOf(sheet ?? path),
      ...(sheet === undefined ? {} : { sheet }),
      place,
    }));
  });
}

/** A browser reads on behind a slip that ends the parser's work. */
function masksInBrokenSheets({ path, context }: Composition): Pick<StyleAddress, 'address' | 'folder'>[] {
  return context.styles.flatMap(({ content, element, file, sheet }) => {
    // A null sheet marks CSS that could not be parsed, and there the text is searched instead. A
    // value ends at ";" or "}". The word boundary also stands after a hyphen, so
    // -webkit-mask-image is found by the same pattern.
    const values = sheet() === null ? [...content.matchAll(/\bmask-image\s*:([^;}]*)/gi)] : [];
    const folder = folderOf(element === null && file !== undefined ? file : path);
    return values.flatMap(([, value]) => cssAddresses(value!).map(({ address }) => ({ address, folder })));
  });
}

function* findMissingSheetFiles({ files, compositions, has }: ReadProject): Generator<Found> {
  // Shared across all compositions, so a sheet that several pages link is reported once for each
  // address.
  const told = new Set<string>();
  for (const composition of compositions) {
    for (const { property, address, folder, sheet, place } of styleAddresses(composition)) {
      if (sheet === undefined || MASKS.has(property) || !isRelativeReference(address)) continue;
      // Cuts off query and fragment, so fonts/a.woff2?v=3 becomes fonts/a.woff2. The plain form
      // serves the search for a twin; the message keeps the address as written.
      const plain = address.replace(/[?#][^]*$/, '');
      // The browser knows no project: it looks beside the sheet alone.
      const path = fileOfAddress(address, { folder })?.path;
      const key = `${sheet}\n${address}`;
      // An address that leads to no path at all counts as not found, just like a path that the
      // project lacks.
      if (told.has(key) || (path !== undefined && has(path))) continue;
      told.add(key);
      const name = decodePath(plain.slice(plain.lastIndexOf('/') + 1));
      const twin = files.find((file) => file.slice(file.lastIndexOf('/') + 1) === name);
      yield {
        ...place,
        file: sheet,
        message:
          `${sheet} references url(${address}), which is not found beside the stylesheet (looked in ${folder || '.'}/). The browser ` +
          'resolves url() from the stylesheet, so the file will 404.',
        fixHint: twin
          ? `A file exists at "${pathFrom(folder, twin)}" relative to the stylesheet. Change the url() to that path.`
          : `Add "${address}" beside the stylesheet, or point the url() at an existing file.`,
      };
    }
  }
}

/**
 * Drops the folders that both paths share, then climbs out of what is left. From assets/css to
 * assets/fonts/a.woff2, "assets" goes from both sides, "css" becomes "..", and the result is
 * ../fonts/a.woff2. An empty folder splits into one empty name, which the filter removes, so the
 * path comes back unchanged.
 */
function pathFrom(folder: string, path: string): string {
  const from = folder.split('/').filter((name) => name !== '');
  const to = path.split('/');
  while (from.length > 0 && from[0] === to[0]) {
    from.shift();
    to.shift();
  }
  return [...from.map(() => '..'), ...to].join('/');
}
