import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { expect, test, vi } from 'vitest';
import { useAgentChoice } from './agentChoice.ts';

test('a new page shows the agent of last time at once, without its account, and decides nothing on it', async () => {
  const row = (id: string, more: Partial<EngineRow>): EngineRow => {
    return { id, label: id, state: 'ready', installed: true, runnable: true, selected: false, ...more };
  };
  const engines = [row('claude', {}), row('codex', { selected: true, plan: 'Plan of Mara', lastRunSignedOut: true })];
  useAgentChoice.setState({ engines, known: true });

  vi.resetModules();
  const next = await import('./agentChoice.ts');
  const choice = next.useAgentChoice.getState();
  expect([next.engineInUse(choice, '/film')?.id, choice.known]).toEqual(['codex', false]);
  expect(JSON.stringify(choice)).not.toMatch(/Mara|SignedOut/);
});
