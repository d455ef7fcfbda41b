/*
 * Checks how the text of an effect chain becomes nodes, and what is then played from them. Chains
 * are built by way of the parser, so a node written with a type alone arrives with its defaults
 * filled in. Later cases hand such chains to the functions that list the played nodes, find a
 * lane's range or insert a preset.
 */
import { expect, test } from 'vitest';
import { applyEffectPreset, normalizeEffectParams, parseChainFile, playedNodes } from './effectChain.ts';
import { automationTargetRange } from './targetRange.ts';

const chainOf = (...nodes: unknown[]) => parseChainFile(JSON.stringify({ version: 1, nodes }));

// The version is compared strictly, so the text "1" fails though the message shows the same digit.
// `constructor` fails because only a type table's own keys count.
test.each([
  ['{', /^Chain file is not valid JSON: /],
  ['null', 'Chain file must be a JSON object.'],
  ['{"version":"1"}', 'Unsupported chain version: 1'],
  ['{"version":1}', 'Chain file is missing a `nodes` array.'],
  ['{"version":1,"nodes":[{"type":"gain"},3]}', 'Node 1 is not an object.'],
  ['{"version":1,"nodes":[{"type":"constructor"}]}', 'Node 0 has unknown effect type: constructor'],
])('chain %s is refused', (text, message) => {
  expect(() => parseChainFile(text)).toThrow(message);
});

// Numbers in text are read and held in range, so 1e9 becomes 18. A blank would turn into 0 and is
// caught first; the slope must be a number, so '24' falls back to 12.
test.each([
  [
    { frequency: '120', q: 1e9, slope: 24, other: 1 },
    { frequency: 120, q: 18, slope: 24 },
  ],
  [
    { frequency: '  ', q: null, slope: '24' },
    { frequency: 80, q: 1, slope: 12 },
  ],
])('parameters %o are read as %o', (given, read) => {
  expect(normalizeEffectParams('highpass', given)).toEqual(read);
});

test('only false bypasses an effect, a steep filter is passed twice, and no lane moves its slope', () => {
  // The text 'false' is not the boolean, so this node still plays.
  const steep = { type: 'highpass', id: 'cut', enabled: 'false', params: { slope: 24 } };
  const chain = chainOf({ type: 'gain', enabled: false }, steep);
  expect(playedNodes(chain).map(({ type }) => type)).toEqual(['highpass', 'highpass']);
  expect(automationTargetRange('node:cut:slope', chain)).toBeNull();
  expect(automationTargetRange('node:cut:frequency', chain)).toMatchObject({
    label: 'High pass · Frequency',
    scale: 'log',
  });
});

test('a preset that is applied again takes the place that it had', () => {
  const preset = { id: 'warm', nodes: () => chainOf({ type: 'lowshelf' }).nodes };
  const chain = chainOf({ type: 'gain' }, { type: 'peaking', fromPreset: 'warm' }, { type: 'limiter' });
  expect(applyEffectPreset(chain, preset).nodes.map(({ type }) => type)).toEqual(['gain', 'lowshelf', 'limiter']);
});
