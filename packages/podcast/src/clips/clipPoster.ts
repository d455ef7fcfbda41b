/*
 * Turns a clip's HTML page into one small JPEG, returned as a `data:` address. The page decides
 * which video is visible shortly after the start, and that video's timing and style decide which
 * frame ffmpeg takes and how it is cropped. Null is the one answer for no visible video, an empty
 * or too large picture, and anything that throws on the way, so a caller sees no error.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { decodePath } from '@vantora/core/references/projectPaths.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { mediaFileOf } from '../mediaFile.ts';
import { clipPageOf } from './clipsRecord.ts';

/** Behind the first blink. */
const at: Seconds = 0.6;
const height = 480;
/**
 * Counted before base64, which makes the address about a third longer.
 */
const mostBytes = 4 * 1024 * 1024;

/** A picture of a clip as a `data:` address: what its page shows at its beginning, without title and captions. */
export async function clipPoster(project: Folder, id: string): Promise<string | null> {
  try {
    const page = parseComposition(String(await readInside(project, clipPageOf(id))));
    // The end is exclusive, and a missing attribute counts as 0, so a video without a duration is
    // not chosen.
    const videos = page.querySelectorAll('video[src]').filter((element) => {
      const start = numberOf(element, ATTRIBUTE.start);
      return start <= at && start + numberOf(element, ATTRIBUTE.duration) > at;
    });
    // The highest track wins; on equal tracks the stable sort leaves the later element last.
    const video = videos
      .toSorted((a, b) => numberOf(a, ATTRIBUTE.trackIndex) - numberOf(b, ATTRIBUTE.trackIndex))
      .at(-1);
    if (!video) return null;
    // From page time to file time: a video that starts at 0.2 and plays its file from 12 is at
    // 12.4 when the page is at 0.6.
    const time = numberOf(video, ATTRIBUTE.mediaStart) + at - numberOf(video, ATTRIBUTE.start);
    const file = await mediaFileOf(project, decodePath(video.getAttribute('src')!));
    const look = [
      ...(await toneMap(file, (await probe(file)).video)),
      cropOf(video.getAttribute('style') ?? ''),
      `scale=-2:${height}`,
    ].join(',');
    const { output } = await runFfmpeg([
      ...fileInput(file, '-ss', Math.max(0, time).toFixed(3)),
      ...['-an', '-frames:v', '1', '-vf', look, '-q:v', '5', '-f', 'image2pipe', '-c:v', 'mjpeg', 'pipe:1'],
    ]);
    return output.length && output.length <= mostBytes ? `data:image/jpeg;base64,${output.toString('base64')}` : null;
  } catch {
    return null;
  }
}

const numberOf = (element: HtmlElement, name: string) => Number(element.getAttribute(name) ?? 0);

/** A picture that was framed says in its style how much larger than the frame it is, and where it lies. */
function cropOf(style: string): string {
  // The style name must follow the beginning or a semicolon, so `max-width` is not read as
  // `width`. A side that is absent gives NaN and the picture counts as not framed.
  const [left, top, width, tall] = ['left', 'top', 'width', 'height'].map((side) =>
    Number(new RegExp(`(?:^|;)\\s*${side}:\\s*(-?[\\d.]+)%`).exec(style)?.[1] ?? Number.NaN),
  ) as [number, number, number, number];
  const isFramed =
    [left, top, width, tall].every(Number.isFinite) && width * tall > 0 && /object-fit:\s*fill/.test(style);
  // With width 200 and left -50, the crop is half the input wide and begins a quarter in. Without
  // framing it is an upright 9:16 piece of full height, which ffmpeg centres.
  return isFramed
    ? `crop=w=100*iw/${width}:h=100*ih/${tall}:x=${-left}*iw/${width}:y=${-top}*ih/${tall}`
    : 'crop=w=ih*9/16:h=ih';
}
