/*
 * Holds the place within the agent settings and shows one of three views for it: the list with its
 * setting rows, one agent's page or that agent's accounts. The place stores only an id, and the
 * row is looked up in the shared choice on each render, so the pages follow changes to the agent.
 */
import { useEffect, useState } from 'react';
import { AgentPicker } from '../../chat/head/AgentPicker.tsx';
import { followAgents, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { ConnectionsSection } from '../connections/ConnectionsSection.tsx';
import { SettingRow } from '../rows/SettingRow.tsx';
import { settingWords } from '../settingsTable.data.ts';
import { AccessRow } from './AccessRow.tsx';
import { AccountsPage } from './AccountsPage.tsx';
import { AgentList } from './AgentList.tsx';
import { AgentPage } from './AgentPage.tsx';
import { UnaskedRow } from './UnaskedRow.tsx';

export function AgentsPane() {
  // Going back keeps the agent's id, and AgentList uses it to return the focus to that row.
  const [place, setPlace] = useState<{ agent?: string; at: 'list' | 'agent' | 'accounts' }>({ at: 'list' });
  // If the agent disappears while its page is open, nothing is found, both page branches are
  // skipped and the list appears.
  const row = useAgentChoice(({ engines }) => engines.find(({ id }) => id === place.agent));
  // The empty dependency list starts the following once per mount, and React takes what
  // followAgents returns as the cleanup.
  useEffect(followAgents, []);
  if (row && place.at === 'accounts')
    return <AccountsPage row={row} onBack={() => setPlace({ ...place, at: 'agent' })} />;
  if (row && place.at === 'agent') {
    return (
      <AgentPage
        row={row}
        onBack={() => setPlace({ ...place, at: 'list' })}
        onAccounts={() => setPlace({ ...place, at: 'accounts' })}
      />
    );
  }
  return (
    <>
      <SettingRow setting="nextRequest">
        <div className="flex items-center gap-1">
          <AgentPicker project={null} />
        </div>
      </SettingRow>
      <AccessRow />
      {settingWords('requestsUnasked').isOn?.() && <UnaskedRow />}
      <AgentList cameFrom={place.agent} onOpen={(agent) => setPlace({ agent, at: 'agent' })} />
      <ConnectionsSection />
    </>
  );
}
