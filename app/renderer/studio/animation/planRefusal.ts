import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { REFUSALS, type RefusalDetail } from './handEditRules.data.ts';

/** An edit that the script has no truthful place for. Nothing is written. */
export class PlanRefusal extends Refusal {
  readonly reason: (typeof REFUSALS)[RefusalDetail][0];
  readonly detail: RefusalDetail;

  constructor(label: string, detail: RefusalDetail, remedy = 'Ask the agent to change it.') {
    const [reason, words] = REFUSALS[detail];
    super(`“${label}” ${words}. ${remedy}`);
    this.reason = reason;
    this.detail = detail;
  }
}
