import {
  CODEC_MAP_ATTR,
  LIBRARY_BASE_META,
  PAGE_GLOBALS,
  type CodecMap,
  type MediaSourceFacts,
} from '@vantora/core/marks.ts';
import { cssAddresses } from '@vantora/parsers/addresses/cssAddresses.ts';
import { scanHtmlTags, type HtmlTag } from '@vantora/parsers/html/scanTags.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';

/** Values inside a script element: nothing in them can end it. */
export const scriptJson = (value: unknown) =>
  JSON.stringify(value).replaceAll('<', '\\u003c').replaceAll('\u2028', '\\u2028').replaceAll('\u2029', '\\u2029');

/** A library that a page asks for in an unforeseen way, and cannot reach, comes from the app's own copy. */
const FALLBACK = `(function (base) {
  var asked = {};
  document.addEventListener('error', function (event) {
    var script = event.target;
    if (!script || script.tagName !== 'SCRIPT' || !script.src || script.vnaGsapFallback) return;
    var found = /gsap[^/]*\\/dist\\/(.+\\.js)/.exec(script.src);
    if (!found || asked[found[1]]) return;
    asked[found[1]] = true;
    var address = base + found[1];
    var again = document.createElement('script');
    again.vnaGsapFallback = true;
    again.src = address;
    again.onerror = function () {
      reportError(new Error('GSAP could not load from ' + script.src + ' or ' + address + ", so this preview's animations will not play."));
    };
    document.head.appendChild(again);
  }, true);
})`;

/** What is known of the videos that a page names. */
export interface PreviewMedia {
  codecs: CodecMap;
  facts: Record<string, MediaSourceFacts>;
}

export interface PageAdditions {
  /** Ends without a slash. */
  libraryBase: string;
  capture: boolean;
}

const MOST_PRELOADED = 8;

/** The first picture needs every font, and would ask for them only after all scripts have run. */
function fontPreloads(html: string): string[] {
  if (!/@font-face/i.test(html)) return [];
  // A script may have such a rule in a text of its own.
  const sheets = scanHtmlTags(html).filter(({ name }) => name === 'style');
  const rules = sheets.flatMap(
    ({ end, rawTextEnd }) => html.slice(end, rawTextEnd).match(/@font-face\s*\{[^{}]*/gi) ?? [],
  );
  const named = rules.flatMap((rule) => cssAddresses(rule)[0]?.address ?? []); // the one that a browser likes best
  return [...new Set(named)]
    .filter((address) => !/^[a-z][a-z\d+.-]*:/i.test(address))
    .slice(0, MOST_PRELOADED)
    .map((address) => `<link rel="preload" as="font" crossorigin href="${escapeAttribute(address, '"')}">`);
}

/** A lazy picture is asked for only after the first layout, so those that a film is likely to begin with are not. */
const EAGER_PICTURES = 4;
const LAZY_ATTR = 'data-vna-lazy';
/**
 * Pictures that the first frame does not show come right after it, long before the film needs them. The page's own timers
 * stand still with the film.
 */
const WAKE_PICTURES = `addEventListener('load', function () {
  (window.${PAGE_GLOBALS.runtime} || window).setTimeout(function () {
    document.querySelectorAll('img[${LAZY_ATTR}]').forEach(function (image) { image.loading = 'eager'; });
  }, 300);
});`;

const valueOf = ({ attributes }: HtmlTag, name: string) => attributes.find((one) => one.name === name)?.value;

function withLazyPictures(html: string, tags: readonly HtmlTag[]): string {
  const isLazy = (tag: HtmlTag) =>
    tag.name === 'img' && valueOf(tag, 'loading') === undefined && /^(?!data:)./i.test(valueOf(tag, 'src') ?? '');
  const pieces = [
    0,
    ...tags
      .filter(isLazy)
      .slice(EAGER_PICTURES)
      .map(({ start }) => start + '<img'.length),
  ];
  return pieces.map((from, at) => html.slice(from, pieces[at + 1])).join(` loading="lazy" ${LAZY_ATTR}`);
}

/** A module that is named from the root lies in the project, which is served further down. */
function importMap(own: string): string | undefined {
  const below = (address: unknown) =>
    typeof address === 'string' && /^\/(?!\/)/.test(address) ? `.${address}` : address;
  const targetsBelow = (map: unknown) =>
    Object.fromEntries(Object.entries(map ?? {}).map(([key, to]) => [key, below(to)]));
  try {
    const map = JSON.parse(own) as { imports?: unknown; scopes?: object } | null;
    if (typeof map !== 'object' || map === null || Array.isArray(map)) return undefined;
    const scopes = Object.entries(map.scopes ?? {}).map(([scope, inner]) => [below(scope), targetsBelow(inner)]);
    const imports = { '/': './', './': './', ...targetsBelow(map.imports) };
    return scriptJson({ ...map, imports, ...(scopes.length && { scopes: Object.fromEntries(scopes) }) });
  } catch {
    return undefined;
  }
}

/** What stands in the head of every preview, before the page's own. */
export function addToPreview(page: string, { libraryBase, capture }: PageAdditions): string {
  let html = page;
  const map = scanHtmlTags(html).find((tag) => tag.name === 'script' && valueOf(tag, 'type')?.trim() === 'importmap');
  const own = map && importMap(html.slice(map.end, map.rawTextEnd));
  if (own !== undefined) html = html.slice(0, map!.end) + own + html.slice(map!.rawTextEnd);
  const lazy = capture || !/<img/i.test(html) ? html : withLazyPictures(html, scanHtmlTags(html));
  const parts = [
    ...(map ? [] : [`<script type="importmap">${importMap('{}')}</script>`]),
    ...fontPreloads(html),
    ...(lazy.length > html.length ? [`<script ${LAZY_ATTR}>${WAKE_PICTURES}</script>`] : []),
    `<meta name="${LIBRARY_BASE_META}" content="${escapeAttribute(libraryBase, '"')}">`,
    `<script data-vna-gsap-fallback>${FALLBACK}(${scriptJson(`${libraryBase}/`)});</script>`,
  ];
  return intoHead(lazy, parts.join('\n'));
}

/** What a preview needs to know of its videos before it begins. */
export function tellOfMedia(page: string, { codecs, facts }: PreviewMedia): string {
  if (Object.keys(codecs).length === 0 && Object.keys(facts).length === 0) return page;
  const copies = Object.keys(codecs).length ? `window.${PAGE_GLOBALS.codecMap}=${scriptJson(codecs)};` : '';
  const told = `${copies}window.${PAGE_GLOBALS.sourceFacts}=${scriptJson(facts)};`;
  return intoHead(page, `<script ${CODEC_MAP_ATTR}>${told}</script>`);
}

/** Directly after the opening tag of the head, or at the start of a page without one. */
export function intoHead(html: string, text: string): string {
  const head = /<head(?:\s[^>]*)?>/i.exec(html);
  const at = head ? head.index + head[0].length : (/^\s*<!doctype[^>]*>/i.exec(html)?.[0].length ?? 0);
  return `${html.slice(0, at)}\n${text}${html.slice(at)}`;
}
