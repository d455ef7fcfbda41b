/*
 * Brings a video that a film shall follow into the project and notes its hash as somebody else's,
 * both as it came and as it was imported. For an offered example it first downloads the video into
 * a scratch folder, which is removed at the end, and then tries to install the template that
 * belongs to it. Without the video the import fails; without the template it still succeeds.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject, mkdirInside, removeInside } from '@vantora/system/files/insideProject.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { download } from '@vantora/system/http/download.ts';
import { COMPLETE_MARKER, unpackSafely } from '@vantora/system/packs/unpackSafely.ts';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { z } from 'zod';
import { trustedLink } from '../withDownload.ts';
import { recordReferences } from './referenceGuard.ts';

/**
 * No slashes, so the name stays a single file in the scratch folder.
 */
const fileName = z.string().regex(/^[^/\\]+\.(?:mp4|mov|webm)$/i);
/**
 * The slug becomes a folder name, and without dots and slashes it can only name one directly under
 * `templates`.
 */
const template = z.object({
  url: z.string(),
  sha256: z.string().regex(/^[\da-f]{64}$/i),
  slug: z.string().regex(/^[\da-z][\w-]{0,63}$/i),
});
/**
 * The template is left unchecked here, so that a malformed one does not cost the person the video.
 */
const example = z.object({
  id: z.string(),
  reference: z.string(),
  referenceName: fileName,
  template: z.unknown().optional(),
});

export interface ExampleParts {
  serviceAddress: () => Promise<string | undefined>;
  /** Nothing when the project did not take it. */
  importFile: (project: Folder, file: string, name: string) => Promise<ProjectPath | undefined>;
  /** These came from somebody else. */
  recordReceived: (project: Folder, paths: ProjectPath[]) => Promise<void>;
  signal: AbortSignal;
}

const mostVideoBytes = 2 * 1024 ** 3;
const mostPackedBytes = 20e6;
const mostUnpackedBytes = 20 * 1024 ** 2;
const templateMs = 30_000;

/** Brings a video into the project whose film shall follow it, and notes that it is somebody else's. */
export async function followVideo(
  project: Folder,
  file: string,
  name: string,
  { importFile, signal }: Pick<ExampleParts, 'importFile' | 'signal'>,
): Promise<ProjectPath> {
  // Noted before the import, so that the video is already known as somebody else's if the import
  // stops halfway.
  await recordReferences(project, [await hashOfFile(file, signal)]);
  const path = await importFile(project, file, name);
  if (path === undefined) throw new Refusal('The template reference was not imported.');
  // Some kinds are converted on their way in.
  await recordReferences(project, [await hashOfFile(await insideProject(project, path), signal)]);
  return path;
}

/** The same for one of the maker's examples, with what the agent can build on where there is such. */
export async function importExample(
  project: Folder,
  offered: unknown,
  { importFile, recordReceived, serviceAddress, signal }: ExampleParts,
): Promise<{ name: ProjectPath; template?: string }> {
  const found = example.safeParse(offered).data;
  const service = await serviceAddress();
  const address = trustedLink(found?.reference, service);
  if (!found || !address) throw new Refusal('This example is not offered any more. Choose another one.');
  return withFolder(async (scratch) => {
    const file = join(scratch, basename(found.referenceName));
    // A redirect is an error, because only the address itself was checked and not where it might
    // lead.
    await download(address, file, { maxBytes: mostVideoBytes, redirect: 'error', signal });
    const name = await followVideo(project, file, found.referenceName, { importFile, signal });
    const parts = found.template === undefined ? undefined : template.safeParse(found.template).data;
    if (!parts) return { name };
    try {
      await installTemplate(join(scratch, 'template.tgz'), parts);
      return { name, template: parts.slug };
    } catch (failure) {
      // Stopping is not a failure of the template: it has to end the whole import and not return a
      // video without one.
      signal.throwIfAborted();
      // The film can follow its video without.
      console.warn(`reference template for ${found.id} not installed: ${(failure as Error).message}`);
      return { name };
    }
  });

  async function installTemplate(archive: string, { sha256, slug, url }: z.infer<typeof template>) {
    const link = trustedLink(url, service);
    if (!link) throw new Error('its address is not trusted');
    await download(link, archive, {
      ...{ maxBytes: mostPackedBytes, redirect: 'error', sha256, signal, timeoutMs: templateMs },
    });
    // A trial run whose result is thrown away: a small archive can unpack to something huge, and
    // this stops at the limit before anything is written to the project.
    await promisify(gunzip)(await readFile(archive), { maxOutputLength: mostUnpackedBytes }).catch((cause: unknown) => {
      throw new Error('template unpacks past 20 MB', { cause });
    });
    const place: ProjectPath = `templates/${slug}`;
    // A template that is already there is left as it is, and the example comes without its own.
    if (existsSync(await insideProject(project, place))) throw new Error('the project has one of this name');
    // Noted before the unpacking, so that no file of it lies in the project without being known as
    // received, even if the unpacking breaks off.
    await recordReceived(project, [place]);
    await unpackSafely(archive, join(await mkdirInside(project, 'templates'), slug), {
      ...{ name: 'this template', compression: 'z', signal },
    });
    // Takes the unpacker's marker out again, so that only the template's own files stay.
    await removeInside(project, `${place}/${COMPLETE_MARKER}`);
  }
}

async function withFolder<Result>(use: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'vna-reference-'));
  try {
    // The `await` matters: without it the folder would be removed while `use` is still working in
    // it.
    return await use(folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
