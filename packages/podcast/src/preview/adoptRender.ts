/*
 * Takes a film that was rendered elsewhere into the project as an episode of one uncut clip. It
 * finds the render through the version's format, makes sure that it is new and that nobody has
 * changed the page since, and then builds the page, the episode record and the plan to match each
 * other. Nothing is written here: the answer maps paths to their new text, or to null for captions
 * that are left over. The words come from whichever transcript fits the length of the render.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { EpisodePlan, EpisodeRow, EpisodeRows, EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import { usualSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { usualStyle } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { captionFilesIn, leftoverCaptions } from '../episode/captionFiles.ts';
import { filmPrint, readPlan, readRows, recordText } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { readVersionMark } from '../versions/versionsFile.ts';

/**
 * Its words field is not the words but the path of the file that holds them.
 */
const preparedCut = '.vantora/prepared-assets/cut/base.json';
/** Words of another cut end later than this one. */
const overhang: Seconds = 0.5;

/** Others write these files too: a word whose id is no text has none. */
const said = z.array(
  z.object({ id: z.string().optional().catch(undefined), text: z.string(), start: z.number(), end: z.number() }),
);
/**
 * Both shapes are in use: a bare list, or an object with the list under words.
 */
const wordsFile = z.union([said, z.object({ words: said })]);
type Said = z.infer<typeof said>;

/**
 * The files with which a version's own film, rendered by the skill of its format, becomes the project's episode: one clip
 * with its sound, so that captions, clips and versions work on it. Nothing where there is no new one.
 */
export async function adoptRender(project: Folder): Promise<Record<ProjectPath, string | null> | undefined> {
  const format = (await readVersionMark(project))?.format;
  if (format === undefined) return undefined;
  const src = `${format}/renders/${format}.mp4`;
  // A render that is missing or can't be probed means that there is nothing to adopt, not an
  // error.
  const facts = await insideProject(project, src)
    .then((file) => probe(file))
    .catch(() => undefined);
  const duration = facts?.seconds;
  if (!facts?.video || !duration) return undefined;
  const before = await readRows(project);
  if (before?.rows[0]?.src === src) {
    // Whoever has worked on the film since keeps it.
    const page = String(await readInside(project, FILM_PAGE).catch(() => ''));
    // For a film adopted before, the same length within a millisecond means nothing new. With
    // another length it is replaced, provided the page still has the print recorded back then; any
    // edit changes the print and keeps the page.
    if (Math.abs(before.duration - duration) < 0.001 || filmPrint(page) !== before.film) return undefined;
  }

  // Picture and sound are two rows over the same file with the same times, so they stay in step.
  const row = { src, start: 0, duration, mediaStart: 0 };
  const rows: EpisodeRow[] = [
    { ...row, kind: 'video', track: 1, style: fullFrame },
    { ...row, kind: 'audio', track: 2 },
  ];
  const keep = [{ start: 0, end: duration }];
  const html = pageOf(src, duration, facts.video);
  // The print must be of exactly the page returned below, or the next call would take the page for
  // somebody's work and leave it alone.
  const film = filmPrint(html);
  const words = await wordsOf(project, format, duration);
  const episode: EpisodeRows = { schema: 1, rows, words, duration, keep, shift: 0, film };
  // Settings chosen earlier survive. The cuts don't: the render counts as the whole recording, so
  // all of it is kept.
  const { fillers, noise, production, silence, style } = (await readPlan(project)) ?? {
    style: usualStyle,
    ...usualSettings,
  };
  const settings = { style, silence, fillers, noise, production };
  const plan: EpisodePlan = { schema: 1, ...settings, recording: duration, keep, cuts: [], mutes: [] };
  const { captions, others } = await captionFilesIn(project);
  const gone = leftoverCaptions(Object.keys(captions), { html, files: {}, others }).map(
    (path) => [path, null] as const,
  );
  return {
    ...Object.fromEntries(gone),
    [records.plan]: recordText(plan),
    [records.episode]: recordText(episode),
    [FILM_PAGE]: html,
  };
}

const fullFrame = 'position:absolute;left:0;top:0;width:100%;height:100%;object-fit:cover';

function pageOf(src: ProjectPath, duration: Seconds, { height, width }: Size): string {
  // The page carries milliseconds, 12.34567 as "12.346", while the records keep the full number.
  const time = `data-start="0" data-duration="${duration.toFixed(3)}"`;
  const size = `data-width="${width}" data-height="${height}"`;
  const root = `position:relative;width:${width}px;height:${height}px;overflow:hidden`;
  return `<!doctype html>
<html><head><meta charset="utf-8"></head><body style="margin:0;background:#000">
<div id="root" data-composition-id="main" ${time} ${size} style="${root}">
<video class="clip" src="${src}" ${time} data-media-start="0" data-track-index="1" style="${fullFrame}" playsinline></video>
</div>
</body></html>
`;
}

/** What is said in it: as the cut had it that the format was given, or as the format has tightened it. */
async function wordsOf(project: Folder, format: string, duration: Seconds): Promise<EpisodeWord[]> {
  // A file that is missing or has another shape gives an empty list, so the film is adopted even
  // without words.
  const read = async (path: ProjectPath | undefined): Promise<Said> => {
    const found = path === undefined ? undefined : await readRecord(project, path, wordsFile).catch(() => undefined);
    return Array.isArray(found) ? found : (found?.words ?? []);
  };
  const base = await readRecord(project, preparedCut, z.object({ words: z.string() })).catch(() => undefined);
  const prepared = await read(base?.words);
  const tight = await read(`${format}/assets/aroll/transcript-tight.json`);
  // Ids are passed on by position, which holds when both lists have the same texts in the same
  // order. One word more or less and the tightened list keeps its own ids.
  const isSame = prepared.length === tight.length && prepared.every(({ text }, at) => text === tight[at]!.text);
  const own = isSame ? tight.map((word, at) => ({ ...word, id: prepared[at]!.id })) : tight;
  const endOf = (words: Said) => words.at(-1)?.end ?? 0;
  // For a film of 60 s, a list that ends at 60.4 s fits and one that ends at 75 s belongs to a
  // longer cut. The last word stands for the end, so the lists must lie in order.
  const fitting = [prepared, own].filter((words) => words.length > 0 && endOf(words) <= duration + overhang);
  // Of two that fit, the one reaching further wins; on a tie it is the prepared one, as sorting
  // keeps their order.
  const [best = []] = fitting.toSorted((a, b) => endOf(b) - endOf(a));
  // Words without an id are dropped, because an episode's words need one.
  return best.flatMap(({ end, id, start, text }) => (id === undefined ? [] : [{ id, text, start, end }]));
}
