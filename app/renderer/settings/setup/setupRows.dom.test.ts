/*
 * Checks which setup rows call on the person and what agent rows say, by giving `setupRows` plain
 * facts, with no rendering. Each case starts from the same quiet facts and changes just what it is
 * about.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { expect, test } from 'vitest';
import { setupRows } from './setupRows.ts';

/**
 * `installed` and `runnable` follow from the state, so a case cannot contradict itself:
 * "not-installed" makes both false, any other state makes both true.
 */
const agent = (id: string, state: EngineRow['state']): EngineRow => {
  const installed = state !== 'not-installed';
  return { id, label: id, state, installed, runnable: installed, selected: false, signsInByBrowser: true };
};
/**
 * Nothing in here needs the person. Undefined notices and guide give no rows, while the rows for
 * folders and chat apps are still there.
 */
const facts = {
  notices: undefined,
  guide: undefined,
  agents: [],
  access: 'auto',
  foldersSearched: true,
  chatApps: 0,
} as const;

// Claude is called for just while no agent is ready and its own check has ended: signed out beside
// a missing Codex it is needed, beside a ready Codex it is not. Refused notices are needed
// whatever the agents are.
test.each([
  {
    why: 'Claude is not signed in',
    agents: [agent('claude', 'signed-out'), agent('codex', 'not-installed')],
    needs: ['claude'],
  },
  { why: 'another agent is ready', agents: [agent('claude', 'not-installed'), agent('codex', 'ready')], needs: [] },
  { why: 'agents are still being asked', agents: [agent('claude', 'checking')], needs: [] },
  { why: 'notices are refused', notices: 'refused' as const, needs: ['notifications'] },
])('what needs the person when $why', ({ needs, why: _why, ...more }) => {
  const rows = setupRows({ ...facts, ...more });
  expect(rows.filter((row) => row.needs).map(({ id }) => id)).toEqual(needs);
});

test('an agent whose sign-in could not be checked is not called on', () => {
  // The agent's row is the first, because the facts give neither a notice row nor a guide row
  // before it.
  const row = setupRows({ ...facts, agents: [agent('codex', 'could-not-check')] })[0];
  expect(row).toMatchObject({ label: 'Check again', needs: false });
  // `isOn` is left out of such a row, not set to false.
  expect(row?.isOn).toBeUndefined();
});

test('an agent that always has full access does not claim to be kept to its project', () => {
  const agents = [agent('codex', 'ready'), { ...agent('copilot', 'ready'), needsFullAccess: true as const }];
  // Without version, plan and access label the line of the second agent is empty.
  // `arrayContaining` lets the lines of the folder and chat rows stand beside the two expected
  // ones.
  expect(setupRows({ ...facts, agents }).map(({ line }) => line)).toEqual(expect.arrayContaining(['Auto', '']));
});
