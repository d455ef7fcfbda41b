import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { requestAgent } from '../composer/agents/agentChoice.ts';
import { isAgentReady } from '../composer/connect/connectAgent.ts';
import { startRun, whereaboutsOf } from '../composer/send/startRun.ts';

/** A request that a card has worded. Answers the job's id; nothing when the person gave up on the way to an agent. */
export async function sendFromCard(
  { projectPath: project, target }: Pick<AgentJob, 'projectPath' | 'target'>,
  instruction: string,
  details: RequestDetails = {},
): Promise<string | undefined> {
  if (!(await isAgentReady(project))) return undefined;
  const { engine, pick } = requestAgent(project);
  return startRun({
    project,
    engine,
    instruction,
    target,
    details: { ...pick, ...whereaboutsOf(project), ...details },
  });
}
