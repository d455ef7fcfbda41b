import { listProcesses, treeOf } from '@vantora/system/process/processTable.ts';

const asking = new Map<number, Promise<boolean | undefined>>();

/** Whether an agent still has a shell or another tool at work: each leads a group of its own. Windows has no groups to tell by. */
export async function toolsLiveOf(agent: number | undefined, list = listProcesses): Promise<boolean | undefined> {
  if (agent === undefined || process.platform === 'win32') return undefined;
  const answer =
    asking.get(agent) ??
    list()
      .then((rows) => treeOf(agent, rows).some(({ group }) => group !== agent))
      .catch(() => undefined)
      .finally(() => asking.delete(agent));
  asking.set(agent, answer);
  return answer;
}
