/*
 * Queues a job's request again with the plugin its answer offered, after refusing when the offer
 * is gone, already being tried, not finished yet or from another chat.
 */
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import type { JobRecord } from './jobRecord.ts';
import type { JobTable } from './jobTable.ts';

/** The request once more, with the plugin that its answer has offered. `chatStart`: the chat that the person is in. */
export function tryPlugin(table: JobTable, id: string, chatStart: JobRecord['chatStart']): string {
  const job = table.find(id);
  if (!job?.pluginOffer || job.shipped) throw new Refusal('That card is not here any more.');
  const tried = table.find(job.pluginOffer.triedBy ?? '');
  // An attempt that failed or was stopped may be repeated; any other one that is still in the
  // table blocks a second.
  if (tried && !['failed', 'stopped'].includes(jobState(tried)))
    throw new Refusal('It is already trying that on this file.');
  if (isLive(job)) throw new Refusal('Try it once this answer is finished.');
  if (job.chatStart?.id !== chatStart?.id) throw new Refusal('Go back to the chat that offered it to try it.');
  const { own, attachments, effort, engine, model, pluginOffer, projectPath } = job;
  table.assertCapacity(projectPath);
  const ask = job.ask || job.instruction;
  const request = { projectPath, instruction: ask, ask, attachments, chatStart, plugin: pluginOffer.id };
  // The new id is stored on the offer before the job is kept and published, so a later call finds
  // this attempt.
  pluginOffer.triedBy = table.enqueue({ ...request, engine, model, effort, inner: { program: own.request.program } });
  table.keep(job);
  table.publish(job);
  return pluginOffer.triedBy;
}
