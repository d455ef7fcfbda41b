/*
 * Draws what a run's card says about plugins: the chip of the plugin it used, a spinner while a
 * trial is on, or the offer with its button. Without an offer the run's own `plugin` field
 * decides. With one, the run named by `triedBy` is looked up in the shared run list, so the card
 * follows that trial as it goes. The press hands this run's id to the desktop side.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useRuns } from '../../runs/runList.ts';
import { usePress } from '../usePress.ts';
import { KeptPluginChip, PluginDidList } from './KeptPluginChip.tsx';
import { PluginStep } from './PluginStep.tsx';

/** A plugin that could open what the agent cannot, from the offer to what it has done. */
export function PluginOfferStep({ job }: { job: AgentJob }) {
  const { id, plugin, pluginKept, pluginOffer, pluginOpened, projectPath, shipped } = job;
  const tried = useRuns(({ runs }) => pluginOffer && [...runs.values()].find((run) => run.id === pluginOffer.triedBy));
  const { busy, press } = usePress();
  if (!pluginOffer) {
    if (!plugin || jobState(job) !== 'done') return null;
    const file = pluginOpened?.name ?? pluginOpened?.path;
    return (
      <div data-plugin-step={pluginKept ? 'kept' : 'keep'} className="flex flex-col gap-1.5 empty:hidden">
        <PluginDidList rows={pluginOpened ? [`Opened ${typeof file === 'string' ? file : 'the file'}`] : []} />
        <KeptPluginChip id={plugin} project={projectPath} />
      </div>
    );
  }
  // What came of a try stands in the card of that run.
  if (pluginKept || shipped || (tried && jobState(tried) === 'done')) return null;
  // A trial that ended in some way other than done falls through to the offer below, so it can be
  // tried again.
  if (tried && isLive(tried)) return <PluginStep busy title="Trying it on this file" />;
  return (
    <PluginStep title="A plugin can open this file">
      <Button
        kind="line"
        size="tool"
        className="self-start"
        data-plugin-offer={pluginOffer.id}
        busy={busy}
        onClick={() => press(() => desktop.agent.tryPlugin(id))}
      >
        Try it on this file
      </Button>
    </PluginStep>
  );
}
