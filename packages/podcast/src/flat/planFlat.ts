/** Which picture an episode shows in each frame, where nothing but the app's own cutting decides it. */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { BLEND, BLEND_CUT, BLEND_RATE } from '@vantora/core/facts/blends.ts';
import { type OpenSource, openSource } from '@vantora/core/source/openSource.ts';
import { mediaClipsOf, type PlayingClip } from '@vantora/core/words/playingClips.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Box, ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';

export interface FlatPiece {
  src: ProjectPath;
  start: Seconds;
  end: Seconds;
  mediaStart: Seconds;
  crop: Box | null;
  /** Its colour lane. */
  lane: string | null;
}

/** Frames of the film, from the first up to the second. */
export interface FlatStretch {
  /** Nothing: black. */
  piece: FlatPiece | undefined;
  from: number;
  to: number;
}

export interface FlatPlan {
  size: Size;
  frames: number;
  pieces: FlatPiece[];
  stretches: FlatStretch[];
  /** The page with this video in place of the cameras. */
  pageWith: (video: ProjectPath) => string;
}

/** All that the app itself writes on a camera's piece. With anything more it looks otherwise than its recording. */
const ownAttributes = new Set<string>([
  ...['id', 'class', 'src', 'style', 'muted', 'playsinline', BLEND, BLEND_CUT, BLEND_RATE],
  ...[ATTRIBUTE.editId, ATTRIBUTE.start, ATTRIBUTE.duration, ATTRIBUTE.mediaStart, ATTRIBUTE.trackIndex],
  ...[ATTRIBUTE.trackKind, ATTRIBUTE.label, ATTRIBUTE.colorGroup],
  ...[WORD_ATTRIBUTES.filmedWith, WORD_ATTRIBUTES.splitRoot, WORD_ATTRIBUTES.joint],
]);

/** Seconds by which a frame may miss a clip's edge. */
const tolerance = 1e-4;

/** Nothing for a page whose cameras show more than their cut: it is rendered as it is. */
export function planFlat(html: string, { rows }: Pick<EpisodeRows, 'rows'>, rate: FrameRate): FlatPlan | undefined {
  const source = openSource(html);
  const { page } = source;
  const root = page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  const [width, height, duration] = [ATTRIBUTE.width, ATTRIBUTE.height, ATTRIBUTE.duration].map((name) =>
    Number(root?.getAttribute(name)),
  ) as [number, number, number];
  const cameras = new Set(rows.flatMap(({ kind, src }) => (kind === 'video' ? [src] : [])));
  const clips = mediaClipsOf(page).filter(
    ({ element, src }) => element.localName === 'video' && (cameras.has(src) || element.hasAttribute(BLEND)),
  );
  if (!clips.length || !(width > 0 && height > 0 && duration > 0)) return undefined;

  const named = page
    .querySelectorAll('script, style')
    .map(({ textContent }) => textContent)
    .join('\n');
  const pieces: FlatPiece[] = [];
  for (const clip of clips) {
    const crop = cropOf(clip, rows);
    const isNamed = clip.element.id && named.includes(`#${clip.element.id}`);
    if (crop === undefined || isNamed || !isPlain(clip)) return undefined;
    const { element, from, src, start } = clip;
    const lane = element.getAttribute(ATTRIBUTE.colorGroup);
    pieces.push({ src, start, end: start + clip.duration, mediaStart: from, crop, lane });
  }
  const elements = clips.map(({ element }) => element);
  if (!root || !standTogether(root, elements)) return undefined;

  const frameAt = (seconds: Seconds) => Math.ceil((seconds * rate.num) / rate.den - tolerance);
  const frames = frameAt(duration);
  return {
    ...{ frames, pieces, size: { width, height } },
    stretches: stretchesOf(pieces, frames, frameAt),
    pageWith: (video) => flatPage(source, elements, { video, duration }),
  };
}

const isPlain = ({ element, rate, speed }: PlayingClip): boolean =>
  rate === 1 &&
  speed === 1 &&
  (element.getAttribute('class') ?? 'clip') === 'clip' &&
  element.attrs.every(({ name }) => ownAttributes.has(name));

/** Null: all that fits the frame. Nothing where the style is not one that the app has written for this recording. */
function cropOf({ element, src }: PlayingClip, rows: EpisodeRows['rows']): Box | null | undefined {
  const style = element.getAttribute('style');
  if (style === null) return null;
  const row = rows.find((one) => one.src === src && one.style === style);
  return row && (row.crop ?? null);
}

/** Nothing else that can be seen stands between them: it would come to lie above or below. */
function standTogether(root: HtmlElement, pieces: readonly HtmlElement[]): boolean {
  const children = [...root.children];
  const places = pieces.map((piece) => children.indexOf(piece));
  if (places.includes(-1)) return false;
  const between = children.slice(Math.min(...places), Math.max(...places));
  return between.every((element) => element.localName === 'audio' || pieces.includes(element));
}

/** Of pieces that show together, the last one on the page is seen. */
function stretchesOf(pieces: readonly FlatPiece[], frames: number, frameAt: (time: Seconds) => number): FlatStretch[] {
  const shown: (FlatPiece | undefined)[] = Array.from({ length: frames });
  for (const piece of pieces) shown.fill(piece, Math.max(0, frameAt(piece.start)), Math.max(0, frameAt(piece.end)));
  const stretches: FlatStretch[] = [];
  for (let frame = 0; frame < frames; frame++) {
    const last = stretches.at(-1);
    if (last && last.piece === shown[frame]) last.to = frame + 1;
    else stretches.push({ piece: shown[frame], from: frame, to: frame + 1 });
  }
  return stretches;
}

function flatPage(
  source: OpenSource,
  pieces: readonly HtmlElement[],
  { duration, video }: { video: ProjectPath; duration: Seconds },
): string {
  const attributes = {
    id: 'podcast-flat',
    class: 'clip',
    src: video,
    [ATTRIBUTE.start]: '0',
    [ATTRIBUTE.duration]: String(duration),
    [ATTRIBUTE.mediaStart]: '0',
    [ATTRIBUTE.trackIndex]: '1',
    style: 'position:absolute;left:0;top:0;width:100%;height:100%;object-fit:cover',
  };
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
  source.insertAfter(pieces.at(-1)!, `<video${written.join('')} muted playsinline></video>`);
  for (const piece of pieces) source.remove(piece);
  return source.text();
}
