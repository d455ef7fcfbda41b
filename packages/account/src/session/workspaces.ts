/*
 * Fetches the signed-in person's workspaces and keeps the promise, so that callers who come at the
 * same time share one request.
 */
import { readBody } from '@vantora/system/http/request.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';

import type { ReadAccess } from '../access.ts';
import { signedInRequest } from '../signedInRequest.ts';

/**
 * A missing or mistyped flag counts as false, but an entry without a space_id, name or kind fails
 * the whole list.
 */
const listed = z.object({
  workspaces: z.array(
    z.object({
      space_id: z.string().min(1),
      name: z.string(),
      kind: z.string(),
      can_create_review: z.boolean().catch(false),
      storyboards: z.boolean().catch(false),
    }),
  ),
});
export type ListedWorkspace = z.infer<typeof listed>['workspaces'][number];

/** The workspaces that the person belongs to, asked for once for each sign-in; null while they cannot be read. */
export function createWorkspaceList(access: ReadAccess) {
  const call = signedInRequest({ access, host: 'zentrikApi', timeoutMs: 20_000, tag: 'workspaces' });
  let reading: Promise<ListedWorkspace[] | null> | undefined;

  async function read(): Promise<ListedWorkspace[] | null> {
    try {
      const { response } = await call('GET', '/v3/vantora/workspaces');
      const body = String(await readBody(response, 1 << 20));
      if (!response.ok) throw new Error(`The workspaces were refused with ${response.status}.`);
      return listed.parse(JSON.parse(body)).workspaces;
    } catch (failure) {
      noteError(failure, 'workspaces');
      // Forgets the failed attempt, so the next call asks again instead of getting the same null.
      reading = undefined;
      return null;
    }
  }

  return (fresh = false): Promise<ListedWorkspace[] | null> => {
    if (fresh) reading = undefined;
    // The promise is stored before the answer arrives, which is what lets a second caller join the
    // request.
    return (reading ??= read());
  };
}
