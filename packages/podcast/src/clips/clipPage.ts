/** The page of an upright clip: its people, the recorder's sound, a title over the first seconds, and a camera that moves. */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, freshEditId } from '@vantora/core/contract/names.ts';
import { TIMELINE_LIBRARY } from '@vantora/core/source/timelineScript.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { clipTitleStyleOf } from '@vantora/studio-contracts/podcast/clipTitles.data.ts';
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeRow, EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraGrade } from '@vantora/studio-contracts/podcast/grade.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';
import { laneElements, laneIdOf, lanesHead } from '../colour/colourLanes.ts';
import { clipFrame } from '../framing/episodeFaces.ts';
import { sentencesOf } from './findClips.ts';
import { fitTitle } from './titleCard.ts';
import type { FaceBand } from './uprightRows.ts';

export interface ClipPageParts {
  id: string;
  title: string | null;
  titleStyle?: string | undefined;
  /** On the clip's clock. */
  rows: readonly EpisodeRow[];
  /**
   * On the clip's clock too: their sentences time the camera's moves.
   */
  words: readonly EpisodeWord[];
  duration: Seconds;
  /**
   * Times are on the clip's clock, `top` and `bottom` are shares of the picture's height.
   */
  faces: readonly FaceBand[];
  grades: Readonly<Record<string, CameraGrade>>;
  /** Of the title's font, as a `data:` address. */
  font: string | null;
  /** The script of the camera that all reels share; without it the picture stands still. */
  camera: string | null;
}

/**
 * Also read where captions are chosen: under a title, words that begin earlier than this get none.
 */
export const titleSeconds: Seconds = 2.5;
/** Where faces usually are in an upright picture, as shares of its height. */
const usualBand = { top: 0.27, bottom: 0.58 };
/** Above and below it other apps lay their own words over a film. */
const free = { top: 0.06, bottom: 0.74 };
const titleTrack = 20;

