import type { agentBridge } from '@vantora/studio-contracts/bridge/areas/agent.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ProjectSteps } from '@vantora/studio-server/history/projectSteps.ts';
import type { createStepStills } from '@vantora/studio-server/history/stepStills.ts';
import type { WindowQuestion } from '../shell/askInWindow.ts';

type HistoryCalls = Pick<
  Handlers<typeof agentBridge>,
  | 'agent:canStep'
  | 'agent:stepHistory'
  | 'agent:goToStep'
  | 'agent:historySteps'
  | 'agent:undo'
  | 'agent:redo'
  | 'agent:undoChange'
  | 'agent:undoReference'
  | 'agent:undoLastRun'
  | 'agent:stepStill'
>;

export interface HistoryHandlerParts {
  /** Refuses a request that the sender's link does not reach. */
  assertOwn: (event: CallEvent, jobId: string) => void;
  steps: ProjectSteps;
  stepStill: ReturnType<typeof createStepStills>;
  /** The project's latest run that has ended, with the name under which the person knows the project. */
  lastRunOf: (project: Folder) => Promise<{ jobId?: string; name: string }>;
  /** Brings the project's run cards up to date. */
  refresh: (project: Folder) => void;
  /** On the sender's own window. */
  ask: (event: CallEvent, question: WindowQuestion) => Promise<boolean>;
  /** Refuses a folder that is none of the person's projects; answers its one spelling. */
  check: (project: Folder) => Promise<Folder>;
}

export function buildHistoryHandlers({
  assertOwn,
  steps,
  stepStill,
  lastRunOf,
  refresh,
  ask,
  check,
}: HistoryHandlerParts): HistoryCalls {
  return {
    async 'agent:canStep'(_event, path) {
      const project = await check(path);
      refresh(project); // runs of earlier days may have been undone since
      return steps.canStep(project);
    },
    async 'agent:stepHistory'(_event, project, direction) {
      if (direction !== 'undo' && direction !== 'redo') throw new Refusal('Unknown step.');
      return steps.step(await check(project), direction);
    },
    async 'agent:goToStep'(_event, project, id, side) {
      if (side !== 'before' && side !== 'after') throw new Refusal('Unknown step.');
      return steps.goTo(await check(project), id, side);
    },
    'agent:historySteps': async (_event, project) => steps.rows(await check(project)),
    'agent:undo': (event, jobId) => {
      assertOwn(event, jobId);
      return steps.stepRun(jobId, 'undo');
    },
    'agent:redo': (event, jobId) => {
      assertOwn(event, jobId);
      return steps.stepRun(jobId, 'redo');
    },
    'agent:undoReference': (event, jobId, folder) => {
      assertOwn(event, jobId);
      return steps.undoReference(jobId, folder);
    },
    'agent:undoChange': async (_event, project, id) => steps.undoOne(await check(project), id),
    /** From Home, for a project that does not open any more. */
    async 'agent:undoLastRun'(event, path) {
      const { jobId, name } = await lastRunOf(await check(path));
      const none = 'This project has no saved run to undo. Open without preview to edit its files.';
      if (jobId === undefined) return { ok: false, reason: none };
      const isWished = await ask(event, {
        kind: 'warning',
        message: `Undo the last run in “${name}”?`,
        detail:
          'Vantora asked to undo the last agent run in this project, so its files go back to how they were before it.\n\n' +
          'Undo it only if you just chose this yourself.',
        yes: 'Undo Last Run',
      });
      return isWished ? steps.stepRun(jobId, 'undo') : { ok: false, reason: '' };
    },
    'agent:stepStill': async (_event, project, id, side, at) =>
      stepStill(await check(project), id, side === 'before' ? 'before' : 'after', Number(at) || 0),
  };
}
