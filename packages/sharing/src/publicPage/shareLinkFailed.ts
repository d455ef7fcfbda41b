import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/** A public page could not be made, changed or ended. `reason` is for reports, the message for the person. */
export class ShareLinkFailed extends Refusal {
  readonly reason: string;

  constructor(message: string, reason: string, cause?: unknown) {
    super(message, { cause });
    this.reason = reason;
  }
}

export const refusedUpload = (cause?: unknown) =>
  new ShareLinkFailed("Zentrik didn't take the project's files. Try again.", 'refused', cause);
