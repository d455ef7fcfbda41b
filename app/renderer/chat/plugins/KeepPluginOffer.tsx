import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Recipe } from '@vantora/studio-contracts/plugins/recipe.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { useRuns } from '../runs/runList.ts';
import { usePress } from '../usePress.ts';
import { canKeep, declineKeep, packForKeeping, savePlugin, useKeeps } from './keepState.ts';
import { KeptPluginChip, PluginDidList } from './KeptPluginChip.tsx';
import { revealKeepSteps, type Counts } from './revealKeepSteps.ts';

/** Under the chat's latest change: what the agent did can be kept, to be asked for again in a word. */
export function KeepPluginOffer({ isLast, job }: { job: AgentJob; isLast: boolean }) {
  const keep = useKeeps(({ keeps }) => keeps[job.projectPath]);
  const isDeclined = useKeeps(({ declined }) => declined.includes(job.id));
  const isOn = useFlag('desktop-plugins');
  const actions = (label: string) => (
    <div className="flex gap-1">
      <Button kind="line" size="tool" onClick={() => void packForKeeping(job)}>
        {label}
      </Button>
      <Button size="tool" className="text-ink-2" onClick={() => declineKeep(job)}>
        Not now
      </Button>
    </div>
  );
  if (keep?.jobId !== job.id) {
    const isFree = keep?.state !== 'packing' && keep?.state !== 'ready';
    if (!isOn || !isLast || isDeclined || !isFree || !canKeep(job)) return null;
    return (
      <div data-keep-offer data-agent-rest-frame className="relative">
        <i data-agent-rest-spot className="absolute top-0 right-0 size-6" />
        <Step title="Keep this as a plugin?" line="Next time it's one ask">
          {actions('Make it a plugin')}
        </Step>
      </div>
    );
  }
  return (
    <div data-keep-card={keep.state}>
      {keep.state === 'packing' && <Step busy title="Writing down how it was done" />}
      {keep.state === 'failed' && (
        <Step title="That could not be written down as a plugin">{actions('Try again')}</Step>
      )}
      {keep.state === 'ready' && <RecipeForm job={job} recipe={keep.recipe} />}
      {keep.state === 'saved' && (
        <Step title="Kept as a plugin" line="Ask for it by name in any film">
          <KeptPluginChip id={keep.record.id} project={job.projectPath} />
        </Step>
      )}
    </div>
  );
}

/** The agent cannot open a file yet, and a plugin that comes with the app could. */
export function PluginOfferStep({ job }: { job: AgentJob }) {
  const { id, pluginKept, pluginOffer } = job;
  const tried = useRuns(
    ({ runs }) => pluginOffer?.triedBy && [...runs.values()].find((run) => run.id === pluginOffer.triedBy),
  );
  const { busy, press } = usePress();
  if (!pluginOffer || pluginKept || job.shipped) return null;
  if (tried && isLive(tried)) return <Step busy title="Trying it on this file" />;
  if (tried && !tried.failure) return null;
  return (
    <Step title="A plugin can open this file">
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
    </Step>
  );
}

function Step({ busy, children, line, title }: { title: string; line?: string; busy?: boolean; children?: ReactNode }) {
  return (
    <div role="group" aria-label={title} className="flex gap-2 pt-1">
      <span className="mt-[3px] w-[15px] flex-none text-ink-3">
        {busy ? <Spinner /> : <Icon name="catalog" size={15} />}
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <p role="status">
          <b className="block font-strong">{title}</b>
          {line && <span className="text-tool text-ink-2">{line}</span>}
        </p>
        {children}
      </div>
    </div>
  );
}

/** A recipe grows once; whoever comes back to it sees it whole. */
const revealed = new WeakSet<Recipe>();

function RecipeForm({ job, recipe }: { job: AgentJob; recipe: Recipe }) {
  const form = useRef<HTMLFormElement>(null);
  const [name, setName] = useState(recipe.name);
  const [error, setError] = useState<string>();
  const [shown, setShown] = useState<Counts | undefined>(revealed.has(recipe) ? undefined : { steps: 0, tools: 0 });
  const { busy, press } = usePress(setError);

  useEffect(() => {
    if (revealed.has(recipe)) return;
    let isAlive = true;
    const all = { steps: recipe.steps.length, tools: recipe.tools.length };
    void revealKeepSteps(form.current!, all, setShown, () => isAlive).then(() => isAlive && revealed.add(recipe));
    return () => void (isAlive = false);
  }, [recipe]);

  return (
    <Step title="Your plugin">
      <form
        ref={form}
        className="flex flex-col gap-2"
        onSubmit={(event) => {
          event.preventDefault();
          press(() => savePlugin(job.projectPath, name));
        }}
      >
        <div data-keep-steps>
          <PluginDidList rows={recipe.steps.slice(0, shown?.steps)} />
        </div>
        {recipe.tools.length > 0 && (
          <p className="text-tool text-ink-3">Uses {recipe.tools.slice(0, shown?.tools).join(', ')}</p>
        )}
        <Field
          size="tool"
          aria-label="Plugin name"
          placeholder="Its name"
          maxLength={80}
          value={name}
          error={error}
          onChange={({ target }) => setName(target.value)}
        />
        <div className="flex gap-1">
          <Button type="submit" kind="solid" size="tool" busy={busy} disabled={!name.trim()}>
            Keep it
          </Button>
          <Button size="tool" className="text-ink-2" onClick={() => declineKeep(job)}>
            Not now
          </Button>
        </div>
      </form>
    </Step>
  );
}
