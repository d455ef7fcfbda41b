/*
 * Turns a request for an export into a checked order, and works out the choices that the next
 * export starts from. `readOrder` tests the body, the encoder options and the frame rate, then
 * reads the film's pages for size and length, and refuses at the first thing that does not fit.
 * `offeredChoices` merges the last export's settings, the rates found in the project and the
 * person's picks. `usualOrder` joins the two: it makes a request of the offered choices and sends
 * it through `readOrder`, so usual settings meet the same checks as picked ones.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { CANVAS_DIMENSIONS, VALID_CANVAS_RESOLUTIONS } from '@vantora/core/facts/outputResolution.ts';
import type { RenderOrder } from './renderOrder.ts';
import { latestExport } from './exportMeta.ts';
import { checkRenderOptions } from '@vantora/studio-contracts/exports/checkRenderOptions.ts';
import {
  EXPORT_FORMATS,
  presetRender,
  renderRequest,
  startingChoices,
  type ExportChoices,
} from '@vantora/studio-contracts/exports/exportChoices.ts';
import { exportLabel } from '@vantora/studio-contracts/exports/exportLabel.ts';
import { cloudFitProblem, preselectedPlace } from '@vantora/studio-contracts/exports/cloudFit.ts';
import { CLOUD_FPS_TEXT, rateLabel, toRational, type FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import type { OfferedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { z } from 'zod';
import { readPage } from '@vantora/studio-server/reading/readPage.ts';

/** All of it goes to a program's arguments, so only known words and numbers pass. The encoder's are checked apart. */
const request = z.looseObject({
  format: z.enum(EXPORT_FORMATS as ['mp4', 'webm', 'mov']),
  fps: z.union([z.number().min(1).max(120), z.string().regex(/^\d{1,8}\/\d{1,8}$/)]),
  quality: z.enum(['draft', 'standard', 'high']),
  resolution: z.enum(VALID_CANVAS_RESOLUTIONS as [string, ...string[]]).optional(),
  target: z.enum(['mac', 'cloud']).default('mac'),
  // The film itself is no clip of it, however it is named.
  composition: z
    .string()
    .transform((page) => (page === FILM_PAGE ? undefined : page))
    .optional(),
  entry: z
    .string()
    .regex(/^[\w-]{1,40}$/)
    .default('server'),
  fpsSource: z.enum(['picked', 'inherited']).optional(),
  rendersInLine: z.number().int().min(1).optional(),
  destination: z.enum(['unoffered', 'blocked', 'kept', 'switched']).optional(),
  replacePending: z.boolean().optional(),
});

export interface OfferParts {
  media: Pick<ProjectMediaFacts, 'factsOf'>;
  /** What the person has changed in the export panel, by project. */
  picks: ReadonlyMap<Folder, Partial<ExportChoices>>;
  offersCloud: () => Promise<boolean>;
}

export interface ExportedProject {
  id: string;
  dir: Folder;
  name: string;
}

