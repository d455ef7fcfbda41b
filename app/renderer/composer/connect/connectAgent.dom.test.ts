/*
 * Checks how connectAgent leads a request through installation, sign-in and the choice of a model,
 * using the real stores and a faked desktop bridge. Each test sets the engine list, starts a
 * request or opens the sheet, and then reads the connect store for the step reached. Requests run
 * on while the test acts, so polling is used to wait until they have arrived at a step. The stores
 * are shared by all tests, which is why the sheet is closed after each one.
 */
import type { EngineRow, SetupResult } from '@vantora/studio-contracts/agents/engineList.ts';
import { afterEach, expect, test } from 'vitest';
import { chooseEngine, useAgentChoice } from '../agents/agentChoice.ts';
import { fakeDesktop } from '../desktop.testkit.ts';
import { useModelAsk } from '../agents/modelAsk.ts';
import { agentForSend, closeConnect, installAgent, openConnect, signInAgent } from './connectAgent.ts';
import { useConnect } from './connectStore.ts';

// Closing resets the connect store, rejects a request that still waits and makes late answers from
// the finished test count for nothing.
afterEach(closeConnect);

const missing: EngineRow = {
  id: 'claude',
  label: 'Claude Code',
  state: 'not-installed',
  installed: false,
  runnable: false,
  selected: true,
};
/**
 * Installed and able to start, so signing in is the one thing it lacks. signsInByBrowser matters
 * to the guided test, where the sign-in begins by itself.
 */
const signedOut: EngineRow = {
  ...missing,
  state: 'signed-out',
  installed: true,
  runnable: true,
  signsInByBrowser: true,
};

/** A computer without an agent, whose installer ends so and leaves `after`. Answers the steps that were begun. */
function computer(ends: SetupResult | Error, after = missing) {
  const steps: string[] = [];
  // Subscribes to nothing and returns an empty unsubscribe, which connectAgent calls at the end.
  // No confirmation ever comes, so the step does not turn to 'installing' by itself.
  const listen = () => () => {};
  async function setup(step: string) {
    steps.push(step);
    if (ends instanceof Error) throw ends;
    return ends;
  }
  // The list changes once a setup has begun: `missing` before it, `after` from then on.
  const engines = async () => ({ rows: [steps.length > 0 ? after : missing] });
  fakeDesktop({ agent: { setup, engines, onSetupConfirmed: listen, onSetupSlow: listen } });
  useAgentChoice.setState({ engines: [missing] });
  return steps;
}

// The three ends are a cancelled installer, one that throws, and one that reports success while
// the agent is still not in place. The first two return to the choice, where the sheet had opened.
test.each([
  { ends: { ok: false, cancelled: true }, step: 'choose', says: undefined },
  { ends: new Error('No shell.'), step: 'choose', says: 'Claude Code could not be set up: No shell.' },
  { ends: { ok: true }, step: 'install-failed', says: 'It installed, but Vantora cannot find it yet.' },
])('two presses are one installation, and after "$says" it can be tried again', async ({ ends, says, step }) => {
  const steps = computer(ends);
  openConnect({ project: null });
  // The first call sets its flag before it awaits anything, so the second returns at once and a
  // single step is recorded.
  await Promise.all([installAgent('claude'), installAgent('claude')]);
  const state = useConnect.getState();
  expect([steps.length, state.step, state.failure?.message]).toEqual([1, step, says]);
  // Shows that the flag is cleared after each kind of end: this press reaches the installer and
  // makes two steps.
  await installAgent('claude');
  expect(steps).toHaveLength(2);
});

// The guide passed to agentForSend marks the sheet as guided, and that is what makes the sign-in
// follow the installation without a press.
test('Zibbo goes on from the installation to the sign-in, and takes the sheet along when it is called off', async () => {
  const [steps, guide] = [computer({ ok: true }, signedOut), new AbortController()];
  const ended = agentForSend(null, { id: 'g', signal: guide.signal }).catch((failure: unknown) => failure);
  await expect.poll(() => useConnect.getState().place).toBe('window');
  await installAgent('claude');
  // One step is the installation, the other the sign-in, whose setup has been called by the time
  // installAgent ends.
  expect(steps).toHaveLength(2);
  guide.abort('called off');
  // The abort closes the sheet, which rejects with SendCancelled, but the request ends with the
  // guide's own reason, as the signal is checked last.
  expect([await ended, useConnect.getState().place]).toEqual(['called off', 'closed']);
});

