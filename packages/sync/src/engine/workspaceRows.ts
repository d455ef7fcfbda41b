/*
 * Lists the person's workspaces, each with its refusal where one is on record and, for the
 * signed-in one, how much of its allowance is used.
 */
import type { SyncWorkspace } from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type { EngineCore } from './engineCore.ts';
import { SyncRefused } from './runner.ts';
import { signedInSpace } from './serviceReads.ts';

/** The person's workspaces, as the settings of sync list them. */
export async function workspacesOf({
  keyOf,
  reads,
  store,
}: Pick<EngineCore, 'keyOf' | 'reads' | 'store'>): Promise<SyncWorkspace[]> {
  const key = await keyOf('');
  if (!key) throw new SyncRefused('signed-out');
  // Spaces read earlier are dropped first, so that the list is asked for anew.
  reads.forgetSpaces();
  const [spaces, refusals] = await Promise.all([reads.spaces(), store.refusals(key.backend, key.account, Date.now())]);
  const signedIn = signedInSpace(spaces ?? []);
  // Limits are read for this one workspace, and the other rows get null as their allowance. When
  // no spaces are known, the list is empty.
  const limits = signedIn && (await reads.limits(key, signedIn.space_id));
  return (spaces ?? []).map((space) => ({
    ...{ id: space.space_id, name: space.name, kind: space.kind === 'personal' ? 'personal' : 'team' },
    signedIn: space === signedIn,
    ...(refusals[space.space_id] && { refused: refusals[space.space_id]!.kind }),
    allowance: space === signedIn && limits ? { used: limits.compositions, limit: limits.maxCompositions } : null,
  }));
}
