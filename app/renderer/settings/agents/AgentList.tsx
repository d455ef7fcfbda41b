/*
 * Shows the known agents in two groups, those present or added by hand and those that could still
 * be installed, and lets the person pick one or open its page. Rows come from the shared agent
 * choice, and agentRowView judges what each can do. That judgement decides what a click on a row
 * means: choosing the agent when it is usable, opening its page when it is not. The chevron opens
 * the page in both cases.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useState } from 'react';
import { chooseEngine, engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { AgentGlyph } from '../../composer/agents/AgentGlyph.tsx';
import { agentRowView } from './agentRowView.ts';
import { RemoveButton, SetupButton } from './AgentButtons.tsx';
import { CustomAgentForm } from './CustomAgentForm.tsx';
import { UpdateOffer } from './UpdateControl.tsx';
import { VodiSwitch } from './VodiSwitch.tsx';

/**
 * The pane owns navigation. This list only reports which agent to open and is told which one was
 * left.
 */
interface AgentListProps {
  onOpen: (agent: string) => void;
  /** The agent whose page was open last gets the focus back. */
  cameFrom: string | undefined;
}

/** Every agent that Vantora knows: whether it can be used, and if not, what to do. */
export function AgentList({ cameFrom, onOpen }: AgentListProps) {
  const engines = useAgentChoice((choice) => choice.engines);
  const isKnown = useAgentChoice((choice) => choice.known);
  // The null matches the one given to chooseEngine below, so the check mark shows the choice made
  // outside a particular project.
  const current = useAgentChoice((choice) => engineInUse(choice, null)?.id);
  // Swaps the add button for the form, and the form's onClose swaps it back, both after adding and
  // after cancelling.
  const [isAdding, setAdding] = useState(false);
  // A custom agent stays in this group even when its program is not found. Otherwise it would sink
  // into the fold below, away from the agents the person set up.
  const installed = engines.filter((row) => row.installed || row.custom);
  // The test is by object identity, which works because both lists are filtered from the same
  // engines array. Each row thus lands in exactly one group.
  const others = engines.filter((row) => !installed.includes(row));
  // Both groups are drawn by this one helper, so picking, focus and opening work alike in them.
  const list = (rows: EngineRow[], label: string) => (
    <ul aria-label={label}>
      {rows.map((row) => (
        <AgentItem
          key={row.id}
          row={row}
          isCurrent={row.id === current}
          focus={row.id === cameFrom}
          onOpen={() => onOpen(row.id)}
        />
      ))}
    </ul>
  );
  // The fold starts open when nothing is installed or when the agent just left is inside it, since
  // its row must be visible to take the focus. Its label counts the rest: three others beside one
  // installed give “3 more work with…”, a single one with none installed gives “1 works with…”.
  // The form for an own agent is offered only where the desktop bridge has addCustom.
  return (
    <section aria-labelledby="agents-title" data-setting="agentList" className="pt-8">
      <h2 id="agents-title" className="cut-wide mb-3 text-title">
        Your agents
      </h2>
      {!isKnown && engines.length === 0 && (
        <p role="status" className="border-t border-line py-3 text-read text-ink-2">
          Looking for agents on this computer…
        </p>
      )}
      {list(installed, 'Your agents')}
      {others.length > 0 && (
        <Fold
          className="border-t border-line py-2"
          open={installed.length === 0 || others.some(({ id }) => id === cameFrom)}
          label={`${others.length}${installed.length > 0 ? ' more' : ''} ${others.length === 1 ? 'works' : 'work'} with Vantora`}
        >
          {list(others, 'Not installed')}
        </Fold>
      )}
      {'addCustom' in desktop.agent && (
        <div className="border-t border-line pt-[13px]">
          {isAdding ? (
            <CustomAgentForm onClose={() => setAdding(false)} />
          ) : (
            <Button kind="line" icon={<Icon name="plus" size={15} />} onClick={() => setAdding(true)}>
              Add your own agent
            </Button>
          )}
        </div>
      )}
    </section>
  );
}

interface AgentItemProps {
  row: EngineRow;
  isCurrent: boolean;
  focus: boolean;
  onOpen: () => void;
}

/**
 * One row, with a main button and separate buttons after it for setup, update, removal and the
 * page. They are siblings because a button must not contain another button.
 */
function AgentItem({ focus, isCurrent, onOpen, row }: AgentItemProps) {
  const { custom, id, label, runnable, state } = row;
  const view = agentRowView(row);
  // A dim view without a tone occurs only for an agent that is not installed, and its glyph alone
  // is faded. The others that cannot work carry a tone and a warning icon.
  const { isDim, status, tone } = view;
  // Runnable is not enough. A custom agent that has moved can still be runnable: true, yet its
  // view is dim and broken, so a click opens its page. An agent that is being checked, or whose
  // sign-in could not be checked, has neither mark and can be picked if runnable.
  const pickable = runnable && !tone && !isDim;
  // Install, Reinstall and Sign in are setup actions and take the place of the update offer. An
  // agent that crashed at start has an update action instead, finds nothing here and falls through
  // to UpdateOffer.
  const setup = view.actions.find(({ kind }) => kind === 'setup');
  return (
    <li
      data-harness={id}
      data-state={state}
      data-runnable={runnable}
      className="flex items-center gap-2 border-t border-line py-1.5"
    >
      <button
        type="button"
        autoFocus={focus}
        aria-pressed={pickable ? isCurrent : undefined}
        onClick={() => void (pickable ? chooseEngine(id, null, 'settings') : onOpen())}
        className="-ml-2 flex min-w-0 flex-1 items-center gap-3 rounded-control px-2 py-[7px] text-left transition-colors hover:bg-hover active:bg-press"
      >
        <AgentGlyph id={id} label={label} dim={isDim && !tone} />
        <span className="grid min-w-0 flex-1">
          <span title={label} className="truncate font-strong">
            {label}
          </span>
          <span
            title={pickable ? view.line : undefined}
            className={`truncate text-read ${tone === 'broken' ? 'text-failed' : tone === 'asks' ? 'text-waiting' : 'text-ink-2'}`}
          >
            {pickable ? view.line : status}
          </span>
        </span>
        {tone && (
          <Icon
            name="warn"
            size={16}
            className={tone === 'broken' ? 'flex-none text-failed' : 'flex-none text-waiting'}
          />
        )}
        {isCurrent && <Icon name="check" size={16} />}
      </button>
      {id === 'claude' && <VodiSwitch />}
      {setup ? <SetupButton row={row} action={setup} /> : <UpdateOffer row={row} />}
      {custom && <RemoveButton row={row} />}
      <IconButton
        size="row"
        label={tone ? `What ${label} needs` : `More about ${label}`}
        data-agent-more
        onClick={onOpen}
      >
        <Icon name="chevronRight" size={16} />
      </IconButton>
    </li>
  );
}
