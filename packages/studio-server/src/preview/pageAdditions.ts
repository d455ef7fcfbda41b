import {
  CODEC_MAP_ATTR,
  LIBRARY_BASE_META,
  PAGE_GLOBALS,
  type CodecMap,
  type MediaSourceFacts,
} from '@vantora/core/marks.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';

/** Values inside a script element: nothing in them can end it. */
const scriptJson = (value: unknown) =>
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

export interface PageAdditions {
  /** Ends without a slash. */
  libraryBase: string;
  codecs: CodecMap;
  facts: Record<string, MediaSourceFacts>;
}

const MOST_PRELOADED = 8;

/** The first picture needs every font, and would ask for them only after all scripts have run. */
function fontPreloads(html: string): string[] {
  const named = [...html.matchAll(/@font-face\s*\{[^}]*?\burl\(\s*["']?([^"')]+)/gi)].map(([, address]) =>
    address!.trim(),
  );
  return [...new Set(named)]
    .filter((address) => !/^[a-z][a-z\d+.-]*:/i.test(address))
    .slice(0, MOST_PRELOADED)
    .map((address) => `<link rel="preload" as="font" crossorigin href="${escapeAttribute(address, '"')}">`);
}

/** What stands in the head of every preview, before the page's own. */
export function addToPreview(html: string, { libraryBase, codecs, facts }: PageAdditions): string {
  const parts = [
    ...fontPreloads(html),
    `<meta name="${LIBRARY_BASE_META}" content="${escapeAttribute(libraryBase, '"')}">`,
    `<script data-vna-gsap-fallback>${FALLBACK}(${scriptJson(`${libraryBase}/`)});</script>`,
  ];
  if (Object.keys(codecs).length || Object.keys(facts).length) {
    const map = Object.keys(codecs).length ? `window.${PAGE_GLOBALS.codecMap}=${scriptJson(codecs)};` : '';
    parts.push(`<script ${CODEC_MAP_ATTR}>${map}window.${PAGE_GLOBALS.sourceFacts}=${scriptJson(facts)};</script>`);
  }
  return intoHead(html, parts.join('\n'));
}

/** Directly after the opening tag of the head, or at the start of a page without one. */
export function intoHead(html: string, text: string): string {
  const head = /<head(?:\s[^>]*)?>/i.exec(html);
  const at = head ? head.index + head[0].length : (/^\s*<!doctype[^>]*>/i.exec(html)?.[0].length ?? 0);
  return `${html.slice(0, at)}\n${text}${html.slice(at)}`;
}