/** What a page or an agent asks for, as the export that is to be made. Refuses what cannot be rendered. */
export async function readOrder(project: ExportedProject, body: unknown): Promise<RenderOrder> {
  // The loose schema keeps keys it does not name, which is how the encoder's options get through
  // to `checkRenderOptions`.
  const read = request.safeParse(body);
  if (!read.success) throw new Refusal('These export settings are not known. Choose them again, then export.');
  const { composition, entry, format, fps, proresProfile, quality, resolution, target } = read.data;
  const { fpsSource, rendersInLine, destination, replacePending } = read.data;
  // "default" is a word of the panel for no profile of one's own, so it is checked as null;
  // `settings` below turns a missing profile back into "default".
  const encoder = checkRenderOptions(
    { ...read.data, ...(proresProfile === 'default' && { proresProfile: null }) },
    format,
  );
  if (!encoder.ok) throw new Refusal(encoder.error);
  const rate = readRate(fps);
  // For a clip, size and length come from the clip's own page, and so do the label and the cloud's
  // check of the shape.
  const film = await readFilm(project.dir, composition ?? FILM_PAGE);
  const problem = target === 'cloud' && cloudFitProblem({ film, fps: rate.num / rate.den });
  if (problem)
    throw new Refusal(problem === 'fps' ? `${CLOUD_FPS_TEXT}.` : 'The cloud renders 16:9, 9:16 and 1:1 videos.');
  // These are the choices to remember. A resolution is remembered as the preset "4k", and the
  // quality sent with it is not kept here.
  const settings: ExportChoices = {
    preset: resolution ? '4k' : quality,
    format,
    fps: rate.num / rate.den,
    prores: encoder.options.proresProfile ?? 'default',
    crf: encoder.options.crf ?? null,
  };
  return {
    options: {
      project: { dir: project.dir, id: project.id },
      format,
      fps: rate,
      quality,
      encoder: encoder.options,
      ...(resolution && { outputResolution: resolution }),
      ...(composition && { composition }),
      workers: process.env.VANTORA_RENDER_WORKERS || 'auto',
      entry,
      asked: { fpsSource, rendersInLine, destination },
    },
    settings,
    label: exportLabel(settings, film),
    name: [project.name, composition && clipOfExport(composition)].filter(Boolean).join(' '),
    film,
    size: resolution ? CANVAS_DIMENSIONS[resolution as keyof typeof CANVAS_DIMENSIONS] : film,
    ...(target === 'cloud' && { cloud: true }),
    ...(replacePending && { replacesPending: true }),
  };
}

/** "clip-12" for the page of a clip, also for its hidden variants. */
function clipOfExport(composition: ProjectPath): string | null {
  // "clips/clip-12.html" and "clips/.clip-12.draft.html" both give "clip-12". Any other page gives
  // null, and the export's name is then the project's alone.
  return /^clips\/\.?(clip-\d+)(?:\.[\w-]+)*\.html?$/.exec(composition)?.[1] ?? null;
}

function readRate(fps: number | string): FrameRate {
  if (typeof fps === 'number') return toRational(fps);
  // "30000/1001" passes, as 30000 lies between 1001 and 120 × 1001 = 120120. Comparing products
  // avoids rounding; "30/0" and "1/2" are refused. Plain numbers had their range checked by the
  // schema.
  const [num = 0, den = 0] = fps.split('/').map(Number);
  if (den > 0 && num >= den && num <= den * 120) return { num, den };
  throw new Refusal('Choose a frame rate from 1 to 120.');
}

async function readFilm(project: Folder, page: ProjectPath): Promise<RenderOrder['film']> {
  const readText = (path: ProjectPath) =>
    readInside(project, path).then(
      (bytes) => bytes.toString('utf8'),
      () => null,
    );
  const factsOf = async (html: string | null) => (html === null ? null : readPage('facts', html));
  const html = await readText(page);
  const facts = await factsOf(html);
  if (html === null || !facts) throw new Refusal(`${page} holds no film to export.`);
  // Holds the text of each page read, so that a scene leading back to the film's page is not read
  // from disk again.
  const pages = new Map([[page, html]]);
  const scenes = new Set(facts.scenes);
  // A Set's loop also visits what is added while it runs, so scenes within scenes are followed to
  // any depth. As each path is held once, two scenes that name each other do not keep it going.
  for (const scene of scenes) {
    const text = pages.get(scene) ?? (await readText(scene));
    // A scene that cannot be read is left out of `pages` and does not stop the export here.
    if (text === null) continue;
    pages.set(scene, text);
    for (const inner of (await factsOf(text))?.scenes ?? []) scenes.add(inner);
  }
  return { width: facts.width, height: facts.height, seconds: await readPage('filmSeconds', page, pages) };
}

