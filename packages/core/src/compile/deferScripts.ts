import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { INERT_CLASSIC_TYPE, INERT_MODULE_TYPE, PAGE_GLOBALS, SCRIPT_LOADER_ATTR } from '../marks.ts';
import { kindOfScript } from './scene.ts';

/** A script from a file, and a module, tell when they have run; other scripts run as they are put in. */
const LOADER = `
window.${PAGE_GLOBALS.scriptsRun} = new Promise((read) => addEventListener('DOMContentLoaded', read, { once: true })).then(async () => {
  const patience = new Promise((over) => setTimeout(over, 3000));
  await Promise.race([Promise.allSettled([...(document.fonts ?? [])].map((font) => font.load())), patience]);
  for (const inert of document.querySelectorAll('script[type="${INERT_CLASSIC_TYPE}"], script[type="${INERT_MODULE_TYPE}"]')) {
    const live = document.createElement('script');
    for (const { name, value } of inert.attributes) if (name !== 'type') live.setAttribute(name, value);
    if (inert.type === '${INERT_MODULE_TYPE}') live.type = 'module';
    live.async = false;
    live.text = inert.text;
    const run = live.src && new Promise((done) => (live.onload = live.onerror = done));
    inert.replaceWith(live);
    await run;
  }
});`;

/** Lets the scripts of the body wait for the page's fonts, so that what they measure of a text is true. */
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