/** Its files are named from the project's folder, as those of the film are: either page can take the other's place. */
export function buildClipPage(parts: ClipPageParts): string {
  const { camera, duration, faces, font, grades, id, rows, title, titleStyle, words } = parts;
  const { height, width } = clipFrame;
  // Pictures go into the plate, which the camera scales as one; sound rows and the title stay
  // outside it and do not grow with it.
  const shown = rows.filter(({ kind }) => kind === 'video');
  // Each camera once, however many rows show it, since the lanes are made per camera; rows without
  // one add nothing.
  const cameras = [...new Set(shown.flatMap((row) => row.camera ?? []))];
  // The title looks for room only around the faces seen while it may be up. A null or empty title
  // makes no card.
  const card = title
    ? titleCard(title, titleStyle, duration, bandOf(faces, { start: 0, end: titleSeconds }))
    : undefined;
  const style = clipTitleStyleOf(titleStyle);
  // The middle of this band is the point that the plate grows from, so faces stay in place during
  // a push. Faces under the title do not count, as no move begins before it has gone. With the
  // usual band the middle is 42.5, rounded to a whole percent.
  const band = bandOf(faces, { start: card?.seconds ?? 0, end: duration });
  // Without the camera's script there are no moves, and then nothing that calls it is written into
  // the page either.
  const moves = camera ? pushesOf(words, card ? card.seconds : 0, duration) : [];
  const root = {
    id: 'film',
    [ATTRIBUTE.editId]: freshEditId(),
    [ATTRIBUTE.compositionId]: id,
    ...{ [ATTRIBUTE.width]: String(width), [ATTRIBUTE.height]: String(height) },
    ...{ [ATTRIBUTE.start]: '0', [ATTRIBUTE.duration]: text(duration) },
  };
  // A quoted JavaScript string of the same id that the root element carries; the timeline is
  // registered under it.
  const name = JSON.stringify(id);
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <title>${escapeText(title ?? 'Clip')}</title>
    <script src="${TIMELINE_LIBRARY}"></script>
    <style>
      ${font ? `@font-face { font-family: "${style.font}"; src: url("${font}") format("woff2"); }` : ''}
      body { margin: 0; background: #000; }
      #film { position: relative; width: ${width}px; height: ${height}px; overflow: hidden; background: #000; }
      #plate { position: absolute; inset: 0; transform-origin: 50% ${Math.round(((band.top + band.bottom) / 2) * 100)}%; }
      #plate > video { position: absolute; left: 0; top: 0; width: 100%; height: 100%; object-fit: cover; }
      ${card?.css ?? ''}
    </style>
    ${lanesHead}
  </head>
  <body>
    <div${markup(root)}>
      <div id="plate">
${shown.map((row, at) => `        ${pieceOf(row, `clip-video-${at + 1}`)}`).join('\n')}
      </div>
${rows
  .filter(({ kind }) => kind === 'audio')
  .map((row, at) => `      ${pieceOf(row, `clip-audio-${at + 1}`)}`)
  .join('\n')}
${card ? `      ${card.html}\n` : ''}${laneElements(cameras, grades)
    .map((lane) => `      ${lane}`)
    .join('\n')}
    </div>
${moves.length ? `    <script>\n${camera}\n    </script>\n` : ''}    <script>
      window.__timelines = window.__timelines || {};
      const tl = gsap.timeline({ paused: true });
      ${card?.script ?? ''}
      ${moves.length ? cameraScript(moves, duration) : ''}
      window.__timelines[${name}] = tl;
    </script>
  </body>
</html>
`;
}

const text = (seconds: number) => String(roundTime(seconds));
/**
 * The ampersand goes first; the other way round, the one in a fresh `&lt;` would be escaped again.
 */
const escapeText = (words: string) => words.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
/**
 * Only strings are written, so a caller can leave an attribute out with `condition && value`. An
 * empty string still gives an attribute.
 */
const markup = (attributes: Record<string, string | false | null | undefined>): string =>
  Object.entries(attributes)
    .map(([name, value]) => (typeof value === 'string' ? ` ${name}="${escapeAttribute(value, '"')}"` : ''))
    .join('');

function pieceOf(row: EpisodeRow, id: string): string {
  const isSound = row.kind === 'audio';
  // The path is encoded piece by piece to keep its slashes: "a b/c#1.mp4" becomes
  // "a%20b/c%231.mp4". A media start of 0 is left out, while a fade of 0 is written.
  const attributes = {
    ...{ id, class: 'clip', [ATTRIBUTE.editId]: freshEditId() },
    src: row.src.split('/').map(encodeURIComponent).join('/'),
    ...{ [ATTRIBUTE.start]: text(row.start), [ATTRIBUTE.duration]: text(row.duration) },
    [ATTRIBUTE.mediaStart]: row.mediaStart > 0 && text(row.mediaStart),
    ...{ [ATTRIBUTE.trackIndex]: text(row.track), [ATTRIBUTE.trackKind]: row.kind },
    [ATTRIBUTE.fadeIn]: row.fadeIn !== undefined && text(row.fadeIn),
    [ATTRIBUTE.fadeOut]: row.fadeOut !== undefined && text(row.fadeOut),
    [ATTRIBUTE.volume]: row.silent && '0',
    [ATTRIBUTE.colorGroup]: row.camera && laneIdOf(row.camera),
    style: row.style,
  };
  // Pictures are always muted: what is heard comes from the audio rows, and a recording would
  // otherwise sound twice.
  return `<${row.kind}${markup(attributes)}${isSound ? '' : ' muted playsinline'}></${row.kind}>`;
}

/** From the highest forehead to the lowest chin of a stretch. */
function bandOf(faces: readonly FaceBand[], { end, start }: EpisodeSpan): Pick<FaceBand, 'top' | 'bottom'> {
  // Touching is not enough: a face that ends exactly where the stretch begins is not in it.
  const seen = faces.filter((face) => face.start < end && face.end > start);
  if (!seen.length) return usualBand;
  const within = (share: number) => Math.min(1, Math.max(0, share));
  return {
    top: within(Math.min(...seen.map(({ top }) => top))),
    bottom: within(Math.max(...seen.map(({ bottom }) => bottom))),
  };
}

/** Above the face, as large as there is room; below it where there is more. */
function titleCard(
  title: string,
  styleId: string | undefined,
  duration: Seconds,
  band: Pick<FaceBand, 'top' | 'bottom'>,
) {
  const style = clipTitleStyleOf(styleId);
  // Above wins with 0.12 of the height free, or with no less than there is below. A face from 0.27
  // to 0.58 leaves 0.21 above, so the title goes there. From 0.10 to 0.50 leaves 0.04 above and
  // 0.24 below: it goes below. From 0.10 to 0.72 leaves 0.04 and 0.02: above again.
  const isAbove = band.top - free.top >= Math.min(0.12, free.bottom - band.bottom);
  // The room is never less than 0.12 of the height, even if it then reaches over the face: with a
  // forehead at 0.10 it runs from 0.06 to 0.18.
  const room = isAbove
    ? [free.top, Math.max(band.top, free.top + 0.12)]
    : [band.bottom, Math.max(free.bottom, band.bottom + 0.12)];
  const [top, bottom] = room.map((share) => share * clipFrame.height) as [number, number];
  const { height, lines, size } = fitTitle(title, styleId, clipFrame, bottom - top);
  // A clip shorter than the title's time shows it to its end.
  const seconds = Math.min(titleSeconds, duration);
  // Centred in the room; a title taller than the room starts at its top and runs over below.
  const place = Math.max(top, Math.round(top + (bottom - top - height) / 2));
  const attributes = {
    ...{ id: 'clip-title', class: 'clip', [ATTRIBUTE.editId]: freshEditId() },
    ...{ [ATTRIBUTE.start]: '0', [ATTRIBUTE.duration]: text(seconds) },
    ...{ [ATTRIBUTE.trackIndex]: String(titleTrack), [ATTRIBUTE.trackKind]: 'text', [ATTRIBUTE.label]: 'Title' },
  };
  const ground = style.ground
    ? `background: ${style.ground}; padding: ${style.extra / 2}px 48px; border-radius: 28px;`
    : 'text-shadow: 0 4px 28px rgb(0 0 0 / 55%), 0 0 3px rgb(0 0 0 / 60%);';
  // Lines are escaped one by one before they are joined, or the breaks would be shown as text. The
  // fade out starts a quarter of a second before the end, at 2.25 for a full title, and at 0 when
  // the clip is shorter than the fade.
  return {
    seconds,
    html: `<div${markup(attributes)}><span>${lines.map(escapeText).join('<br>')}</span></div>`,
    css: `#clip-title { position: absolute; left: ${style.pad}px; right: ${style.pad}px; top: ${place}px; text-align: center; font: ${size}px/${style.lineHeight} "${style.font}", sans-serif; color: ${style.color}; text-wrap: balance; }
      #clip-title > span { display: inline-block; ${ground} }`,
    script: `tl.fromTo("#clip-title > span", { scale: 0.94, autoAlpha: 0 }, { scale: 1, autoAlpha: 1, duration: 0.3, ease: "power2.out" }, 0);
      tl.to("#clip-title > span", { autoAlpha: 0, duration: 0.25, ease: "power1.in" }, ${text(Math.max(0, seconds - 0.25))});`,
  };
}

interface Push {
  start: Seconds;
  duration: Seconds;
  kind: 'push' | 'pull';
  /**
   * The scale that the move arrives at, not the change; `cameraScript` works out the difference to
   * the one before.
   */
  zoom: number;
}

const near = 1.09;
/**
 * Counted from the start of one move to the start of the next.
 */
const betweenMoves: Seconds = 7;

/** The camera goes a little closer while somebody comes to the point, and back when the next thought begins. */
function pushesOf(words: readonly EpisodeWord[], from: Seconds, duration: Seconds): Push[] {
  const pushes: Push[] = [];
  for (const { start } of sentencesOf(words)) {
    const last = pushes.at(-1);
    // The first move waits half the pause: after a title of 2.5 seconds it can come at 6, and the
    // next from 13 on.
    const isDue = start >= from && start - (last ? last.start : from - betweenMoves / 2) >= betweenMoves;
    // A sentence with less than two seconds of clip left starts no move.
    if (!isDue || duration - start < 2) continue;
    // Moves take turns, beginning with a push, so a pull always has something to go back from. The
    // way in takes 3 seconds, the way back 1.4.
    const isNear = last?.kind === 'push';
    pushes.push({
      start: roundTime(start),
      duration: isNear ? 1.4 : 3,
      kind: isNear ? 'pull' : 'push',
      zoom: isNear ? 1 : near,
    });
  }
  return pushes;
}

/** The plate follows the film's time alone, whichever frame is asked for. */
const cameraScript = (moves: readonly Push[], duration: Seconds) => `let zoom = 1;
      const segments = REEL_CAMERA.mergePushes(${JSON.stringify(moves)}).map((move) => {
        const segment = { t0: move.start, dur: move.duration, prof: "swing", m: move.zoom - zoom };
        zoom = move.zoom;
        return segment;
      });
      const camera = REEL_CAMERA.camFromSegments({ m: 1 }, segments, 1000);
      const plate = document.getElementById("plate");
      const clock = { at: 0, get time() { return this.at; }, set time(t) { this.at = t; plate.style.transform = "scale(" + camera.at(t).m.toFixed(5) + ")"; } };
      tl.fromTo(clock, { time: 0 }, { time: ${text(duration)}, duration: ${text(duration)}, ease: "none" }, 0);`;

/** Captions of a clip lie beside it: those of the film are cleared away when it is cut anew. */
export const captionPath = (id: string, path: ProjectPath): ProjectPath =>
  path.replace(/^compositions\//, `clips/captions/${id}-`);
