/*
 * Makes the pages of clips out of a finished episode, and reads back those that exist. For each
 * clip the film's rows, faces and words are brought to the clip's own clock, a page is built from
 * them, and captions are laid into it. Captions are timed by the recording, so the words change
 * clocks once more on the way. Nothing is written here: the result maps paths to texts for the
 * caller.
 */
import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { FilmTexts } from '@vantora/core/words/openFilm.ts';
import { clipTitleStyleOf } from '@vantora/studio-contracts/podcast/clipTitles.data.ts';
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodePlan, EpisodeRow, EpisodeRows, EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { captionBySeat, withPages, type SeatLook } from '@vantora/words/captions/captionsBySeat.ts';
import type { CaptionStyle } from '@vantora/words/captions/captionStyles.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type Grades, readGrades } from '../colour/laneGrades.ts';
import { readPlan, readRows } from '../episode/readEpisode.ts';
import { captionLooks } from '../people/captionLooks.ts';
import { clipPagesFolder } from '../projectPaths.ts';
import { readCameraRecord } from '../session/cameraRecord.ts';
import { buildClipPage, captionPath, titleSeconds } from './clipPage.ts';
import { rowsIn, wordsIn } from './clipRows.ts';
import { type CaptionPick, clipPageOf, type KeptClip } from './clipsRecord.ts';
import { type FaceBand, uprightRows } from './uprightRows.ts';

export interface ClipPageMaker {
  lookAt: LookAt | undefined;
  styleOf: (id: string, colors: SeatLook['colors']) => Promise<CaptionStyle>;
  /** As a `data:` address. */
  titleFont: (name: string) => Promise<string | null>;
  /** The script of the reels' camera. */
  reelCamera: () => Promise<string | null>;
}

/** What clips are cut out of. */
export interface CutEpisode {
  rows: EpisodeRows;
  plan: EpisodePlan;
  cameras: CameraRecord;
  grades: Grades;
}

export async function cutEpisode(project: Folder): Promise<CutEpisode> {
  const [rows, plan, cameras, { cameras: grades }] = await Promise.all([
    readRows(project),
    readPlan(project),
    readCameraRecord(project),
    readGrades(project),
  ]);
  // Rows, plan and camera record are all needed; grades are not asked about here.
  if (!rows || !plan || !cameras) throw new Refusal('There is no episode to cut clips out of. Make the episode first.');
  return { rows, plan, cameras, grades };
}

/**
 * Null marks a file that is to go.
 */
export type ClipFiles = Record<ProjectPath, string | null>;

/** What a clip plays, on its own clock, and where its faces are. */
export async function rowsOfClip(
  project: Folder,
  { cameras, plan, rows }: CutEpisode,
  { end, start }: EpisodeSpan,
  { lookAt }: Pick<ClipPageMaker, 'lookAt'>,
  signal: AbortSignal,
): Promise<{ own: EpisodeRow[]; faces: FaceBand[] }> {
  const range = { start, end };
  const upright = await uprightRows({ project, cameras, plan, rows, lookAt, signal }, range);
  // Of the film's rows only the sound is used; the upright rows replace its pictures. Faces come
  // on the film's clock: in a clip from 60, one seen from 62 to 65 moves to 2 to 5. One that was
  // there before the cut gets a negative start, which does no harm where only overlap is tested.
  return {
    own: rowsIn([...rows.rows.filter(({ kind }) => kind === 'audio'), ...upright.rows], range),
    faces: upright.faces.map((face) => ({ ...face, start: face.start - start, end: face.end - start })),
  };
}

const captionsFolder = `${clipPagesFolder}/captions`;
const captionsOf = async (project: Folder, id: string): Promise<ProjectPath[]> => {
  // A project without the folder simply has no captions yet.
  const names = (await unlessMissing(readdir(join(project, captionsFolder)))) ?? [];
  // The same beginning that `captionPath` gives to the files of a clip.
  return names.filter((name) => name.startsWith(`${id}-`)).map((name) => `${captionsFolder}/${name}`);
};

/** The page of a clip as it is, with its captions. */
export async function readClipPage(project: Folder, id: string): Promise<ClipFiles> {
  const paths = [clipPageOf(id), ...(await captionsOf(project, id))];
  const texts = paths.map(async (path) => [path, String(await readInside(project, path))] as const);
  return Object.fromEntries(await Promise.all(texts));
}

