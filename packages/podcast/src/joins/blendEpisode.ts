/*
 * Finds the cuts at which one camera goes on, makes a short blend video for each in the work
 * folder, and then puts those videos, the film page and the episode record into the project in one
 * change. Making blends takes long and runs outside that change, so `showJoins` reads page and
 * record afresh and refuses if the picture of the episode is no longer the one that was read at
 * the start. Running it again is fine: blends already on the page are counted and not placed
 * twice. The result counts blended and hard cuts apart and says why some stayed hard.
 */
import type { LookAt } from '@vantora/footage/faces/face.ts';
import { BLEND } from '@vantora/core/facts/blends.ts';
import { placeJoins, plainVideos } from '@vantora/footage/seams/filmSeams.ts';
import { motionEngine } from '@vantora/footage/seams/joinEngine.ts';
import { JOINS_FOLDER, type JoinsMade, makeJoins } from '@vantora/footage/seams/makeJoins.ts';
import { even, workingFile } from '@vantora/footage/seams/workingFile.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { EpisodeRow, EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { BlendState, PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { writeTogether } from '@vantora/studio-server/files/writeTogether.ts';
import { cloneCopy } from '@vantora/system/files/cloneCopy.ts';
import { insideProject, mkdirInside, readInside, removeInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { join } from 'node:path';
import { filmPrint, readPlan, readRows, recordText } from '../episode/readEpisode.ts';
import { parseRecord } from '../readRecord.ts';
import { episodeRows } from '../episode/episodeShapes.ts';
import { records, workFolder } from '../projectPaths.ts';
import { readCameraRecord } from '../session/cameraRecord.ts';
import { pictureOf } from './blendResult.ts';
import { episodeSeams, type SeamFile } from './episodeSeams.ts';
import { isSameCut, readHardCuts } from './hardCuts.ts';

export type Blended = Omit<Extract<BlendState, { state: 'done' }>, 'entryId'>;

interface BlendParts {
  lookAt: LookAt;
  writes: Pick<ProjectWrites, 'change'>;
  /** Working copies of recordings whose frames cannot be counted; outside the project. */
  copies: Folder;
  /** Of the history: the episode's own, so that both are taken back together. */
  step: StepInfo;
  signal: AbortSignal;
  report: (progress: PodcastProgress) => void;
}

const episodeChanged = 'The episode was changed meanwhile, so its cuts stay hard.';

/** Longer sides make a blend of a third of a second take half a minute. */
const longSide = 1280;

/** Lays blends over the cuts of an episode at which one camera goes on. */
export async function blendEpisode(project: Folder, parts: BlendParts): Promise<Blended> {
  const { copies, lookAt, report, signal, step, writes } = parts;
  const [rows, plan, cameras, hand] = await Promise.all([
    readRows(project),
    readPlan(project),
    readCameraRecord(project),
    readHardCuts(project),
  ]);
  const style = plan && cutStyleOf(plan.style);
  if (!rows || !style) throw new Refusal('There is no episode whose cuts could be blended.');

  const files = new Map<ProjectPath, SeamFile & { file: string }>();
  // Portrait rows and the blends of an earlier run are left out, so only the camera pictures of
  // the wide film are prepared.
  const shown = rows.rows.filter(({ join: key, kind, portrait }) => kind === 'video' && !portrait && key === undefined);
  for (const src of new Set(shown.map((row) => row.src)))
    files.set(src, await workingFile(project, src, copies, signal));
  // The wide camera, or else the first row, sets frame size and frame rate for all blends. With no
  // picture row at all there is nothing to blend, and the counts are zero.
  const wide = shown.find(({ camera }) => camera === cameras?.labels?.wide) ?? shown[0];
  const main = wide && files.get(wide.src);
  if (!main) return { state: 'done', blended: 0, hardSame: 0 };

  const frame = blendSize(main);
  const { hard, seams } = episodeSeams({
    ...{ episode: rows, files, fps: main.fps, frame, hand },
    ...{ span: style.joinSpan, model: motionEngine.model },
  });
  // Made beside the records: the project gets them with the page that shows them.
  const folder = await mkdirInside(project, workFolder);
  const { failed, made } = await makeJoins(folder, seams, {
    ...{ engine: motionEngine, lookAt, ...frame, signal, farthest: style.joinGate },
    // Frames are read from the working file, which may be a copy outside the project, while seams
    // go on naming the recording itself.
    where: async (src) => files.get(src)!.file,
    onProgress: report,
  });
  // Stopping here leaves the project's page and episode record untouched.
  signal.throwIfAborted();
  const blended = made.length ? await showJoins(project, { made, rows, step, writes, signal, folder }) : 0;
  const moved = failed.filter(({ why }) => why === 'moves').length;
  const unseen = failed.some(({ why }) => why === 'unseen');
  const broken = failed.find(({ failure }) => failure !== 'other');
  // Only one reason is told, and faces that could not be looked at come before any other failure.
  const note = unseen ? 'nobody could look at the faces' : broken?.why;
  // `hardSame` adds the cuts that were planned hard, those whose blend failed, and blends that
  // were made but not shown. With 2 hard, 1 failed, 5 made and 4 shown it is 2 + 1 + 5 - 4 = 4.
  // `hardMoved` is a share of the failed ones, not an addition to them.
  return {
    state: 'done',
    blended,
    hardSame: hard.length + failed.length + made.length - blended,
    ...(moved > 0 && { hardMoved: moved }),
    ...(broken && { failure: broken.failure }),
    ...(note !== undefined && { joinNote: `Some cuts stay hard: ${note}.`, again: true }),
  };
}

/**
 * Only ever scales down: 1920 by 1080 has the scale 1280 / 1920 and becomes 1280 by 720, while a
 * 640 by 360 picture keeps its size.
 */
function blendSize({ height, width }: Size): Size {
  const scale = Math.min(1, longSide / Math.max(width, height));
  return { width: even(width * scale), height: even(height * scale) };
}

/** One step of the history, and only while the episode is the one that the blends were made for. */
async function showJoins(
  project: Folder,
  order: Pick<BlendParts, 'signal' | 'step' | 'writes'> & {
    made: JoinsMade['made'];
    rows: EpisodeRows;
    folder: Folder;
  },
): Promise<number> {
  const { folder, made, rows, signal, step, writes } = order;
  // Everything that decides what is written is read inside this change, not taken from the caller.
  // The returned number is how many of the made blends the film shows afterwards.
  const { result } = await writes.change(project, step, [], async () => {
    signal.throwIfAborted();
    const [before, rowsBefore] = await Promise.all(
      [FILM_PAGE, records.episode].map(async (path) => (await readInside(project, path)).toString('utf8')),
    );
    const now = parseRecord(rowsBefore!, episodeRows);
    // `pictureOf` leaves out captions and earlier blends, so a change to those alone does not
    // refuse the work; other kept spans or picture rows do.
    if (!now || pictureOf(now) !== pictureOf(rows)) throw new Refusal(episodeChanged);
    // The key in the page's markup is the sign that a blend is in place already, from this or an
    // earlier run.
    const isShown = ({ seam }: JoinsMade['made'][number]) => before!.includes(`${BLEND}="${seam.key}"`);
    const shown = made.filter(isShown).length;
    // The person may have made a cut hard meanwhile.
    const hand = await readHardCuts(project);
    const fresh = made.filter((one) => !isShown(one) && !hand.some((cut) => isSameCut(cut, one.seam.cut)));
    const { html, placed } = placeJoins(before!, fresh, plainVideos(before!));
    // No paths are returned here, as no file was touched.
    if (!placed.length) return { result: shown };
    const copied: ProjectPath[] = [];
    try {
      // Videos go in before the page that names them, so the page never points to a blend that is
      // not there. Only files that this run added are remembered.
      for (const { file } of placed) if (await copyJoin(project, folder, file)) copied.push(file);
      // The record holds a print of the page it belongs to. It is renewed only if it fitted the
      // page before; renewing it after somebody edited the page by hand would make that edit pass
      // for the episode's own.
      const isOwn = now.film === filmPrint(before!);
      const keys = new Set(placed.map(({ seam }) => seam.key));
      // Rows with the key of a blend placed now are replaced, so that no blend is recorded twice.
      const others = now.rows.filter(({ join: key }) => key === undefined || !keys.has(key));
      const after = { ...now, rows: [...others, ...placed.map(rowOf)], ...(isOwn && { film: filmPrint(html) }) };
      // Both texts go with what was read before, so page and record are replaced as a pair or the
      // change is refused.
      const written = await writeTogether(project, [
        { path: FILM_PAGE, before: before!, after: html },
        { path: records.episode, before: rowsBefore!, after: recordText(after) },
      ]);
      if (!written.ok) throw new Refusal(episodeChanged);
    } catch (failure) {
      // Takes back just the copies of this run; a file that was there before may belong to a blend
      // the film already shows.
      for (const file of copied) await removeInside(project, file);
      throw failure;
    }
    return { result: shown + placed.length, paths: [FILM_PAGE, records.episode, ...copied] };
  });
  return result;
}

/** False: it is there already. */
async function copyJoin(project: Folder, folder: Folder, file: ProjectPath): Promise<boolean> {
  await mkdirInside(project, JOINS_FOLDER);
  try {
    await cloneCopy(join(folder, file), await insideProject(project, file));
    return true;
  } catch (failure) {
    // An existing file under the same name is kept and used. Any other failure goes up and undoes
    // the copies made so far.
    if (codeOf(failure) === 'EEXIST') return false;
    throw failure;
  }
}

/**
 * Times are rounded to a ten-thousandth of a second. The frame rate is a fraction, so 10 frames at
 * 30000/1001 last 10 × 1001 / 30000 s, kept as 0.3337.
 */
const rowOf = ({ file, seam }: JoinsMade['made'][number]): EpisodeRow => ({
  ...{ kind: 'video', src: file, join: seam.key, track: seam.track, mediaStart: 0, cut: seam.cut },
  start: Math.round(seam.start * 10_000) / 10_000,
  duration: Math.round((seam.frames * seam.fps.den * 10_000) / seam.fps.num) / 10_000,
  fps: seam.fps.num / seam.fps.den,
});
