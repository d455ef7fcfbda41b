/*
 * Lists the agents a person can use or install, and offers to look again for one they installed
 * themselves. The rows come from the shared agent choice, while the connect state only says which
 * button is busy: the row of the agent being checked, or "Look again" when a check runs for no
 * agent in particular. Agents that are neither installed nor have an install command are left out.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useState } from 'react';
import { useAgentChoice } from '../agents/agentChoice.ts';
import { AgentGlyph } from '../agents/AgentGlyph.tsx';
import { checkAgain, installAgent, takeAgent } from './connectAgent.ts';
import type { ConnectState } from './connectStore.ts';

/** The agents that are here, and those that can come. Rows keep their places while states change. */
export function AgentChoices({ state: { agent, checking } }: { state: ConnectState }) {
  // The order is fixed at the first render, installed ones first, so a row does not jump from
  // under the pointer when its install ends. Ids that turn up later go to the end, and ids no
  // longer in `engines` drop out. Each row is looked up afresh, so its state is current though its
  // place is old.
  const engines = useAgentChoice((choice) => choice.engines);
  const [order] = useState(() => engines.toSorted((one, other) => Number(other.installed) - Number(one.installed)));
  const ids = new Set([...order, ...engines].map(({ id }) => id));
  const rows = [...ids].flatMap((id) => engines.find((row) => row.id === id) ?? []);
  return (
    <>
      <ul aria-label="Agents" className="mt-4 -mx-2 flex flex-col">
        {rows
          .filter(({ installCommand, installed }) => installed || installCommand)
          .map((row, place) => (
            <li key={row.id} className="flex h-11 items-center gap-2.5 rounded-control px-2 hover:bg-hover">
              <AgentGlyph id={row.id} label={row.label} />
              <span className="font-strong">{row.label}</span>
              <span className="min-w-0 flex-1 truncate text-read text-ink-3">{stateWords(row)}</span>
              <Button
                kind={place === 0 ? 'go' : 'line'}
                aria-label={`${row.installed ? 'Use' : 'Install'} ${row.label}`}
                busy={checking && agent === row.id}
                onClick={() => void (row.installed ? takeAgent(row.id) : installAgent(row.id))}
              >
                {row.installed ? 'Use' : 'Install'}
              </Button>
            </li>
          ))}
      </ul>
      <p className="mt-4 flex items-center gap-2 text-read text-ink-2">
        <span className="flex-1">Installed one yourself?</span>
        <Button busy={checking && !agent} onClick={() => void checkAgain()}>
          Look again
        </Button>
      </p>
    </>
  );
}

/**
 * The first match wins: a start error hides the sign-in state, and the version shows only when
 * neither applies.
 */
function stateWords({ installed, startError, state, version }: EngineRow): string {
  if (!installed) return '';
  if (startError) return 'does not start';
  return state === 'signed-out' ? 'not signed in' : (version ?? '');
}
