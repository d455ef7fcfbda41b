import type { CreationRequest, MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import {
  insideProject,
  readInside,
  removeInside,
  writeInside,
  writeJsonInside,
} from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { createHash } from 'node:crypto';
import { readdir, stat } from 'node:fs/promises';
import { z } from 'zod';
import { mostPieces, pieceCut, stretch } from './reperform/job.ts';

/** A clip is known by its size and content, under whatever name. */
const folder = `${sideFolder}/recipes`;
const hashOf = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex');

const recipePath = z.string().regex(/^\.vantora\/recipes\/\d+-[\da-f]{64}\.json$/);
const storedRecipe = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('clip'),
    /** As it was sent. Pictures and recordings lie beside it, by their content. */
    body: z.record(z.string(), z.unknown()).optional(),
    seed: z.number().optional(),
    request: z.looseObject({ reperform_job: z.string().optional() }).optional(),
  }),
  z.object({
    kind: z.literal('joined'),
    seconds: z.number().positive(),
    pieces: z
      .array(
        z.object({
          path: z.string(),
          /** Absent: it was not made here. */
          recipePath: recipePath.optional(),
          fps: z.number().positive(),
          frames: z.int().positive().optional(),
        }),
      )
      .min(1)
      .max(24),
  }),
  /** A person in the place of another one. Whose faces they are is not in it: a project is shared. */
  z.object({
    kind: z.literal('reperform'),
    job: z.string().regex(/^[\da-f]{12}$/),
    references: z.array(z.string()).min(1).max(9),
    source: z.object({ path: z.string(), start: z.number().min(0), seconds: z.number().positive() }),
    assembly: z.object({
      shots: z.array(stretch).min(1).max(1000),
      kept: z.array(stretch).max(1000),
      pieces: z.array(pieceCut).min(1).max(mostPieces),
    }),
    /** In the order of the pieces. `offset`: by how many frames a take is late. */
    takes: z
      .array(z.object({ path: z.string(), recipePath: recipePath.optional(), offset: z.int().min(0).max(24) }))
      .min(1)
      .max(mostPieces),
    /** "interpolated", "none", or "dissolved" with the reason. */
    seamsBy: z.string().max(1000),
  }),
]);
export type StoredRecipe = z.infer<typeof storedRecipe>;
export type JoinedRecipe = Extract<StoredRecipe, { kind: 'joined' }>;
export type ReperformRecipe = Extract<StoredRecipe, { kind: 'reperform' }>;

const nameOf = ({ bytes, sha }: Pick<MadeFile, 'bytes' | 'sha'>): ProjectPath => `${folder}/${bytes}-${sha}.json`;
const pendingOf = (key: string): ProjectPath => `${folder}/ordered/${hashOf(key)}.json`;

/** Before a clip is ordered: what is sent, so that it can be made again just so. */
export async function noteOrder(project: Folder, key: string, request: CreationRequest, body: object): Promise<void> {
  const parts: Promise<unknown>[] = [];
  const kept = JSON.parse(
    JSON.stringify(body, (_field, value: unknown) => {
      const { data, media_type: type, type: how } = (value ?? {}) as Record<string, unknown>;
      if (how !== 'base64' || typeof data !== 'string') return value;
      const bytes = Buffer.from(data, 'base64');
      const sha = hashOf(bytes);
      parts.push(writeInside(project, `${folder}/parts/${sha}`, bytes));
      return { type: 'kept', media_type: type, sha };
    }),
  ) as object;
  await Promise.all(parts);
  await writeJsonInside(project, pendingOf(key), { request, body: kept });
}

/** Notes how a clip was made, so that the same or a better one can be made again with its seed. */
export async function keepClipRecipe(
  project: Folder,
  key: string,
  file: MadeFile,
  { seed, ...made }: { request: CreationRequest; video_id: string; seed: unknown },
): Promise<void> {
  const pending = pendingOf(key);
  const ordered = await unlessMissing(readInside(project, pending).then((text) => JSON.parse(String(text)) as object));
  const recipe = { kind: 'clip', ...made, ...ordered, ...(Number.isInteger(seed) && { seed }) };
  await writeJsonInside(project, nameOf(file), recipe);
  if (ordered) await removeInside(project, pending);
}

export const keepJoinedRecipe = (
  project: Folder,
  file: MadeFile,
  recipe: (JoinedRecipe & { request: CreationRequest }) | ReperformRecipe,
): Promise<unknown> => writeJsonInside(project, nameOf(file), recipe);

/** Where it is written down how a file was made; nothing for what was filmed. */
async function findRecipe(project: Folder, file: ProjectPath): Promise<ProjectPath | undefined> {
  const names = await unlessMissing(readdir(await insideProject(project, folder)), [] as string[]);
  if (!names.length) return undefined;
  const clip = await insideProject(project, file);
  const size = (await unlessMissing(stat(clip)))?.size;
  // Reading footage takes long: only what has the size of a made clip is read.
  if (size === undefined || !names.some((name) => name.startsWith(`${size}-`))) return undefined;
  const path = nameOf({ bytes: size, sha: await hashFile(clip, size) });
  return names.includes(path.slice(folder.length + 1)) ? path : undefined;
}

export async function clipRecipeOf(
  project: Folder,
  file: ProjectPath,
): Promise<(StoredRecipe & { path: ProjectPath }) | undefined> {
  const path = await findRecipe(project, file);
  return path === undefined ? undefined : { ...(await readRecipe(project, path)), path };
}

/** For the recipe of what a file becomes a part of. */
export async function linkToRecipe(
  project: Folder,
  path: ProjectPath,
): Promise<{ path: ProjectPath; recipePath?: ProjectPath }> {
  const recipePath = await findRecipe(project, path);
  return { path, ...(recipePath !== undefined && { recipePath }) };
}

/** The project may be a stranger's, and so may its records. */
export const readRecipe = async (project: Folder, path: ProjectPath): Promise<StoredRecipe> =>
  storedRecipe.parse(JSON.parse(String(await readInside(project, recipePath.parse(path)))));

const keptPart = z.object({ type: z.literal('kept'), media_type: z.string(), sha: z.string().regex(/^[\da-f]{64}$/) });

/** The same request once more, with all that went along. */
export async function bodyAgain(project: Folder, body: Record<string, unknown>): Promise<Record<string, unknown>> {
  const again = async (value: unknown): Promise<unknown> => {
    if (Array.isArray(value)) return Promise.all(value.map(again));
    const part = keptPart.safeParse(value).data;
    if (!part) return value;
    const data = await readInside(project, `${folder}/parts/${part.sha}`);
    return { type: 'base64', media_type: part.media_type, data: data.toString('base64') };
  };
  return Object.fromEntries(
    await Promise.all(Object.entries(body).map(async ([name, value]) => [name, await again(value)])),
  );
}

/** As it is known by its content. */
export async function factsOfMade(project: Folder, path: ProjectPath, seconds: Seconds): Promise<MadeFile> {
  const file = await insideProject(project, path);
  const { size } = await stat(file);
  return { path, bytes: size, sha: await hashFile(file, size), seconds };
}
