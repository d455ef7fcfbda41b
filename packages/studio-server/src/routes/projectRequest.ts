/*
 * Turns a raw request into checked values for the project routes: the project, a path in its one
 * spelling, the facts of a history step, a write token and a parsed body. Whatever does not pass
 * ends in a thrown `Refused`, which carries the status and JSON body of the answer, so a handler
 * can go on without error branches. The project has to be found first, since its folder is what a
 * path is checked against.
 */
import { decodePath } from '@vantora/core/references/projectPaths.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { STEP_HEADER, WRITE_TOKEN_HEADER } from '@vantora/studio-contracts/history/write.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { Context } from 'hono';
import { lstat, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { isProtected } from '../files/projectFiles.ts';
import type { ServedProject, StudioParts } from './parts.ts';

/** Thrown to end a request with this answer. */
export class Refused extends Error {
  readonly status: number;
  readonly body: Record<string, unknown>;
  constructor(status: number, error: string, more: Record<string, unknown> = {}) {
    super(error);
    this.status = status;
    this.body = { error, ...more };
  }
}

export const notFound = (why?: string) => new Refused(404, 'not found', why === undefined ? {} : { why });

const forbidden = (why: string) => new Refused(403, 'forbidden', { why });

export async function projectOf(context: Context, parts: StudioParts): Promise<ServedProject> {
  const project = await parts.findProject(context.req.param('id') ?? '');
  if (!project) throw notFound();
  return project;
}

/** The same for a request that changes something. The host's guard has asked too, but a body may take minutes to arrive. */
export async function writableProjectOf(context: Context, parts: StudioParts): Promise<ServedProject> {
  const project = await projectOf(context, parts);
  // `whyLocked` is optional; without it no project counts as locked. A reason it gives becomes the
  // `error` text of the 423.
  const why = parts.whyLocked?.(project.dir);
  if (why !== undefined) throw new Refused(423, why);
  return project;
}

export interface PathOptions {
  mustExist?: boolean;
  write?: boolean;
}

/** Checks a path that a page or an agent has named, and answers it in its one spelling. */
export async function checkPath(
  { dir }: ServedProject,
  path: string,
  { mustExist, write }: PathOptions = {},
): Promise<ProjectPath> {
  if (path.includes('\0')) throw forbidden('nul');
  // Drops empty and `.` parts: `scenes//./end.html` becomes `scenes/end.html`. A `..` stays in,
  // and `insideProject` has to judge it.
  const plain = path.split(/[/\\]/).filter((name) => name !== '' && name !== '.');
  const found = plain.join('/');
  try {
    await insideProject(dir, path);
  } catch (failure) {
    if (!(failure instanceof Refusal)) throw failure;
    throw forbidden('outside_project');
  }
  // `lstat` sees the link itself, so a link to nothing still gives an entry; `stat` follows it and
  // finds nothing, which tells the two apart.
  const entry = await unlessMissing(lstat(join(dir, found)));
  if (entry?.isSymbolicLink() && !(await unlessMissing(stat(join(dir, found))))) throw notFound('dangling_symlink');
  // Comes before the `mustExist` test, so a protected path answers 403 whether or not the file is
  // there.
  if (write && isProtected(found)) throw forbidden('protected_path');
  if (mustExist && !entry) throw notFound();
  return found;
}

/** What stands in the address after `/projects/ID/ROUTE/`, decoded. */
export function restOfPath(context: Context, route: string): string {
  const { pathname } = new URL(context.req.url);
  // The search starts behind `/projects/`. For `/projects/film/files/a.txt` and `files`, the route
  // is found at 14, and 14 + 5 + 2 for its two slashes cuts at 21, leaving `a.txt`.
  const from = pathname.indexOf(`/${route}/`, pathname.indexOf('/projects/') + '/projects/'.length);
  return decodePath(pathname.slice(from + route.length + 2));
}

const patchTarget = z.object({
  id: z.string().optional(),
  vnaId: z.string().optional(),
  selector: z.string().optional(),
  selectorIndex: z.number().int().min(0).optional(),
  sourceFile: z.string().optional(),
});

/**
 * `selectorIndex` or `sourceFile` alone picks no element, and an empty string counts as absent.
 */
export const elementTarget = patchTarget.refine(({ id, vnaId, selector }) => Boolean(id || vnaId || selector));

const stepShape = {
  coalesceKey: z.string().optional(),
  coalesceMs: z.number().min(0).nullable().optional(),
  targets: z.array(patchTarget.extend({ file: z.string(), name: z.string().optional() })).optional(),
};
export const stepInfo = z.object({ label: z.string().min(1), ...stepShape });

/** Requests whose body has no place for it tell about their step in a header. */
export function readStep(context: Context, label: string): StepInfo {
  const header = context.req.header(STEP_HEADER);
  if (header === undefined) return { label };
  try {
    // A label in the header replaces the one given here, because it is spread later. Bad escapes,
    // bad JSON and a wrong shape all end in the same 400.
    return {
      label,
      ...z.object({ label: z.string().min(1).optional(), ...stepShape }).parse(JSON.parse(decodeURIComponent(header))),
    } as StepInfo;
  } catch {
    throw new Refused(400, `${STEP_HEADER} is no step`);
  }
}

export const tokenOf = (context: Context) => {
  // Answers an object to spread, so that without the header there is no `token` key at all.
  const token = context.req.header(WRITE_TOKEN_HEADER);
  return token === undefined ? {} : { token };
};

export async function readBody<Body>(context: Context, shape: z.ZodType<Body>, error: string): Promise<Body> {
  // Unreadable JSON becomes `undefined`, which a shape that wants an object refuses, so both
  // faults share one 400.
  const read = shape.safeParse(await context.req.json().catch(() => undefined));
  if (!read.success) throw new Refused(400, error);
  return read.data;
}
