import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { INERT_CLASSIC_TYPE, INERT_MODULE_TYPE, PAGE_GLOBALS, SCRIPT_LOADER_ATTR } from '../marks.ts';
import { kindOfScript } from '../contract/kindOfScript.ts';

const LONGEST_WAIT_MS = 8_000;

/**
 * Runs the waiting scripts as the browser would have: plain ones first, then modules and those marked `defer`, then
 * whoever asked to hear that the page is read, then, with its pictures, that it is loaded. A module that stands in the
 * page does not tell when it has run, so one more follows that does.
 */
const LOADER = `
window.${PAGE_GLOBALS.scriptsRun} = new Promise((read) => addEventListener('DOMContentLoaded', read, { once: true })).then(async () => {
  const patiently = (all) => Promise.race([Promise.allSettled(all), new Promise((over) => ${PAGE_GLOBALS.runtime}.setTimeout(over, ${LONGEST_WAIT_MS}))]);
  await patiently([...(document.fonts ?? [])].map((font) => font.load()));

  const pageLoaded = document.readyState === 'complete' || new Promise((done) => addEventListener('load', done));
  const waiting = { DOMContentLoaded: new EventTarget(), load: new EventTarget() };
  let hearsLoad = false;
  for (const target of [window, document])
    target.addEventListener = (type, ...rest) => {
      hearsLoad ||= type === 'load';
      EventTarget.prototype.addEventListener.call(waiting[type] ?? target, type, ...rest);
    };
  const isModule = (script) => script.type === '${INERT_MODULE_TYPE}';
  const isLate = (script) => isModule(script) || (script.src !== '' && script.defer);
  const scripts = [...document.querySelectorAll('script[type="${INERT_CLASSIC_TYPE}"], script[type="${INERT_MODULE_TYPE}"]')];
  const loaded = window.onload;
  for (const inert of scripts.sort((one, other) => isLate(one) - isLate(other))) {
    const live = Object.assign(document.createElement('script'), { text: inert.text });
    for (const { name, value } of inert.attributes) if (name !== 'type') live.setAttribute(name, value);
    if (isModule(inert)) live.type = 'module';
    live.async = false;
    const run = live.src && new Promise((done) => (live.onload = live.onerror = done));
    inert.replaceWith(live);
    await run;
  }
  if (scripts.some(isModule))
    await new Promise((done) => {
      const last = Object.assign(document.createElement('script'), { type: 'module', async: false, text: 'dispatchEvent(new Event("vna-modules-run"))' });
      addEventListener('vna-modules-run', done);
      document.head.append(last);
    });
  waiting.DOMContentLoaded.dispatchEvent(new Event('DOMContentLoaded'));
  if (window.onload !== loaded) window.addEventListener('load', window.onload);
  window.onload = loaded;
  for (const target of [window, document]) delete target.addEventListener;
  if (!hearsLoad) return;
  const pictures = [...document.images].filter((image) => !image.complete && image.loading !== 'lazy');
  await patiently([pageLoaded, ...pictures.map((image) => image.decode())]);
  waiting.load.dispatchEvent(new Event('load'));
});`;

const MEASURES =
  /\b(?:SplitText|measureText|getBoundingClientRect|getClientRects|getBBox|getComputedTextLength|(?:offset|scroll|client)(?:Width|Height))\b/;

/** Whether a page's scripts measure text. They have to wait for its fonts, or they measure whichever has arrived. */
export function measuresText(page: HtmlDocument): boolean {
  const scripts = page.body?.querySelectorAll('script').map(({ textContent }) => textContent) ?? [];
  // What is written into a page after it has been read takes the place of the page.
  return scripts.some((text) => MEASURES.test(text)) && !scripts.some((text) => /\bdocument\.write/.test(text));
}

/** Lets the scripts of the body wait for the page's fonts. */
export function deferScripts(page: HtmlDocument): void {
  const waiting = (page.body?.querySelectorAll('script') ?? []).filter(
    (script) => ['classic', 'module'].includes(kindOfScript(script)) && !isInsideOtherMarkup(script),
  );
  for (const script of waiting) {
    script.setAttribute('type', kindOfScript(script) === 'module' ? INERT_MODULE_TYPE : INERT_CLASSIC_TYPE);
  }
  if (waiting.length === 0 || page.querySelector(`script[${SCRIPT_LOADER_ATTR}]`)) return;
  page.head.prepend(page.createElement('script', { [SCRIPT_LOADER_ATTR]: '' }, LOADER));
}

function isInsideOtherMarkup({ parentElement: parent }: HtmlElement): boolean {
  return parent !== null && (parent.tagName === 'svg' || parent.tagName === 'noscript' || isInsideOtherMarkup(parent));
}
