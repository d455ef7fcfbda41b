import type { RenderFailureCode } from '@vantora/studio-contracts/exports/toolLines.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/** Why there is no film, in one sentence for the person and one word for programs. */
export class RenderFailure extends Refusal {
  code: RenderFailureCode;

  constructor(code: RenderFailureCode, sentence: string, options?: ErrorOptions) {
    super(sentence, options);
    this.code = code;
  }
}
