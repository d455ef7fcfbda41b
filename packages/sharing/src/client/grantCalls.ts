/*
 * Lists, creates, changes and revokes a project's invitations by email. A listing walks the pages,
 * returns the live invitations and remembers the revisions of the revoked ones. A creation takes
 * its revision from there and keeps the body it sends until an outcome settles it. Both memories
 * sit in the closure, keyed by account and project, so they last as long as the returned object.
 * Updates and revocations leave them alone.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import type { GrantOperation, ReviewRole } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { type ReviewFailed, isFinal, isReviewFailure } from './reviewFailed.ts';
import type { ReviewCall } from './reviewRequest.ts';
import { type Grant, grant, grantPage } from './wire.ts';

interface Parts {
  access: ReadAccess;
  call: ReviewCall;
  pathOf: (projectId: string) => string;
}

const mostPages = 100;
const conflict = z.object({ revision: z.number().int() });

/**
 * Who is invited by email. The service keeps a revoked invitation, and takes a new one for the address only with its
 * revision, which no page knows: the client adds it, and a retry sends the very same body.
 */
export function createGrantCalls({ access, call, pathOf }: Parts) {
  /** Revisions of revoked invitations by address, for each account and project. */
  const revoked = new Map<string, Map<string, number>>();
  /** Bodies that the service may have got, by the operation id that the page knows them under. */
  const pending = new Map<string, Map<string, GrantOperation>>();

  // Asks for the account at every call, so what was remembered under one account is not found
  // under another. Without an account the first two parts are empty, and the project still tells
  // keys apart.
  async function keyOf(projectId: string): Promise<string> {
    const account = await access();
    return [account?.zentrikApi, account?.owner, projectId].join('\n');
  }
  const pendingOf = (key: string) => {
    const kept = pending.get(key) ?? new Map<string, GrantOperation>();
    pending.set(key, kept);
    return kept;
  };
  const send = async (projectId: string, body: GrantOperation) =>
    grant.parse(await call('POST', `${pathOf(projectId)}/access-grants`, body));

  function bodyFor(key: string, wanted: GrantOperation): GrantOperation {
    const email = wanted.email.toLowerCase();
    const kept = pendingOf(key);
    // Drops bodies kept for the same address under earlier ids before the new one takes their
    // place.
    for (const [id, body] of kept) if (body.email.toLowerCase() === email) kept.delete(id);
    const revision = revoked.get(key)?.get(email);
    revoked.get(key)?.delete(email);
    // A revision named by the caller wins. Otherwise a remembered one, say 4, goes in with a new
    // operation id. It has just left the map, so a listing supplies it once.
    return wanted.expected_revision === null && revision !== undefined ? renewed(wanted, revision) : wanted;
  }

  return {
    async grants(projectId: string): Promise<{ items: Grant[] }> {
      const key = await keyOf(projectId);
      const all: Grant[] = [];
      let cursor: string | null | undefined;
      // Ends at the first page without a cursor, or after 100 pages.
      for (let page = 0; page < mostPages; page++) {
        const query = cursor ? `?${new URLSearchParams({ cursor })}` : '';
        const read = grantPage.parse(await call('GET', `${pathOf(projectId)}/access-grants${query}`));
        all.push(...read.items);
        cursor = read.next_cursor;
        if (!cursor) break;
      }
      const gone = all.filter(({ revoked_at }) => revoked_at);
      // Replaces the whole map for this key, so a revision from an earlier listing cannot linger.
      // Addresses are in lower case, as `bodyFor` looks them up.
      revoked.set(key, new Map(gone.map(({ email, revision }) => [email.toLowerCase(), revision])));
      return { items: all.filter(({ revoked_at }) => !revoked_at) };
    },

    async createGrant(projectId: string, wanted: GrantOperation): Promise<Grant> {
      const key = await keyOf(projectId);
      const kept = pendingOf(key);
      const id = wanted.client_operation_id;
      // The caller's id stays the key even when the body carries a renewed one, so a retry finds
      // the same body.
      let body = kept.get(id) ?? bodyFor(key, wanted);
      // Kept before sending, because a connection can fail after the service has taken the body.
      kept.set(id, body);
      try {
        const made = await send(projectId, body).catch((failure: unknown) => {
          const corrected = correctedBody(body, failure);
          if (!corrected) throw failure;
          body = corrected;
          kept.set(id, body);
          return send(projectId, body);
        });
        kept.delete(id);
        return made;
      } catch (failure) {
        // Status 0, 401, 408, 429 and 5xx keep the body for a retry; a 403 drops it.
        if (isFinal(failure)) kept.delete(id);
        throw failure;
      }
    },

    async updateGrant(
      projectId: string,
      grantId: string,
      change: { role: ReviewRole; expected_revision: number },
    ): Promise<Grant> {
      return grant.parse(await call('PATCH', grantPath(pathOf(projectId), grantId), change));
    },
    async revokeGrant(projectId: string, grantId: string): Promise<void> {
      await call('DELETE', grantPath(pathOf(projectId), grantId));
    },
  };
}

const grantPath = (project: string, id: string) => `${project}/access-grants/${encodeURIComponent(id)}`;

const renewed = (wanted: GrantOperation, revision: number): GrantOperation => ({
  ...wanted,
  client_operation_id: randomUUID(),
  expected_revision: revision,
});

/** The address has an invitation that the last listing did not show. */
function correctedBody(body: GrantOperation, failure: unknown): GrantOperation | undefined {
  // A renewed body has a revision, so a second conflict is passed on, also on a later retry.
  if (body.expected_revision !== null || !isReviewFailure(failure, 'grant_revision_conflict')) return undefined;
  const told = conflict.safeParse((failure as ReviewFailed).details);
  return told.success ? renewed(body, told.data.revision) : undefined;
}
