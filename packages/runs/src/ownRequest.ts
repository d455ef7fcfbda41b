import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { JobTable } from './jobTable.ts';

/** A link for one project reaches no request of another. */
export function assertOwnRequest({ find }: Pick<JobTable, 'find'>, { sender }: CallEvent, id: string): void {
  const only = sender.kind === 'tab' ? sender.projectPath : undefined;
  if (only !== undefined && find(id)?.projectPath !== only) throw new Refusal('This link opens one project only.');
}
