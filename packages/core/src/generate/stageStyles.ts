/*
 * Turns the stage's elements and a resolution into two pieces of CSS and the HTML of the font
 * links. One rule is written per element through ruleOf, after the rules for the page, the stage
 * and the zoom container. ruleOf and the font query fall back on the same family, so text without
 * a font of its own still finds its face loaded.
 */
import { idSelector } from '../contract/idSelector.ts';
import { CANVAS_DIMENSIONS, type CanvasResolution } from '../facts/outputResolution.ts';
import { ZOOM_CONTAINER_ID, type StageElement } from './stageModel.ts';

const BASE_STYLES = '* { box-sizing: border-box; }\nbody { margin: 0; }';
const ELEMENT_BASE_STYLES = 'position: absolute; left: 0; top: 0;';
const MEDIA_STYLES = 'width: 100%; height: 100%; object-fit: contain;';
const TEXT_STYLES =
  'width: 100%; height: 100%; display: grid; place-items: center; text-align: center; white-space: pre-wrap; font-size: 64px;';
const ZOOM_CONTAINER_STYLES = 'position: absolute; inset: 0; transform-origin: 0 0;';
const USUAL_FAMILY = 'Inter';

export function generateVantoraStyles(elements: readonly StageElement[], resolution: CanvasResolution, customCss = '') {
  const { width, height } = CANVAS_DIMENSIONS[resolution];
  // Repeated families collapse in the set, and the fallback is added at the end, so the query has
  // at least one family even without text.
  const families = new Set([
    ...elements.flatMap(({ type, fontFamily }) => (type === 'text' && fontFamily) || []),
    USUAL_FAMILY,
  ]);
  // The fonts address writes a space as a plus sign: "Open Sans" becomes family=Open+Sans.
  const query = [...families].map((family) => `family=${encodeURIComponent(family).replaceAll('%20', '+')}`);
  const rules = [
    BASE_STYLES,
    `#stage { position: relative; width: ${width}px; height: ${height}px; overflow: hidden; background: #fff; }`,
    `#${ZOOM_CONTAINER_ID} { ${ZOOM_CONTAINER_STYLES} }`,
    ...elements.map(ruleOf),
  ];
  return {
    coreCss: rules.join('\n'),
    customCss: customCss.trim(),
    googleFontsLink: [
      '<link data-vna-fonts="true" rel="preconnect" href="https://fonts.googleapis.com">',
      '<link data-vna-fonts="true" rel="preconnect" href="https://fonts.gstatic.com" crossorigin>',
      `<link data-vna-fonts="true" rel="stylesheet" href="https://fonts.googleapis.com/css2?${query.join('&amp;')}&amp;display=swap">`,
    ].join('\n'),
  };
}

function ruleOf({ id, type, fontFamily = USUAL_FAMILY, style = {} }: StageElement): string {
  const own = type === 'text' ? `${TEXT_STYLES} font-family: ${JSON.stringify(fontFamily)}, sans-serif;` : MEDIA_STYLES;
  // Braces and semicolons are dropped so that one entry stays one declaration: "red; top" becomes
  // "red top".
  const more = Object.entries(style).map(([name, value]) => ` ${`${name}: ${value}`.replaceAll(/[{};]/g, '')};`);
  return `${idSelector(id)} { ${type === 'audio' ? 'display: none;' : `${ELEMENT_BASE_STYLES} ${own}`}${more.join('')} }`;
}
