/*
 * Asks the service what a share link leads to, checks the answer against a schema and reshapes it
 * into the summary that the opener shows.
 */
import type { ShareLink } from '@vantora/projects/links/appLinks.ts';
import { z } from 'zod';
import type { ReviewClient } from '../client/reviewClient.ts';
import type { ShareSummary } from './shareOpener.ts';

const id = z.string().min(1).max(200);
const label = z.string().max(200);
/**
 * Fields with a `catch` fall back when they are malformed: a bad composition becomes null and
 * costs only the offer to work on it. The project id and the version have none, so a bad one fails
 * the whole read.
 */
const answer = z.object({
  project: z.object({
    kind: z.string().catch(''),
    project_id: id,
    title: label.catch(''),
    owner_name: label.nullish(),
    space_name: label.nullish(),
  }),
  version: z.object({ id, label }).nullish(),
  composition: z
    .object({ space_id: id, composition_id: id, newer_than_version: z.boolean().catch(false) })
    .nullish()
    .catch(null),
  can_get: z.boolean().catch(false),
});

/** What the link of a shared project offers to the person. */
export async function readShare(client: ReviewClient, { token, versionId }: ShareLink): Promise<ShareSummary> {
  const { can_get, composition, project, version } = answer.parse(await client.openSummary(token, versionId));
  // A copy is offered only when the service allows it and also names a version. Absent owner and
  // space become null, and an absent version gives an empty label.
  return {
    projectId: project.project_id,
    title: project.title,
    owner: project.owner_name ?? null,
    space: project.space_name ?? null,
    versionLabel: version?.label ?? '',
    copyOnly: project.kind === 'snipfold',
    composition: composition
      ? {
          spaceId: composition.space_id,
          compositionId: composition.composition_id,
          newerThanVersion: composition.newer_than_version,
        }
      : null,
    copy: can_get && version ? { versionId: version.id, label: version.label } : null,
  };
}
