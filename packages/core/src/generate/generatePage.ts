/*
 * Builds the whole HTML text of a film: root attributes, styles, one tag for each element inside
 * the zoom container, and the timeline script at the end. The timeline library is loaded in the
 * head because the script in the body needs it at once. Zoom keyframes are also stored as JSON on
 * the container, from where they can be read back as data.
 */
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { CANVAS_DIMENSIONS } from '../facts/outputResolution.ts';
import { sanitizeHtmlFragment } from '../source/sanitizeMarkup.ts';
import { TIMELINE_LIBRARY } from '../source/timelineScript.ts';
import { ZOOM_ATTR, ZOOM_CONTAINER_ID, type StageElement, type StageFilm } from './stageModel.ts';
import { generateGsapTimelineScript } from './stageScript.ts';
import { generateVantoraStyles } from './stageStyles.ts';

const attributesOf = (attributes: Record<string, string | number>) =>
  Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${escapeAttribute(String(value), '"')}"`)
    .join('');

/** A page in the stage form that plays like any other composition. */
export function generateVantoraHtml(film: StageFilm): string {
  const { compositionId, resolution, elements, zoomKeyframes = [] } = film;
  const { coreCss, customCss, googleFontsLink } = generateVantoraStyles(elements, resolution, film.customCss);
  const { width, height } = CANVAS_DIMENSIONS[resolution];
  // The latest end of all elements, but at least 1: one from 1 for 3 seconds gives 4, an empty
  // film gives 1.
  const seconds = Math.max(1, ...elements.map(({ startTime, duration }) => startTime + duration));
  const root = {
    [ATTRIBUTE.compositionId]: compositionId,
    'data-composition-duration': seconds,
    'data-resolution': resolution,
    [ATTRIBUTE.duration]: seconds,
    [ATTRIBUTE.width]: width,
    [ATTRIBUTE.height]: height,
  };
  const zoom = {
    id: ZOOM_CONTAINER_ID,
    ...(zoomKeyframes.length > 0 && { [ZOOM_ATTR]: JSON.stringify(zoomKeyframes) }),
  };
  // In the styles each "<" becomes a CSS escape, so that a closing style tag in custom CSS cannot
  // end the block early. The space after 3c ends the escape; without it a following hex digit
  // would be read as part of it.
  return `<!doctype html>
<html${attributesOf(root)}>
<head>
<meta charset="utf-8">
${googleFontsLink}
<script src="${TIMELINE_LIBRARY}"></script>
<style>
${`${coreCss}\n${customCss}`.trim().replaceAll('<', String.raw`\3c `)}
</style>
</head>
<body>
  <div id="stage">
    <div${attributesOf(zoom)}>
${elements.map((element, track) => `      ${markupOf(element, track)}\n`).join('')}    </div>
  </div>
  <script>${generateGsapTimelineScript(film)}</script>
</body>
</html>
`;
}

/**
 * The track is the element's index in the film, so no two share one.
 */
function markupOf({ id, type, startTime, duration, content }: StageElement, track: number): string {
  const timed = attributesOf({
    id,
    [ATTRIBUTE.start]: startTime,
    [ATTRIBUTE.duration]: duration,
    [ATTRIBUTE.trackIndex]: track,
  });
  const src = attributesOf({ src: content });
  // Covers each type of the union; a new type needs its own case here.
  switch (type) {
    case 'text':
      return `<div${timed}>${sanitizeHtmlFragment(content)}</div>`;
    case 'image':
      return `<img${timed}${src} alt="">`;
    case 'video':
      return `<video${timed}${src} ${ATTRIBUTE.hasAudio}="true" playsinline></video>`;
    case 'audio':
      return `<audio${timed}${src}></audio>`;
    case 'composition':
      return `<div${timed}${attributesOf({ [ATTRIBUTE.compositionSrc]: content })}></div>`;
  }
}
