/** What reports tell of an export: closed words and rounded numbers, never a name or a path of the person's. */
import { filesNamedIn } from '@vantora/core/references/filesNamedIn.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { isAbsolute, relative } from 'node:path';
import type { RenderJob } from './renderJob.ts';
import { freeBytesAt } from './room.ts';

const mostSources = 6;

/**
 * The first match wins, so the order counts: a text with both "Page crashed" and "Target closed"
 * is told as `page-crashed`.
 */
const browserErrors: [RegExp, string][] = [
  [/Failed to launch (the )?browser|browser (that .* )?did not start/i, 'launch-failed'],
  [/Page crashed|page has crashed|\[page_crashed]/i, 'page-crashed'],
  [/TargetCloseError|Target closed|Session closed/i, 'target-closed'],
  [/browser.*disconnect|Connection closed/i, 'disconnected'],
];

export const browserErrorOf = (text: string) => browserErrors.find(([pattern]) => pattern.test(text))?.[1] ?? 'unknown';

export function exportShape({ film: { width, height, seconds }, options: { fps } }: RenderJob) {
  // The rate stays a plain quotient, so 30000/1001 gives about 29.97. A length of 0 is left out
  // like a missing one.
  return { width, height, fps: fps.num / fps.den, ...(seconds && { video_s: seconds }) };
}

/** In tenths of a gigabyte. */
const dgb = (bytes: number) => Math.round(bytes / 1e8);

/**
 * The peak is how far free space fell below its start, and what the export's own bytes don't
 * explain is put down to others. From 50 GB free down to 38 GB with 9 GB of its own, that gives a
 * peak of 120, own 90 and others 30. Others never falls below 0, even if own exceeds the drop.
 */
export function diskFacts({ disk, places }: RenderJob) {
  const need = places?.find(({ onOutput }) => onOutput)?.need;
  // A need of 0 is still reported; only an unknown one leaves out all the facts.
  if (!disk || need === undefined) return {};
  return {
    volume_kind: disk.kind,
    disk_need_dgb: dgb(need),
    disk_free_dgb: dgb(disk.freeAtStart),
    disk_peak_dgb: dgb(disk.freeAtStart - disk.leastFree),
    ...(disk.own !== undefined && {
      disk_own_dgb: dgb(disk.own),
      disk_others_dgb: dgb(Math.max(0, disk.freeAtStart - disk.leastFree - disk.own)),
    }),
  };
}

/**
 * Measures anew instead of using the numbers kept in the job. A folder that can't be measured
 * yields no field, so the report goes on without it.
 */
export async function diskAtEnd({ disk, places }: RenderJob) {
  const output = disk && places?.find(({ onOutput }) => onOutput);
  const free = output && (await freeBytesAt(output.folder).catch(() => undefined));
  return free === undefined ? {} : { disk_end_dgb: dgb(free) };
}

export async function roomAt(folder: Folder | undefined): Promise<string> {
  const free = folder === undefined ? undefined : await freeBytesAt(folder).catch(() => undefined);
  if (free === undefined) return 'unknown';
  // A bound belongs to the bucket above it: exactly 5e9 bytes free is `5to20`.
  return free < 1e9 ? 'lt1' : free < 5e9 ? '1to5' : free < 20e9 ? '5to20' : 'gt20';
}

export function saveWaitBucket(seconds: number): string {
  // Here 300 still belongs to `120-300`, while the buckets below leave out their upper bound: 10
  // seconds is `10-60`.
  if (seconds >= 120) return seconds <= 300 ? '120-300' : '>300';
  return seconds < 2 ? '<2' : seconds < 10 ? '2-10' : seconds < 60 ? '10-60' : '60-120';
}

/** The first of these folders that holds a path, by its word. */
export function placeOf(path: string | undefined, places: Record<string, Folder | undefined>): string {
  if (!path) return 'unnamed';
  if (!isAbsolute(path)) return 'tool';
  // A path outside starts with `..` as a whole segment, or with a drive letter if it lies on
  // another Windows drive. A name such as `..cut` inside still counts, and so does the folder
  // itself, whose relative path is empty. Where folders lie within each other, the inner one has
  // to come first in `places`.
  const holds = (folder?: Folder) => folder !== undefined && !/^\.\.([/\\]|$)|^[a-z]:/i.test(relative(folder, path));
  return Object.keys(places).find((name) => holds(places[name])) ?? 'other';
}

/** What kinds of video a film plays, and whether FFmpeg reads each by itself: most failures of one computer lie there. */
export async function sourceShapes(
  project: Folder,
  page: ProjectPath,
): Promise<{ sources?: string; decode_alone?: string }> {
  // A page that can't be read counts as empty, so the answer has neither field.
  const html = String(await readInside(project, page).catch(() => ''));
  const paths = new Set(filesNamedIn(html, page).flatMap(({ kind, path }) => (kind === 'video' ? path : [])));
  // One signal for all probes and decodes together, not one for each file.
  const signal = timeLimit(10_000);
  const shapes = new Set<string>();
  const verdicts = new Set<string>();
  for (const path of [...paths].slice(0, mostSources)) {
    const file = await insideProject(project, path).catch(() => undefined);
    const facts = file === undefined ? undefined : await probe(file, signal).catch(() => undefined);
    // Also reached when the path can't be resolved in the project or the file has no video stream.
    // Such a source gets no verdict on decoding.
    if (!facts?.video) {
      shapes.add('unreadable');
      continue;
    }
    const { codec, pixelFormat, codedWidth, codedHeight, profile, colour, rotation } = facts.video;
    // An unknown length counts as 0 and so as `short`; 60 seconds is `medium`, 600 is `long`.
    const length = (facts.seconds ?? 0) < 60 ? 'short' : (facts.seconds ?? 0) < 600 ? 'medium' : 'long';
    shapes.add(
      [
        codec,
        facts.containers[0],
        pixelFormat,
        `${codedWidth}x${codedHeight}`,
        profile,
        colour.transfer,
        `r${rotation}`,
        length,
      ].join(':'),
    );
    // Two frames are decoded without sound and thrown away, which tries the decoder without
    // working through the whole file.
    const decoding = runFfmpeg([...fileInput(file!), '-frames:v', '2', '-an', '-f', 'null', '-'], { signal });
    verdicts.add(
      await decoding.then(
        () => 'ok',
        () => 'failed',
      ),
    );
  }
  // Both are sets, so equal sources appear once and a verdict can't be matched to its source. One
  // failure among six gives `failed;ok`.
  return {
    ...(shapes.size > 0 && { sources: [...shapes].join(';') }),
    ...(verdicts.size > 0 && { decode_alone: [...verdicts].toSorted().join(';') }),
  };
}
