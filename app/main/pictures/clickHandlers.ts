/*
 * Finds out what a click on a picture was meant for, by having the engine prepare the picture and
 * an agent look at it. While choosing is open, an agent is kept started so that a click need not
 * wait for one. Each question uses up its agent, and a fresh one is started afterwards if choosing
 * is still open.
 */
import type { FastAgent } from '@vantora/agents/processes/fastAgents.ts';
import { askAboutClick, clickTask } from '@vantora/pictures/askAboutClick.ts';
import type { PictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import type { imageBridge } from '@vantora/studio-contracts/bridge/areas/image.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Emit } from '../host.ts';
import type { ProjectService } from '../projects/projectService.ts';

type ClickHandlers = Pick<
  Handlers<typeof imageBridge>,
  'image:clickAgentOpen' | 'image:clickAgentClose' | 'image:clickAsk' | 'image:clickCancel'
>;

export interface ClickParts {
  emit: Emit;
  engine: PictureEngine;
  projects: Pick<ProjectService, 'open'>;
  startAgent: (task: typeof clickTask) => FastAgent;
}

/** One click is asked about at a time: a later one takes its place. */
export function buildClickHandlers({ emit, engine, projects, startAgent }: ClickParts): ClickHandlers {
  /** Somebody is choosing things on pictures. */
  let open = false;
  // Started ahead and not yet asked anything.
  let ready: FastAgent | undefined;
  let asking: AbortController | undefined;

  const takeAgent = () => {
    const taken = ready ?? startAgent(clickTask);
    // Once taken it is no longer on offer, so no two questions share an agent, and closing does
    // not close it a second time.
    ready = undefined;
    return taken;
  };

  return {
    'image:clickAgentOpen'() {
      open = true;
      ready ??= startAgent(clickTask);
    },
    async 'image:clickAgentClose'() {
      // Set before the abort, so that a question which ends because of it does not start another
      // agent.
      open = false;
      asking?.abort();
      const agent = ready;
      // Cleared before the wait: if choosing opens again meanwhile, it starts a new agent and is
      // not left with the one that is closing.
      ready = undefined;
      await agent?.close();
    },
    'image:clickCancel': () => asking?.abort(),
    async 'image:clickAsk'({ signal: page }, { assetPath, at, projectId }) {
      asking?.abort();
      const mine = (asking = new AbortController());
      const file = await insideProject(await projects.open.check(projectId), assetPath);
      // Ends the question when the page goes away, when it is cancelled, or when a later click
      // takes over.
      const signal = AbortSignal.any([page, mine.signal]);
      const agent = takeAgent();
      try {
        const prepared = await engine.request('prepare', { file }, signal);
        const onStage = (stage: 'looking' | 'refining', round: number) => {
          if (!signal.aborted) emit('image:clickProgress', { stage, round });
        };
        const found = await askAboutClick({ engine, agent, picture: { file, ...prepared }, at, onStage, signal });
        return signal.aborted ? null : found;
      } catch (failure) {
        if (!signal.aborted) noteError(failure, 'click agent');
        return null; // the plain click stands
      } finally {
        // What it has said of this picture would only mislead it at the next.
        void agent.close();
        // A later click has put its own controller here by then; clearing that one would leave it
        // impossible to cancel.
        if (asking === mine) asking = undefined;
        if (open) ready ??= startAgent(clickTask);
      }
    },
  };
}
