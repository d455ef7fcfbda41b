/*
 * Offers to turn what a run did into a plugin, and follows that through packing, failure, naming
 * and saving. The stage comes from a shared store with one keep for each project path; the buttons
 * act through the functions of keepState, and the card follows the store. When the recipe is
 * ready, a form takes the name while the steps and tools appear bit by bit.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Recipe } from '@vantora/studio-contracts/plugins/recipe.ts';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useFlag } from '../../frame/flags.ts';
import { declinedOffers } from '../declinedOffers.ts';
import { usePress } from '../usePress.ts';
import { canKeep, declineKeep, packForKeeping, savePlugin, useKeeps } from './keepState.ts';
import { KeptPluginChip, PluginDidList } from './KeptPluginChip.tsx';
import { PluginStep } from './PluginStep.tsx';
import { revealKeepSteps, type Counts } from './revealKeepSteps.ts';

/** Under the chat's latest change: what the agent did can be kept, to be asked for again in a word. */
export function KeepPluginOffer({ isLast, job }: { job: AgentJob; isLast: boolean }) {
  // This may belong to another job of the same project, so its `jobId` is compared before its
  // state is shown.
  const keep = useKeeps(({ keeps }) => keeps[job.projectPath]);
  const isDeclined = useStore(declinedOffers.storeOf(job.projectPath), ({ keeps }) => keeps.includes(job.id));
  const isOn = useFlag('desktop-plugins');
  // Shared by the first offer and the failed state, so trying again takes the same path as the
  // first attempt.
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
  // Also true when there is no keep at all. Past this block the keep exists and belongs to this
  // job.
  if (keep?.jobId !== job.id) {
    // A project has a single keep, so one that is being packed or waits for its name holds back
    // offers from other jobs. A failed or saved one does not.
    const isFree = keep?.state !== 'packing' && keep?.state !== 'ready';
    // A first film is to be watched, and is no change that one asks for again.
    if (!isOn || !isLast || job.video || isDeclined || !isFree || !canKeep(job)) return null;
    return (
      <div data-keep-offer data-agent-rest-frame className="relative">
        <i data-agent-rest-spot className="absolute top-0 right-0 size-6" />
        <PluginStep title="Keep this as a plugin?" line="Next time it's one ask">
          {actions('Make it a plugin')}
        </PluginStep>
      </div>
    );
  }
  return (
    <div data-keep-card={keep.state}>
      {keep.state === 'packing' && <PluginStep busy title="Writing down how it was done" />}
      {keep.state === 'failed' && (
        <PluginStep title="That could not be written down as a plugin">{actions('Try again')}</PluginStep>
      )}
      {keep.state === 'ready' && <RecipeForm job={job} recipe={keep.recipe} />}
      {keep.state === 'saved' && (
        <PluginStep title="Kept as a plugin" line="Ask for it by name in any film">
          <KeptPluginChip id={keep.record.id} project={job.projectPath} />
        </PluginStep>
      )}
    </div>
  );
}

/** A recipe grows once; whoever comes back to it sees it whole. */
const revealed = new WeakSet<Recipe>();

/**
 * Names and saves a packed recipe, and grows its list the first time it is seen. The name starts
 * as the recipe's own and is then the person's to edit.
 */
function RecipeForm({ job, recipe }: { job: AgentJob; recipe: Recipe }) {
  const form = useRef<HTMLFormElement>(null);
  const [name, setName] = useState(recipe.name);
  const [error, setError] = useState<string>();
  // Undefined means no limit, since `slice(0, undefined)` returns the whole array, while zeros
  // hide all rows until the reveal raises them. A recipe with 2 steps and 1 tool goes through 1+0
  // and 2+0 to 2+1.
  const [shown, setShown] = useState<Counts | undefined>(revealed.has(recipe) ? undefined : { steps: 0, tools: 0 });
  const { busy, press } = usePress(setError);

  useEffect(() => {
    if (revealed.has(recipe)) return;
    // Lets the reveal find out that the form is gone or has another recipe, and stop caring about
    // this one.
    let isAlive = true;
    const all = { steps: recipe.steps.length, tools: recipe.tools.length };
    // The recipe is marked only when the reveal ends with the form still in place. Whoever leaves
    // halfway sees it grow again next time.
    void revealKeepSteps(form.current!, all, setShown, () => isAlive).then(() => isAlive && revealed.add(recipe));
    return () => void (isAlive = false);
  }, [recipe]);

  return (
    <PluginStep title="Your plugin">
      <form
        ref={form}
        className="flex flex-col gap-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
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
    </PluginStep>
  );
}