test('a request that has waited for the installation of another agent is led to its own', async () => {
  const another: EngineRow = { ...signedOut, id: 'codex', state: 'ready', selected: false };
  // Replaced by the resolver when setup is called, so the test decides when the installation ends.
  let end = (_result: SetupResult) => {};
  const setup = () => new Promise<SetupResult>((resolve) => (end = resolve));
  const engines = async () => ({ rows: [signedOut, another] });
  const listen = () => () => {};
  fakeDesktop({ agent: { setup, engines, cancelSetup() {}, onSetupConfirmed: listen, onSetupSlow: listen } });
  useAgentChoice.setState({ engines: [signedOut] });
  // keepsChoice leaves claude as the selected agent after codex is installed, so the request still
  // needs claude.
  openConnect({ project: null, agent: 'codex', step: 'install', keepsChoice: true });
  const installed = installAgent('codex');
  // Set by hand, because the fake never confirms a setup. Without this step the request would open
  // its own sheet instead of joining the installation.
  useConnect.setState({ step: 'installing' });
  // The request is still waiting when the test ends and is rejected by the closing; the empty
  // catch keeps that from counting as an unhandled rejection.
  agentForSend(null).catch(() => {});
  // The request must have joined before the installation ends, or the second look at its own agent
  // would not be what is tested.
  await expect.poll(() => useConnect.getState().forSend).toBe(true);
  end({ ok: true });
  await installed;
  await expect.poll(() => useConnect.getState()).toMatchObject({ agent: 'claude', step: 'sign-in', forSend: true });
});

test('a second press leaves standing why the sign-in failed', async () => {
  fakeDesktop({ agent: { engines: async () => ({ rows: [signedOut] }) } });
  useAgentChoice.setState({ engines: [signedOut] });
  agentForSend('/film').catch(() => {});
  await expect.poll(() => useConnect.getState().step).toBe('sign-in');
  // Same project, same agent, and 'sign-in-failed' counts as the step 'sign-in': the second press
  // finds its question already asked and does not open the sheet anew.
  useConnect.setState({ step: 'sign-in-failed', failure: { message: 'The page was closed.' } });
  const again = agentForSend('/film').catch((failure: Error) => failure.name);
  // Gives the second request time to read the agents and reach its decision before the message is
  // checked.
  await new Promise(setImmediate);
  expect(useConnect.getState().failure?.message).toBe('The page was closed.');
  closeConnect();
  expect(await again).toBe('SendCancelled');
});

test('a model that the account of a sign-in does not have is asked about before the held request goes', async () => {
  // Signing in flips this, and the engine list then reports the agent as ready.
  let isIn = false;
  const listen = () => () => {};
  const setup = async () => ((isIn = true), { ok: true });
  const engines = async () => ({ rows: [isIn ? { ...signedOut, state: 'ready' } : signedOut] });
  const models = async () => [{ id: 'new', name: 'New', isDefault: true, effortOptions: [] }];
  const chooseEngine = async () => {};
  fakeDesktop({ agent: { setup, engines, models, chooseEngine, onSetupConfirmed: listen, onSetupSlow: listen } });
  const pick = { model: 'old' };
  const old = { id: 'old', name: 'Old', isDefault: true, effortOptions: [] };
  // Before the sign-in the picked model 'old' is in the known list. Afterwards the bridge offers
  // just 'new', so the pick is gone.
  useAgentChoice.setState({ engines: [signedOut], models: { claude: [old] }, picks: { claude: pick } });
  const ended = agentForSend(null).then(
    () => 'goes',
    () => 'stays',
  );
  await expect.poll(() => useConnect.getState().place).toBe('window');
  await signInAgent('claude');
  await expect.poll(() => useModelAsk.getState().note).toContain('“old”');
  // Takes the question away without another model being picked, so the held request is rejected
  // and does not go.
  useModelAsk.setState({ note: null });
  expect(await ended).toBe('stays');
});

test('an agent that is chosen in the place of a model that is gone is signed in to before the held request goes', async () => {
  const [claude, codex]: EngineRow[] = [
    { ...signedOut, state: 'ready' },
    { ...signedOut, id: 'codex', selected: false },
  ];
  // The faked chooseEngine writes this and the list derives `selected` from it, so the choice
  // survives the next reading of the agents.
  let chosen = 'claude';
  const engines = async () => ({ rows: [claude!, codex!].map((row) => ({ ...row, selected: row.id === chosen })) });
  const models = async () => [];
  fakeDesktop({ agent: { engines, models, chooseEngine: async (id: string) => void (chosen = id) } });
  const known = { id: 'new', name: 'New', isDefault: true, effortOptions: [] };
  const picks = { claude: { model: 'old' } };
  // claude is ready but its pick 'old' is not among its models, so the request skips the sheet and
  // goes straight to the question about the model.
  useAgentChoice.setState({ engines: [claude!, codex!], known: true, models: { claude: [known] }, picks });
  agentForSend(null).catch(() => {});
  await expect.poll(() => useModelAsk.getState().note).toContain('“old”');
  void chooseEngine('codex', null, 'home');
  useModelAsk.setState({ note: null });
  // Answering the question is not enough: agentForSend checks again in its loop, finds codex
  // signed out and opens the sheet for it.
  await expect.poll(() => useConnect.getState()).toMatchObject({ agent: 'codex', step: 'sign-in', forSend: true });
});
