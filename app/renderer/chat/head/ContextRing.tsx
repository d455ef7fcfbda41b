/*
 * Shows how much of the context window the current chat fills, as a ring with a percentage, and
 * puts the engine's usage, accounts and payer in the menu behind it. The ring's figures come from
 * runs already in the store, while `ContextRows` asks the desktop for usage limits when it mounts.
 * Account and payer changes go through `changeAgents`, and the chat actions come from
 * `chatCommands`.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { EngineRow, EngineUsage } from '@vantora/studio-contracts/agents/engineList.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { changeAgents } from '../../composer/agents/agentChoice.ts';
import { payerWords } from '../../composer/agents/payers.ts';
import { busySentence, chatCommands } from '../../composer/send/chatCommands.ts';
import { useChats } from '../../runs/chats.ts';
import { useRuns } from '../../runs/runList.ts';
import { HeadChip } from './HeadChip.tsx';
import { limitLine, shortNumber, usageLines } from './usageLines.ts';

interface ContextRingProps {
  project: Folder;
  engine: EngineRow;
}

/** How full the agent's memory of this chat is, by its last word on it; behind it, what is left of the person's plan. */
export function ContextRing({ engine, project }: ContextRingProps) {
  const chat = useChats(({ current }) => current);
  // A fork carries on from another chat, so without a reading of its own it shows no percentage
  // rather than 0.
  const isFork = useChats(({ starts }) => starts.some(({ forkOf, id }) => id === chat && forkOf !== undefined));
  // The selector builds a new object on each call. `useShallow` compares its three fields, so a
  // change to the runs that leaves them equal causes no render.
  const { isFresh, tokens, window } = useRuns(
    useShallow(({ runs }) => {
      // Runs of this engine in this chat, oldest first, so that `findLast` meets the newest one. A
      // job with no `chatStart` belongs to the first chat, whose id is null.
      const own = [...runs.values()]
        .filter((job) => job.engine === engine.id && (job.chatStart?.id ?? null) === chat)
        .toSorted((one, other) => one.startedAt - other.startedAt);
      // A run tells the size of the window only as it ends.
      const last = (name: 'tokens' | 'window') => own.findLast(({ context }) => context?.[name])?.context?.[name];
      // Each figure comes from the newest run that has it, so the two may stem from different
      // runs: one still at work can give `tokens` while `window` is that of the run before. With
      // no runs `every` is true, so an empty chat that is no fork counts as fresh.
      return { tokens: last('tokens'), window: last('window'), isFresh: !isFork && own.every(isActive) };
    }),
  );
  // 50,000 tokens in a window of 200,000 give 25; 210,000 would give 105 and are held at 100. When
  // a figure is lacking, a fresh chat shows 0 and any other gets undefined, which draws an empty
  // ring with no number.
  const percent = tokens && window ? Math.min(100, Math.round((tokens / window) * 100)) : isFresh ? 0 : undefined;
  return (
    <DropdownMenu
      openOnHover
      aria-label="Context and usage"
      className="w-[280px]"
      trigger={
        <HeadChip
          aria-label={`Context and usage${percent === undefined ? '' : `, ${percent}% full`}`}
          data-context-meter
          className={tokens ? '' : 'in-data-[folded~=meter]:hidden'}
        >
          <i
            className="size-[13px] rounded-full [mask:radial-gradient(circle,transparent_4.4px,#000_4.9px)]"
            style={{ background: `conic-gradient(var(--ink-2) ${percent ?? 0}%, var(--line-strong) 0)` }}
          />
          {percent !== undefined && (
            <span data-meter-number className="figures min-w-6 text-left in-data-[folded~=meter]:hidden">
              {percent}%
            </span>
          )}
        </HeadChip>
      }
    >
      <ContextRows project={project} engine={engine} tokens={tokens} window={window} />
    </DropdownMenu>
  );
}

function ContextRows({ engine, project, tokens, window }: ContextRingProps & { tokens?: number; window?: number }) {
  const { accounts = [], billing, id, label, plan, version } = engine;
  const isBusy = useRuns(({ runs }) => [...runs.values()].some(isActive));
  const [usage, setUsage] = useState<EngineUsage | 'checking' | 'failed' | undefined>('checking');
  // `checking` is both the first state and the request to ask: setting it again, as "Try again"
  // does, starts another call. An engine missing from the answer leaves undefined, and then
  // neither a usage line nor a message shows.
  useEffect(() => {
    if (usage !== 'checking') return;
    desktop.agent.usageLimits().then(
      (all) => setUsage(all[id]),
      () => setUsage('failed'),
    );
  }, [id, usage]);

  // Empty entries are skipped when drawn. The texts serve as keys, so they have to differ from one
  // another.
  const lines = typeof usage === 'object' ? [...usageLines(usage), limitLine(usage)] : [];
  // No reading, or one of zero, offers no commands. `clear` is left out of this menu in any case.
  const actions = tokens ? chatCommands(project, engine, isBusy).filter(({ name }) => name !== 'clear') : [];
  // A key is given in the settings; here the person turns between what is there.
  const payers = billing?.hasKey && 'setBilling' in desktop.agent ? billing : undefined;
  return (
    <>
      {accounts.length > 1 && (
        <MenuRadioGroup
          label="Account"
          value={accounts.find(({ current }) => current)?.id ?? ''}
          onChange={(account: string) => void changeAgents(() => desktop.agent.switchAccount(id, account))}
          options={accounts.map((account) => ({ value: account.id, label: account.label }))}
        />
      )}
      <div data-context-menu className="figures flex flex-col gap-1 px-[9px] py-1.5 text-ink-2">
        <span className="font-strong text-ink">{[label, version, plan].filter(Boolean).join(' · ')}</span>
        {tokens !== undefined && (
          <span data-measure="Context">
            Context · {shortNumber(tokens)}
            {window && ` / ${shortNumber(window)}`}
          </span>
        )}
        {usage === 'checking' && <span className="animate-late">Checking usage…</span>}
        {usage === 'failed' && <span>Its usage could not be read.</span>}
        {lines.map((line) => line && <span key={line}>{line}</span>)}
      </div>
      {payers && (
        <>
          <MenuSeparator />
          <MenuRadioGroup
            label="Paid by"
            value={payers.choice}
            onChange={(choice: string) => void changeAgents(() => desktop.agent.setBilling(id, choice))}
            options={payers.choices.map((value) => ({ value, label: payerWords(value) }))}
          />
        </>
      )}
      {usage === 'failed' && (
        <MenuItem icon={<Icon name="redo" size={15} />} closeOnClick={false} onClick={() => setUsage('checking')}>
          Try again
        </MenuItem>
      )}
      {actions.length > 0 && <MenuSeparator />}
      {actions.map(({ description, label: words, name, run }) => (
        <MenuItem
          key={name}
          icon={<Icon name={name === 'fork' ? 'copy' : 'list'} size={15} />}
          shortcut={`/${name}`}
          blocked={isBusy ? busySentence : null}
          title={isBusy ? busySentence : description}
          onClick={run}
        >
          {words}
        </MenuItem>
      ))}
    </>
  );
}
