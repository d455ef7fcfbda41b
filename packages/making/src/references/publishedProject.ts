/*
 * Turns the link of a published project into a film that can be followed. The id read from the
 * link is exchanged for a description of the project's archive, which is checked by the rules for
 * app links before anything is downloaded. The archive is then unpacked into a kept folder and
 * filmed there. Downloads lie in a temporary folder that goes in the end, while film and source
 * stay together in the kept one.
 */
import { readAppLink } from '@vantora/projects/links/appLinks.ts';
import { downloadArchive, refuseWithoutRoom, unpackArchive } from '@vantora/projects/links/archive.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { LinkedReference, LinkProgress } from '@vantora/studio-contracts/making/references.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { request } from '@vantora/system/http/request.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { z } from 'zod';
import type { KeptReferences } from './keptReferences.ts';

export type FilmProject = (
  project: Folder,
  file: string,
  how: { signal: AbortSignal; onProgress: (done: number) => void },
) => Promise<void>;

interface PublishedParts {
  /** The maker's web site, without a slash at the end. */
  site: string;
  /** Of whoever is signed in: some projects are for their own people alone. */
  token: () => Promise<string | undefined>;
  kept: KeptReferences;
  film: FilmProject;
}

const askMs = 30_000;
const onlyPublished =
  'Only published projects can be followed. Publish the project, or open its public page, and copy the link of that page.';
const refusedArchive = 'This project can’t be brought in just now. Try again in a few minutes.';
/**
 * The numbers become text because they travel on as a link's query: `bytes` 1200 turns into
 * "1200". A missing name becomes empty instead of failing the whole description.
 */
const archive = z
  .object({ url: z.string(), sha256: z.string(), bytes: z.number(), name: z.string().catch('') })
  .transform(({ bytes, ...rest }) => ({ ...rest, bytes: String(bytes) }));

/** The id of a page of the maker's site that a link names; nothing for a link to another site. */
export function publishedId(link: URL, site: string): string | undefined {
  if (link.origin !== new URL(site).origin) return undefined;
  // "/p/abc" and "/p/abc/" both give the id "abc". A deeper path such as "/p/abc/edit" does not
  // match, leaves both parts undefined and is refused below.
  const [, kind, id] = /^\/(\w+)\/([\w-]{1,100})\/?$/.exec(link.pathname) ?? [];
  if (kind !== 'p' || !id) throw new Refusal(onlyPublished);
  return id;
}

/** Films a project that somebody has published: what others only watch, the model and the agent can follow. */
export async function bringPublishedProject(
  id: string,
  { film, kept, site, token }: PublishedParts,
  { signal, tell }: { signal: AbortSignal; tell: (at: LinkProgress['at'], done?: number) => void },
): Promise<LinkedReference> {
  tell('waiting');
  // Link and free room are settled before any folder is made, so a refusal here leaves nothing to
  // clear away.
  const link = await archiveOf(id, site, await token(), signal);
  await refuseWithoutRoom([tmpdir()], link.bytes);
  const work = await mkdtemp(join(tmpdir(), 'vna-link-reference-'));
  const folder = await kept.newFolder();
  try {
    const packed = await downloadArchive(link, work, {
      signal,
      onBytes: (received, total) => tell('downloading', received / total),
    });
    // The source is unpacked beside the film, not in `work`, because the answer names it and it
    // must outlive this call.
    const source = join(folder, 'source');
    await unpackArchive(packed, work, source, { signal });
    const name = `${link.name}.mp4`;
    const path = join(folder, name);
    tell('filming', 0);
    await film(source, path, { signal, onProgress: (done) => tell('filming', done) });
    return { path, name, source };
  } catch (failure) {
    // A half-unpacked project or half-made film would otherwise lie among the kept references
    // until the sweep takes it.
    await rm(folder, { recursive: true, force: true });
    throw failure;
  } finally {
    await rm(work, { recursive: true, force: true });
  }
}

async function archiveOf(id: string, site: string, token: string | undefined, signal: AbortSignal) {
  const response = await request(`${site}/api/published-projects/${encodeURIComponent(id)}/desktop-archive`, {
    ...{ redirect: 'error', cache: 'no-store', timeoutMs: askMs, signal },
    headers: token ? { authorization: `Bearer ${token}` } : {},
  }).catch((cause: unknown) => {
    // When the caller has stopped, its own reason is thrown, so that stopping is not told as a
    // lost connection.
    signal.throwIfAborted();
    throw new Refusal('This project can’t be reached. Check your connection, then try again.', { cause });
  });
  // Whether a token was sent decides the advice: without one, signing in may still help; with one,
  // only a new link can.
  if (response.status === 404)
    throw new Refusal(
      token
        ? 'There is no published project at this link, or it isn’t shared with you. Ask for a new link.'
        : 'There is no published project at this link for everyone. Sign in if it was shared with you.',
    );
  // An answer that is not JSON becomes undefined, fails the schema and ends as an empty query, so
  // it takes the same way through the link check as a wrong description.
  const told: unknown = response.ok ? await response.json().catch(() => undefined) : undefined;
  if (!response.ok) throw new Refusal(refusedArchive);
  // The same rules as for a project that somebody opens by a link.
  const query = new URLSearchParams(archive.safeParse(told).data ?? {}).toString();
  // The site's own origin is added to the channel's list, so an archive that it serves itself is
  // accepted as well.
  const sites = [...(CHANNEL.archiveSites ?? []), new URL(site).origin];
  const read = readAppLink(`${CHANNEL.linkSchemes[0]}://open?${query}`, sites);
  if (read.kind === 'project') return read.link;
  // The exact reason goes to the log alone; the person gets the general sentence.
  console.warn("[vantora-link] refused the site's archive:", read.kind === 'refused' ? read.reason : 'ignored');
  throw new Refusal(refusedArchive);
}
