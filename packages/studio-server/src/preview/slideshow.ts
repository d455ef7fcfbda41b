import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { HOST_COMPOSITION_ID_ATTR } from '@vantora/core/marks.ts';
import { resolveSlideshow, type SlideScene } from '@vantora/core/slideshow/resolveSlideshow.ts';
import { parseSlideshowManifest } from '@vantora/core/slideshow/slideshowManifest.ts';
import { createRuntimeStartTimeResolver } from '@vantora/core/timing/startTimeResolver.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { scriptJson } from './pageAdditions.ts';
import { SLIDESHOW_SCRIPT } from './slideshow.data.ts';

/** A slide names its scene by the id of its element, or by that of the composition in it. */
function scenesOf(html: string): SlideScene[] {
  const page = new HtmlDocument(html);
  const resolver = createRuntimeStartTimeResolver({ documentRef: page, includeAuthoredTimingAttrs: true });
  return page.querySelectorAll(`[${ATTRIBUTE.start}]`).flatMap((element) => {
    const [start, duration] = [resolver.resolveStartForElement(element), resolver.resolveDurationForElement(element)];
    const ids = ['id', ATTRIBUTE.compositionId, HOST_COMPOSITION_ID_ATTR].map((name) => element.getAttribute(name));
    return ids.flatMap((id) => (id && duration ? [{ id, start, duration }] : []));
  });
}

function manifestOf(html: string) {
  try {
    return parseSlideshowManifest(html);
  } catch {
    return null; // it plays as a film
  }
}

/** A compiled page that has slides, with the script that steps through them as its last; any other as it is. */
export function withSlideshow(html: string): string {
  const manifest = manifestOf(html);
  if (!manifest) return html;
  const { slides, sequences } = resolveSlideshow(manifest, scenesOf(html)).resolved;
  const shown = slides.filter(({ start, end }) => end > start);
  if (!shown.length) return html;
  const end = html.lastIndexOf('</body>');
  const script = `<script data-vna-slideshow>${SLIDESHOW_SCRIPT}(${scriptJson({ slides: shown, sequences })});</script>`;
  return end < 0 ? html + script : html.slice(0, end) + script + html.slice(end);
}
