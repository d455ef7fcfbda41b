/*
 * Writes the page that holds the graphics of a cut, and puts that page into the film or takes it
 * out again. `graphicsPage` sorts the graphics by start, gives each a lane, an id and a stacking
 * level, has `drawGraphic` make the markup, and turns the returned layers into GSAP tweens on one
 * paused timeline. `withGraphicsHost` and `withoutGraphicsHost` edit the film's text and recognise
 * the mounting element by its id. The composition id "graphics" must be the same in the page's
 * root, the timeline's key and the host.
 */
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { cssText } from '@vantora/core/source/fontFaces.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { chooseInsertTrack } from '@vantora/core/source/insertScene.ts';
import { graphicKinds } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { EpisodeSeconds, EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Graphic, GraphicsLook } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Box, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { registerOf } from '../cutWords.ts';
import { drawGraphic, type RenderEntry } from './drawGraphic.ts';
import { graphicStyles } from './styles.data.ts';
import type { Layer } from './templates.ts';

/**
 * It lies one folder below the project's root, which is why `drawGraphic` begins media addresses
 * with `../`.
 */
export const graphicsPagePath: ProjectPath = 'compositions/graphics.html';
const captionLift = 11;
/**
 * The host is found again by this id; with another value, hosts in films already written would no
 * longer be updated or removed.
 */
const hostId = 'graphics-host';

export interface SeenGraphic extends EpisodeSpan {
  graphic: Graphic;
  entry: RenderEntry;
  faces: readonly Box[];
  luma?: number | undefined;
}

interface PageFacts extends Size {
  duration: EpisodeSeconds;
  register: string | null | undefined;
  look: GraphicsLook;
  /** `@font-face` rules. */
  fonts: string;
  /** The film shows what is said at its foot. */
  hasCaptions: boolean;
}

/** All graphics of the cut as one page, which the film mounts over its whole length. */
export function graphicsPage(graphics: readonly SeenGraphic[], facts: PageFacts): string {
  const { duration, fonts, hasCaptions, height, look, register, width } = facts;
  const portrait = height > width;
  const pace = registerOf(register);
  // Lanes, chapter numbers and stacking below all rely on this order. The sort makes a copy, so
  // the caller's list stays as it is.
  const inOrder = graphics.toSorted((one, other) => one.start - other.start);
  // Holds for each lane the time at which it becomes free.
  const lanes: number[] = [];
  const domIds = new Set<string>();
  let chapters = 0;
  const drawn = inOrder.map(({ end, entry, faces, graphic, luma = 0.5, start }, place) => {
    // The first lane that is free by `start` is reused, otherwise a new one is opened. Graphics at
    // 0–5, 3–8 and 5–9 get lanes 0, 1 and 0, as one may begin at the moment another ends.
    const free = lanes.findIndex((until) => until <= start);
    const lane = free < 0 ? lanes.length : free;
    lanes[lane] = end;
    // Chapters with a label of their own count too, so the next one without a label still gets its
    // true number, such as "02".
    if (graphic.kind === 'chapter') chapters += 1;
    // Different ids can become the same here: "a.b" and "a b" both give `g-a-b`. The later one
    // then gets its place in the order as an ending, so that selectors stay unique.
    const plain = `g-${graphic.id.replaceAll(/[^\w-]+/g, '-')}`;
    const dom = domIds.has(plain) ? `${plain}-${place}` : plain;
    domIds.add(dom);
    const lift = hasCaptions && graphicKinds[graphic.kind].zone === 'lower third' ? captionLift : 0;
    // Steps of two in `z` leave a level free for the matte, which `drawGraphic` sets at `z + 1`:
    // above its own words, below the next graphic.
    const layout = {
      lift,
      dom,
      portrait,
      look,
      start,
      end,
      width,
      height,
      lane,
      luma,
      matteLane: 100 + lane,
      z: 2 * place,
    };
    const { html, layers } = drawGraphic(entry, graphic, layout, faces, String(chapters).padStart(2, '0'));
    return { html, tweens: tweensOf(layers, { dom, end, start }, pace) };
  });

  const margin = portrait ? 6 : 5;
  const lower = portrait ? (hasCaptions ? 36 : 22) : hasCaptions ? 21 : 9;
  // `--k` is a share of the shorter side: 1.7cqmin is 18.36 pixels in a film of 1920 by 1080.
  const sizes = `--k: ${portrait ? 1.9 : 1.7}cqmin; --margin: ${margin}%; --lower: ${lower}%`;
  const colours = `--panel: ${look.panel}; --text: ${look.text}; --accent: ${look.accent}`;
  const families = `--display: ${cssText(look.display)}; --body: ${cssText(look.body)}`;
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>Graphics</title>
    <script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script>
    <style>${fonts && `\n  ${fonts}`}
  #graphics { ${sizes}; ${colours}; ${families}; }${graphicStyles}    </style>
  </head>
  <body>
    <div id="graphics" data-composition-id="graphics" data-start="0" data-duration="${duration}" data-width="${width}" data-height="${height}"${portrait ? ' class="g-upright"' : ''}>
      ${drawn.map(({ html }) => html).join('\n      ')}
    </div>
    <script>
      window.__timelines = window.__timelines || {};
      const tl = gsap.timeline({ paused: true });
${drawn.flatMap(({ tweens }) => tweens.map((tween) => `      ${tween}\n`)).join('')}      window.__timelines["graphics"] = tl;
    </script>
  </body>
</html>
`;
}

const round = (value: number) => Math.round(value * 1000) / 1000;

/** Each part settles softly, one shortly after the other; all leave together. */
function tweensOf(
  layers: readonly Layer[],
  { dom, end, start }: EpisodeSpan & { dom: string },
  { enter, exit }: ReturnType<typeof registerOf>,
): string[] {
  // A mounted scene hands over no layers, so it gets no entrance and no fade from this page.
  if (!layers.length) return [];
  const comeIn = layers.map(({ fx, i, selector }) => {
    const [from, to] = wayIn(fx, selector === `#${dom}`);
    // With a start of 10, an `enter` of 0.5 and `i` of 2, the part begins at 10.14. Parts with the
    // same `i` begin together.
    const at = round(start + i * enter * 0.14);
    return `tl.fromTo("${selector}", { ${from} }, { ${to}, duration: ${enter}, ease: "power3.out" }, ${at});`;
  });
  // The fade ends exactly at `end`: with an end of 15 and an `exit` of 0.4 it begins at 14.6.
  return [...comeIn, `tl.to("#${dom}", { opacity: 0, duration: ${exit}, ease: "power1.in" }, ${round(end - exit)});`];
}