/** What the next export of a project starts from, with the person's own changes laid over it. */
export async function offeredChoices(parts: OfferParts, project: Folder): Promise<OfferedExport> {
  // A project without a readable film still gets an offer, with `film` null and an empty page. A
  // failure of `latestExport` is not caught and ends the call.
  const [last, film, html] = await Promise.all([
    latestExport(project),
    readFilm(project, FILM_PAGE).catch(() => null),
    readInside(project, FILM_PAGE).then(String, () => ''),
  ]);
  const picked = parts.picks.get(project) ?? {};
  const sources = await readPage('rateSources', html);
  const declared = usableRate(sources.declared);
  const joinRate = usableRate(sources.blended);
  // Saved settings make a rate from the footage needless, so the video is not examined then.
  // Otherwise the blended rate comes before the footage's.
  const rate = last?.settings ? null : (joinRate ?? (await footageRate(parts, project, sources.video)));
  // The picks are laid on last, so they win over saved and derived values alike.
  const choices = { ...startingChoices(last?.settings ?? null, declared, rate), ...picked };
  // The film may have another shape than when it was enlarged to 4K.
  if (film && !presetRender(choices.preset, film)) choices.preset = 'high';
  return {
    film,
    choices,
    saved: last?.settings != null,
    declared,
    joinRate,
    picked: Object.keys(picked).length > 0,
    place: (await parts.offersCloud()) ? await firstPlace(html) : null,
  };
}

async function firstPlace(html: string) {
  // With the flag off the page is not read, and `preselectedPlace` decides without a length.
  const seconds = (await flagOn('desktop-cloud-default')) ? (await readPage('facts', html))?.duration : null;
  return preselectedPlace(seconds ?? null, process.platform);
}

/**
 * A missing rate counts as 0 and so gives null. Going through the label's text brings the number
 * into the form that `footageRate` compares with its list.
 */
const usableRate = (rate = 0) => (rate >= 1 && rate <= 120 ? Number(rateLabel(rate)) : null);

/** Footage moves evenly at its own rate alone. Rates that no camera films at say nothing. */
async function footageRate(
  { media }: Pick<OfferParts, 'media'>,
  project: Folder,
  path: ProjectPath | undefined,
): Promise<number | null> {
  // No path, or a file whose facts cannot be read, leaves `video` undefined, and the answer is
  // null.
  const video = path === undefined ? undefined : (await media.factsOf(project, path).catch(() => null))?.video;
  const rate =
    video?.frameRate && !video.variableFrameRate ? usableRate(video.frameRate.num / video.frameRate.den) : null;
  // The comparison is exact: 25 is answered as it is, 15 gives null.
  return rate !== null && [23.976, 24, 25, 29.97, 30, 50, 59.94, 60].includes(rate) ? rate : null;
}

/** An export with the project's usual settings, as agents and Home ask for it. */
export async function usualOrder(
  parts: OfferParts,
  project: ExportedProject,
  entry: string,
  place: 'mac' | 'cloud' = 'mac',
): Promise<RenderOrder> {
  const { choices } = await offeredChoices(parts, project.dir);
  // Read again without a `catch`, unlike in `offeredChoices`, so a project without a film is
  // refused here.
  const film = await readFilm(project.dir, FILM_PAGE);
  return readOrder(project, { ...renderRequest(choices, film, place), entry });
}

export async function refuseUnofferedCloud(
  parts: Pick<OfferParts, 'offersCloud'>,
  /** The person asks; the cloud costs them money, and an agent may hold the link of a page. */
  isPersons = true,
): Promise<void> {
  // Comes before the question whether the cloud is offered, so an agent gets this refusal either
  // way. Callers that leave `isPersons` out are treated as the person.
  if (!isPersons) throw new Refusal('Cloud exports are paid, so they begin in Vantora itself.');
  if (!(await parts.offersCloud())) throw new Refusal('Cloud export is paused. Export on this computer.');
}
