import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { neighbour } from '../neighbours.ts';
import { projectChat } from '../projectChat.ts';

/** Zibbo asks how a run went. */
export interface GuideAsk {
  jobId: string;
  projectPath: Folder;
  moment: 'first-video' | 'change';
  /** A newer run has begun in its project. */
  ended: boolean;
  layer: 'none' | 'words' | 'sending' | 'sent' | 'not-sent';
  thumb: 'up' | 'down' | null;
  reason: string | null;
  /** The chat's box is lent to it: what is written there is `heard`, and the person's draft waits. */
  parked: true | null;
  heard: string;
  gone: boolean;
}

export const useGuideAsk = create<{ ask: GuideAsk | null; earlier: GuideAsk[] }>(() => ({ ask: null, earlier: [] }));

export function changeAsk(jobId: string, change: Partial<GuideAsk>): void {
  useGuideAsk.setState(({ ask }) => (ask?.jobId === jobId ? { ask: { ...ask, ...change } } : {}));
}

/** The ask that has the box of this project's chat. */
export function useParkedAsk(project: Folder): GuideAsk | undefined {
  return useGuideAsk(({ ask }) =>
    ask?.parked && !ask.gone && ask.layer === 'words' && ask.projectPath === project ? ask : undefined,
  );
}

export const backToPrompting = (jobId: string) => changeAsk(jobId, { parked: null, thumb: null, layer: 'none' });

/** Asking after every change would wear the person out. */
const EVERY = 10;

/** Opens an ask when a run that this page has seen at work ends well, and ends it when the next one begins. */
export function followGuideAsks(): () => void {
  const atWork = new Set<string>();
  return desktop.agent.onJobEvent(({ job }) => {
    if (job.kind !== 'run') return;
    const { ask, earlier } = useGuideAsk.getState();
    if (isLive(job)) {
      const isNewer = !atWork.has(job.id) && ask?.ended === false && ask.projectPath === job.projectPath;
      // Words that the person has begun stay until they send or close them.
      if (isNewer) changeAsk(ask.jobId, { ended: true, gone: ask.heard === '' || ask.layer !== 'words' });
      return void atWork.add(job.id);
    }
    const moment = momentOf(job);
    if (!atWork.delete(job.id) || jobState(job) !== 'done' || ask?.gone === false || !moment) return;
    const fresh = {
      ended: false,
      layer: 'none',
      thumb: null,
      reason: null,
      parked: null,
      heard: '',
      gone: false,
    } as const;
    useGuideAsk.setState({
      ask: { ...fresh, jobId: job.id, projectPath: job.projectPath, moment },
      earlier: ask ? [...earlier, ask] : earlier,
    });
  });
}

function momentOf({ changedFiles = [], number = 1, video }: AgentJob): GuideAsk['moment'] | undefined {
  if (video) return 'first-video';
  return changedFiles.length > 0 && number % EVERY === 0 ? 'change' : undefined;
}

/** Answers whether it was sent. Words that were not go into the chat's box, as long as the ask still stands there. */
export async function sendAskFeedback({ jobId, moment, projectPath, reason, thumb }: GuideAsk, text: string) {
  changeAsk(jobId, { heard: text, layer: 'sending' });
  const answer = await neighbour('feedback')
    ?.send({
      text,
      sentiment: thumb === 'down' ? -1 : 1,
      project: projectPath,
      entry_point: 'zibbo-ask',
      zibbo_ask: { moment, ...(reason && { reason }) },
    })
    .catch(() => undefined);
  changeAsk(jobId, { layer: answer?.sent ? 'sent' : 'none' });
  if (answer?.sent) return true;
  const { ask } = useGuideAsk.getState();
  if (ask?.jobId !== jobId || !ask.parked) return false;
  if (text) projectChat(projectPath).draft.add(text);
  changeAsk(jobId, { heard: '', layer: 'not-sent' });
  return false;
}
