import type { Share } from '../createShare.ts';
import { splitEmails } from '../grants.ts';

/**
 * Takes what stands in the address field to the addresses that wait. Answers them all, or the sentence that tells what is
 * no address.
 */
export function queueEmails({ now, set }: Share): { emails: string[] } | { invalid: string } {
  const { emailDraft, pendingEmails } = now();
  const { emails, invalid } = splitEmails(emailDraft);
  if (invalid.length > 0) return { invalid: `Check these email addresses: ${invalid.join(', ')}` };
  const all = [...new Set([...pendingEmails, ...emails])];
  set({ pendingEmails: all, emailDraft: '' });
  return { emails: all };
}
