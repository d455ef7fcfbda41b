import { backdropMarkup } from '@vantora/core/source/derived/backdropMarkup.ts';
import { derivedClipMarkup } from '@vantora/core/source/derived/changedInPlace.ts';
import { playedSpanOf } from '@vantora/core/source/derived/playedSpan.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { readMediaRecords } from '@vantora/media/mediaManifest.ts';
import type { PlayedSpan } from '@vantora/studio-contracts/bridge/areas/video.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { readFacts } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { extname, posix } from 'node:path';
import { placeResult } from './placeResult.ts';

export type ClipPlace = { element: PatchTarget; page: ProjectPath };

const whole = { start: 0, end: null };
const provider = 'desktop.background-removal';

/** What a page names is known by its own sign alone: a place in the film may be another clip's by now. */
export function clipAt({ file, vnaId }: { vnaId?: string; file: ProjectPath }): ClipPlace {
  if (!vnaId) throw new Refusal('Save the film first, then pick the clip again.');
  return { element: { vnaId }, page: file };
}

/** The clip in its page; refuses one that is none any more. */
export async function readClip(project: Folder, { element, page }: ClipPlace) {
  const video = openSource((await readInside(project, page)).toString('utf8')).find(element);
  if (video?.tagName !== 'video') throw new Refusal("That clip isn't a video any more. Pick it again and retry.");
  return { video, span: playedSpanOf(video) };
}

/** What was made of a clip holds no more than that clip played then. */
export async function playsNoMore(project: Folder, place: ClipPlace, then: PlayedSpan): Promise<boolean> {
  const { span } = await readClip(project, place);
  const [now, before] = [span ?? whole, then ?? whole];
  return now.start > before.start - 1e-3 && (now.end ?? Infinity) <= (before.end ?? Infinity) + 1e-3;
}

/** Whether a file is a clip that has lost its background already. */
export async function isCutOut(project: Folder, path: ProjectPath): Promise<boolean> {
  const record = (await readMediaRecords(project)).findLast((one) => one.path === path);
  return record?.transparent === true && record.provenance?.provider === provider;
}

export interface CutClip {
  asset: ProjectPath;
  /** The copy without background, on the project's disk. */
  file: string;
  covers: Span;
  place: ClipPlace | undefined;
  edit: 'background-removed' | 'cut-out';
  label: string;
  together?: string;
}

/** The clip shows the copy from then on; without a clip it is one more file of the project. */
export function placeClip(writes: Pick<ProjectWrites, 'change'>, project: Folder, clip: CutClip) {
  const { asset, covers, edit, file, label, place, together } = clip;
  const { dir, name } = posix.parse(asset);
  return placeResult(writes, project, {
    ...{ label, together, file, wanted: posix.join(dir, `${name}-${edit}.webm`), target: place },
    show: (html, page, path) =>
      derivedClipMarkup(html, page, { target: place!.element, asset, file: path, edit, mediaStart: covers.start }),
    record: (path, shown) => ({
      ...{ type: 'video', path, source: 'derived', transparent: true },
      description: `${asset} without its background`,
      provenance: { provider, parentOf: asset, element: shown?.vnaId ?? null, model: 'subject', covers },
    }),
  });
}

interface Backdrop {
  /** The clip that stands before it. */
  place: ClipPlace;
  file: string;
  kind: 'video' | 'image';
  words: string;
  seconds: Seconds;
  together: string;
}

/** A new background, right under its clip. */
export function placeBackdrop(writes: Pick<ProjectWrites, 'change'>, project: Folder, backdrop: Backdrop) {
  const { file, kind, place, seconds, together, words } = backdrop;
  const name =
    words
      .replaceAll(/[^\p{L}\p{N}-]+/gu, ' ')
      .trim()
      .slice(0, 40)
      .trim() || 'Background';
  return placeResult(writes, project, {
    ...{ label: 'Put a new background behind a clip', together, file, target: place },
    wanted: `assets/${name}${extname(file)}`,
    show: (html, page, path) =>
      backdropMarkup(html, page, { target: place.element, file: path, kind, label: words, seconds }),
    record: (path, shown) => ({
      ...{ type: kind, path, source: 'generated', description: words },
      provenance: { provider: 'zentrik', element: shown?.vnaId ?? null },
    }),
  });
}

/** The clip that a file was cut out of, where it is still there, and where in it the cut-out begins. */
export async function originalOf(
  project: Folder,
  path: ProjectPath,
): Promise<{ path: ProjectPath; from: Seconds } | undefined> {
  const record = (await readMediaRecords(project)).findLast((one) => one.path === path);
  const { covers, parentOf } = (record?.provenance ?? {}) as { covers?: { start?: unknown }; parentOf?: unknown };
  if (typeof parentOf !== 'string' || !(await readFacts(project, parentOf).catch(() => undefined))) return undefined;
  return { path: parentOf, from: typeof covers?.start === 'number' ? covers.start : 0 };
}
