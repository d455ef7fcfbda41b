import type { ReviewGrant, ReviewRole } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { GrantOperations } from './shareRecords.ts';

interface Invitation {
  project: Folder;
  reviewProjectId: string;
  emails: readonly string[];
  role: ReviewRole;
  /** Those that the page has already. */
  grants: readonly ReviewGrant[];
  operations: GrantOperations;
  goesOn: () => boolean;
  saved: (email: string) => void;
}

/** One after the other, in their order. The first failure ends it; those that come after it were not sent. */
export async function grantEach(invitation: Invitation): Promise<void> {
  const { emails, goesOn, grants, operations, project, reviewProjectId, role, saved } = invitation;
  for (const email of emails) {
    if (!goesOn()) return;
    const key = `${reviewProjectId}:${email}:${role}`;
    const operation = operations.get(key) ?? {
      client_operation_id: crypto.randomUUID(),
      email,
      role,
      expected_revision: grants.find((grant) => grant.email.toLowerCase() === email)?.revision ?? null,
    };
    operations.set(key, operation);
    const answer = await desktop.review.createGrant(project, operation, reviewProjectId);
    if ('failure' in answer) {
      if (answer.final) operations.delete(key);
      throw new Error(answer.failure);
    }
    operations.delete(key);
    saved(email);
  }
}

const address = /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/;

/** What was typed, as addresses in lower case, and what is none. */
export function splitEmails(typed: string): { emails: string[]; invalid: string[] } {
  const words = typed.split(/[\s,;]+/).filter(Boolean);
  const isAddress = (word: string) => address.test(word);
  return {
    emails: words.filter(isAddress).map((word) => word.toLowerCase()),
    invalid: words.filter((word) => !isAddress(word)),
  };
}
