import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/** `status` is 0 when no answer came; `code` is the service's own word for what was wrong. */
export class BrandApiError extends Refusal {
  status: number;
  code: string | null;

  constructor(status: number, code: string | null, message: string, options?: ErrorOptions) {
    super(message, options);
    this.status = status;
    this.code = code;
  }
}

export const hasCode = (failure: unknown, ...codes: string[]): failure is BrandApiError =>
  failure instanceof BrandApiError && codes.includes(failure.code ?? '');

/** For an answer that says nothing more. */
export function sentenceFor(status: number): string {
  if (status === 403) return 'You can’t change this brand kit. Ask whoever owns it.';
  if (status === 404) return 'This brand kit is no longer there.';
  if (status === 409) return 'The kit changed. Open it again, then make your change.';
  if (status === 413) return 'That is too large for a brand kit.';
  if (status === 429) return 'That was a lot at once. Wait a moment, then try again.';
  return 'Brand kits can’t be reached right now. Try again in a moment.';
}