function wayIn(fx: Layer['fx'], isBox: boolean): [from: string, to: string] {
  if (typeof fx === 'object') return ['textContent: 0', `textContent: ${fx.countTo}, snap: { textContent: 1 }`];
  if (fx === 'reveal') return ['clipPath: "inset(0% 100% 0% 0%)"', 'clipPath: "inset(0% 0% 0% 0%)"'];
  if (fx === 'scaleX') return ['scaleX: 0', 'scaleX: 1'];
  // The outer box just fades, while the parts inside also rise by 30 percent of their own height.
  return isBox ? ['opacity: 0', 'opacity: 1'] : ['opacity: 0, yPercent: 30', 'opacity: 1, yPercent: 0'];
}

/** The film with its graphics over it; the same text where it has them already, or is no film. */
export function withGraphicsHost(html: string, { track }: { track?: number | undefined } = {}): string {
  const source = openSource(html);
  const root = source.page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  if (!root?.sourceCodeLocation) return html;
  const [duration, width, height] = [ATTRIBUTE.duration, ATTRIBUTE.width, ATTRIBUTE.height].map((name) =>
    root.getAttribute(name),
  );
  // A duration that is missing, zero or not a number leaves the span open to the end.
  const span = { start: 0, end: Number(duration) || Infinity };
  const host = source.find({ id: hostId });
  // Whoever stands before large words must not stand before what is said.
  const captions = root.querySelector(`[${CAPTION_ATTRIBUTES.style}]`);
  if (host) {
    // Captions that come before the host would lie beneath it, so the host is cut out and inserted
    // anew. The call ends because the next pass no longer finds that host.
    if (captions && offsetOf(captions) < offsetOf(host)) return withGraphicsHost(withoutGraphicsHost(html), { track });
    // A host in the right place keeps its track and size; its duration alone follows the film.
    source.setAttribute(host, ATTRIBUTE.duration, duration ?? '');
    return source.text();
  }
  // `??` lets a given track of 0 count as a choice.
  const lane = track ?? chooseInsertTrack(root, 1000, span);
  const written = `<div id="${hostId}" data-composition-id="graphics" data-composition-src="${graphicsPagePath}" data-start="0" data-duration="${duration ?? ''}" data-track-index="${lane}" data-track-kind="graphics" data-label="Graphics" data-width="${width ?? ''}" data-height="${height ?? ''}"></div>`;
  const newline = html.includes('\r\n') ? '\r\n' : '\n';
  if (captions) source.insertBefore(captions, written);
  else source.insertInside(root, `  ${written}${newline}`);
  return source.text();
}

const offsetOf = (element: HtmlElement) => element.sourceCodeLocation?.startOffset ?? 0;

/** The film without them, as it was before. */
export function withoutGraphicsHost(html: string): string {
  const place = openSource(html).find({ id: hostId })?.sourceCodeLocation;
  if (!place) return html;
  const [before, after] = [html.slice(0, place.startOffset), html.slice(place.endOffset)];
  // Takes away the line break and the two spaces of indent that come with a host inserted inside
  // the root. Where something follows the host directly, as captions do, just the element is cut.
  const newline = /^\r?\n/.exec(after)?.[0];
  return newline ? before.replace(/ {2}$/, '') + after.slice(newline.length) : before + after;
}
