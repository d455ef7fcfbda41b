/*
 * Turns a request for an export into a `RenderOrder`, or throws a `Refusal` whose text says why.
 * `readOrder` checks the body's shape, then whether the encoder settings fit together, then the
 * frame rate, and reads the film's page last, so nothing is read from the project for settings
 * that fail. `usualOrder` builds a body from what `offeredChoices` answers and passes it through
 * `readOrder` too, so both ways meet the same checks. The choices a person has picked live in the
 * render service, not here.
 */
import { compositionFactsOf, filmDuration } from '@vantora/core/facts/compositionFacts.ts';
import { VALID_CANVAS_RESOLUTIONS } from '@vantora/core/facts/outputResolution.ts';
import type { RenderOrder } from '@vantora/agent-runtime/render/renderJob.ts';
import { latestExport } from '@vantora/agent-runtime/render/exportMeta.ts';
import { checkRenderOptions } from '@vantora/studio-contracts/render/checkRenderOptions.ts';
import {
  EXPORT_FORMATS,
  PRORES_PROFILES,
  renderRequest,
  startingChoices,
  type ExportChoices,
} from '@vantora/studio-contracts/render/exportChoices.ts';
import { exportLabel } from '@vantora/studio-contracts/render/exportLabel.ts';
import { toRational, type FrameRate } from '@vantora/studio-contracts/render/frameRate.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import type { RenderService } from './renderService.ts';

/** All of it goes to a program's arguments, so only known words and numbers pass. */
const request = z.object({
  format: z.enum(EXPORT_FORMATS as ['mp4', 'webm', 'mov']),
  fps: z.union([z.number().min(1).max(120), z.string().regex(/^\d{1,8}\/\d{1,8}$/)]),
  quality: z.enum(['draft', 'standard', 'high']),
  resolution: z.enum(VALID_CANVAS_RESOLUTIONS as [string, ...string[]]).optional(),
  crf: z.number().int().min(0).max(63).optional(),
  proresProfile: z.enum(PRORES_PROFILES).optional(),
  gpu: z.boolean().optional(),
  target: z.enum(['mac', 'cloud']).default('mac'),
  composition: z.string().optional(),
  entry: z
    .string()
    .regex(/^[\w-]{1,40}$/)
    .default('server'),
});

export interface ExportedProject {
  id: string;
  dir: Folder;
  name: string;
}

/** What a page or an agent asks for, as the export that is to be made. Refuses what cannot be rendered. */
export async function readOrder(project: ExportedProject, body: unknown): Promise<RenderOrder> {
  // Parsing also fills in what the body leaves out: `target` becomes `mac` and `entry` becomes
  // `server`. A mismatch comes back as a result, so the caller gets a `Refusal` and not a zod
  // error.
  const read = request.safeParse(body);
  if (!read.success) throw new Refusal('These export settings are not known. Choose them again, then export.');
  const { composition, crf, entry, format, fps, gpu = false, proresProfile, quality, resolution, target } = read.data;
  if (target === 'cloud') throw new Refusal('No cloud service is set up. Export on this computer.');
  // `default` means that no profile is asked for, so it is kept from the check here and from the
  // options below; just `settings` carries the word.
  const encoder = checkRenderOptions({ crf, gpu, ...(proresProfile !== 'default' && { proresProfile }) }, format);
  if (!encoder.ok) throw new Refusal(`These export settings do not go together: ${encoder.error}.`);
  const rate = readRate(fps);
  const film = await readFilm(project.dir, composition ?? 'index.html');
  // The choices in the form in which the export panel knows them, next to the exact options for
  // the renderer. A resolution turns the preset into `4k` whatever the quality, and the rate
  // becomes a plain number: 30000/1001 is about 29.97 here, while `options` keeps the fraction.
  const settings: ExportChoices = {
    preset: resolution ? '4k' : quality,
    format,
    fps: rate.num / rate.den,
    prores: proresProfile ?? 'default',
    crf: crf ?? null,
  };
  // `crf` is compared with undefined because 0 is a valid value that a truth test would drop. In
  // `name`, a composition that is no clip yields null and is filtered out, which leaves the
  // project's name alone.
  return {
    options: {
      project: { dir: project.dir, id: project.id },
      format,
      fps: rate,
      quality,
      ...(crf !== undefined && { crf }),
      ...(proresProfile && proresProfile !== 'default' && { proresProfile }),
      ...(resolution && { outputResolution: resolution }),
      ...(composition && { composition }),
      workers: process.env.VANTORA_RENDER_WORKERS || 'auto',
      useGpu: gpu,
      entry,
    },
    settings,
    label: exportLabel(settings, film),
    name: [project.name, composition && clipOfExport(composition)].filter(Boolean).join(' '),
    film,
  };
}

/** "clip-12" for the page of a clip, also for its hidden variants. */
function clipOfExport(composition: ProjectPath): string | null {
  // `clips/clip-12.html` and `clips/.clip-12.draft.html` both give `clip-12`; `index.html` gives
  // null.
  return /^clips\/\.?(clip-\d+)(?:\.[\w-]+)*\.html?$/.exec(composition)?.[1] ?? null;
}

/**
 * A number has already been held to 1 to 120 by the schema; for a string the schema checks just
 * the digits and the slash, so its range is checked here.
 */
function readRate(fps: number | string): FrameRate {
  if (typeof fps === 'number') return toRational(fps);
  const [num = 0, den = 0] = fps.split('/').map(Number);
  // Compares by multiplying, without rounding: 30000/1001 passes because 30000 lies between 1001
  // and 120120, while 241/2 fails because 241 is more than 240.
  if (num >= den && num <= den * 120) return { num, den };
  throw new Refusal('Choose a frame rate from 1 to 120.');
}

async function readFilm(project: Folder, page: ProjectPath): Promise<RenderOrder['film']> {
  // A failed read becomes null, so a page that cannot be read and a page without a composition end
  // in the same refusal. `filmDuration` gets this reader as well.
  const readText = (path: ProjectPath) =>
    readInside(project, path).then(
      (bytes) => bytes.toString('utf8'),
      () => null,
    );
  const html = await readText(page);
  const facts = html === null ? null : compositionFactsOf(html);
  if (html === null || !facts) throw new Refusal(`${page} holds no film to export.`);
  return { width: facts.width, height: facts.height, seconds: await filmDuration(html, readText) };
}

/** What the next export of a project starts from, with the person's own changes laid over it. */
export async function offeredChoices({ picks }: Pick<RenderService, 'picks'>, project: Folder) {
  const last = await latestExport(project);
  const picked = picks.get(project) ?? {};
  // Picks are spread last and hold just the changed keys, so each overrides its own setting and
  // the rest still come from the last export.
  return {
    choices: { ...startingChoices(last?.settings ?? null, null, null), ...picked },
    saved: last?.settings != null,
    declared: null,
    picked: Object.keys(picked).length > 0,
  };
}

/** An export with the project's usual settings, as agents and Home ask for it. */
export async function usualOrder(
  service: RenderService,
  project: ExportedProject,
  entry: string,
): Promise<RenderOrder> {
  const { choices } = await offeredChoices(service, project.dir);
  const film = await readFilm(project.dir, 'index.html');
  // When the choices give no request for this film, the preset falls back to `high`. Should that
  // give none either, the body holds nothing but `entry`, and `readOrder` refuses it for its
  // missing format.
  const body = renderRequest(choices, film) ?? renderRequest({ ...choices, preset: 'high' }, film);
  return readOrder(project, { ...body, entry });
}