/** The pages of clips, with all that they show; files of earlier captions go. */
export async function makeClipPages(
  project: Folder,
  episode: CutEpisode,
  clips: readonly KeptClip[],
  maker: ClipPageMaker,
  signal: AbortSignal,
): Promise<ClipFiles> {
  const { cameras, grades, rows } = episode;
  const files: ClipFiles = {};
  for (const { captions, end, id, start, title, titleStyle } of clips) {
    const range = { start, end };
    const { faces, own } = await rowsOfClip(project, episode, range, maker, signal);
    const words = wordsIn(rows.words, range);
    const page = buildClipPage({
      ...{ id, title, titleStyle, words, grades, faces, rows: own, duration: end - start },
      font: await maker.titleFont(clipTitleStyleOf(titleStyle).font),
      camera: await maker.reelCamera(),
    });
    // Captions keep away while the title is up: a word that starts at 2.4 is left out, one at 2.5
    // stays. The page itself got all words, for its camera.
    const said = words.filter((word) => !title || word.start >= titleSeconds);
    // Undefined means that nothing was picked, and the looks follow from the camera labels; a pick
    // of null means no captions.
    const looks = captions === undefined ? captionLooks(cameras.labels, said) : pickedLooks(captions);
    const dressed = await withCaptions(id, page, own, said, looks, maker.styleOf);
    // The old files are marked first and the new ones laid over them. In the other order, a
    // caption made again under the same path would be marked as gone.
    for (const path of await captionsOf(project, id)) files[path] = null;
    Object.assign(files, dressed.files, { [clipPageOf(id)]: dressed.html });
  }
  return files;
}

function pickedLooks(pick: Exclude<CaptionPick, undefined>): SeatLook[] {
  if (pick === null || typeof pick.style !== 'string') return [];
  // Colours that are not strings are left out, so the style is asked for without them.
  const colors = Object.fromEntries(
    ['text', 'highlight'].flatMap((key) => (typeof pick[key] === 'string' ? [[key, pick[key]]] : [])),
  );
  return [{ style: pick.style, colors }];
}

async function withCaptions(
  id: string,
  page: string,
  rows: readonly EpisodeRow[],
  words: readonly EpisodeWord[],
  looks: readonly SeatLook[],
  styleOf: ClipPageMaker['styleOf'],
): Promise<FilmTexts> {
  let texts: FilmTexts = { html: page, files: {} };
  const heard = rows.filter(({ kind, silent }) => kind === 'audio' && !silent);
  // One pass for each recording, however many rows play it, and each pass goes on from the page
  // that the last one left. Without looks there is no pass, and the page comes back unchanged.
  for (const src of looks.length ? new Set(heard.map((row) => row.src)) : []) {
    const said = heard.filter((row) => row.src === src).flatMap((row) => inFileOf(row, words));
    if (!said.length) continue;
    const { files, html } = captionBySeat({
      ...{ texts, said: { src, words: said } },
      looks: await withPages(looks, styleOf),
    });
    // Files of earlier passes are carried along, and a later text for the same path wins.
    const left = Object.entries({ ...texts.files, ...files }).filter(([, text]) => text !== null);
    texts = { html, files: Object.fromEntries(left) as FilmTexts['files'] };
  }
  let { html } = texts;
  // Paths change only after the last pass, so that every pass finds the page as the one before
  // wrote it. For clip c1, "compositions/a.html" becomes "clips/captions/c1-a.html". The quotes in
  // the search keep a path from matching inside a longer one.
  const moved = Object.entries(texts.files).map(([path, text]) => {
    const to = captionPath(id, path);
    html = html.replaceAll(`"${path}"`, `"${to}"`);
    return [to, text] as const;
  });
  return { html, files: Object.fromEntries(moved) };
}

/** Captions are laid by the recording's own clock. */
const inFileOf = ({ duration, mediaStart, start }: EpisodeRow, words: readonly EpisodeWord[]) =>
  words
    .filter((word) => inMiddle(word) >= start && inMiddle(word) < start + duration)
    .map(({ end, seat, start: from, text }) => ({
      text,
      ...(typeof seat === 'number' && { seat }),
      start: mediaStart + Math.max(0, from - start),
      end: mediaStart + Math.min(duration, end - start),
    }));
/**
 * The middle decides which row a word belongs to, so one that lies across a cut is not captioned
 * in both neighbours. In a row at 10 with media start 100, a word from 9.8 to 10.6 has its middle
 * at 10.2: it is in, and runs from 100 to 100.6 in the recording.
 */
const inMiddle = ({ end, start }: EpisodeSpan) => (start + end) / 2;
