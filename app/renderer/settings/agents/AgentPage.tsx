/*
 * Shows one agent in full: its state, the reason behind it, the steps that mend it, and entries
 * for updates, accounts and payment. The words and actions come from agentRowView, as in the list,
 * while documentation, removal and updates are drawn from the row itself. It keeps no state, so a
 * finished check shows up when the parent hands in a new row.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { ReactNode } from 'react';
import { checkAgents, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { AgentGlyph } from '../../composer/agents/AgentGlyph.tsx';
import { RemoveButton, SetupButton } from './AgentButtons.tsx';
import { agentRowView } from './agentRowView.ts';
import { ManualSteps } from './ManualSteps.tsx';
import { PayerRow } from './PayerRow.tsx';
import { UpdateControl } from './UpdateControl.tsx';

/**
 * Shared with AccountsPage. It takes the focus on mount, because the button that led here is gone
 * once the page replaces the former view.
 */
export function BackHeader({ onBack }: { onBack: () => void }) {
  return (
    <Button
      autoFocus
      aria-label="Back to agents"
      icon={<Icon name="chevronLeft" size={15} />}
      className="-ml-3 mb-3 text-ink-2!"
      onClick={onBack}
    >
      Agents
    </Button>
  );
}

/**
 * Both callbacks only ask the pane to move, since neither page knows where it stands in the
 * navigation.
 */
interface AgentPageProps {
  row: EngineRow;
  onBack: () => void;
  onAccounts: () => void;
}

/** All there is to know and to do about one agent. */
export function AgentPage({ onAccounts, onBack, row }: AgentPageProps) {
  const { custom, docsUrl, id, label } = row;
  // The same view as in the list, but here line and detail are shown as well. For an agent that
  // does not start, detail holds its raw start error.
  const { actions, detail, isDim, line, status, tone } = agentRowView(row);
  // This flag is part of the shared choice, not of this page, so the button is also busy during a
  // check that was begun elsewhere.
  const isChecking = useAgentChoice((choice) => choice.checking);
  return (
    <div data-agent-page={id}>
      <BackHeader onBack={onBack} />
      <div className="flex items-center gap-3 pb-4">
        <AgentGlyph id={id} label={label} dim={isDim && !tone} />
        <div className="min-w-0 flex-1">
          <h2 title={label} className="cut-wide truncate text-title">
            {label}
          </h2>
          <p role="status" className={tone === 'broken' ? 'text-failed' : 'text-ink-2'}>
            {status}
          </p>
        </div>
        <Button busy={isChecking} onClick={() => void checkAgents()}>
          {isChecking ? 'Checking' : 'Check again'}
        </Button>
      </div>
      <div className="grid gap-3 border-t border-line py-[13px]">
        <p className="max-w-[60ch] text-read text-ink-2">{line}</p>
        {detail && (
          <p className="rounded-control bg-sunk p-2.5 font-mono text-tool break-words select-text">{detail}</p>
        )}
        {actions.map((action): ReactNode => {
          // The kind can serve as the key because agentRowView puts at most one action of a kind
          // in its list. A signed-out agent without browser sign-in, for example, yields one copy
          // and one docs action.
          if (action.kind === 'copy') return <ManualSteps key={action.kind} action={action} agent={label} />;
          // The kinds dropped here have their own places further down: docs comes from docsUrl,
          // remove from custom and update from UpdateControl. Drawing them here too would show
          // them twice.
          if (action.kind !== 'setup') return null;
          return (
            <div key={action.kind}>
              <SetupButton row={row} action={action} />
            </div>
          );
        })}
        <div className="flex gap-2 empty:hidden">
          {docsUrl && <ExternalLinkButton href={docsUrl}>Its documentation</ExternalLinkButton>}
          {custom && <RemoveButton row={row} onRemoved={onBack} />}
        </div>
      </div>
      <UpdateControl row={row} />
      {row.installed && row.canAddAccount && <AccountsEntry row={row} onOpen={onAccounts} />}
      {row.installed && row.billing && <PayerRow row={row} billing={row.billing} />}
    </div>
  );
}

/**
 * A way into the accounts page that names the account in use. It is shown only for an installed
 * agent that can take further accounts.
 */
function AccountsEntry({ onOpen, row: { accounts = [], label } }: { row: EngineRow; onOpen: () => void }) {
  // Without a current account this is undefined, and both the spoken label and the text on the
  // right leave the name out.
  const inUse = accounts.find(({ current }) => current)?.label;
  return (
    <button
      type="button"
      aria-label={`${label} accounts${inUse ? `, ${inUse} in use` : ''}`}
      onClick={onOpen}
      className="flex w-full items-center gap-2 border-t border-line py-[13px] text-left transition-colors hover:bg-hover"
    >
      <span className="flex-1 font-strong">Accounts…</span>
      <span data-private title={inUse} className="max-w-64 truncate text-read text-ink-2">
        {inUse}
      </span>
      <Icon name="chevronRight" size={16} className="text-ink-2" />
    </button>
  );
}
