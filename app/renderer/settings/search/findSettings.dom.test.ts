/*
 * Checks which hits a query gives and in what order; a section is written as its label and a
 * setting as its key, indented where it stands under its section.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findSettings } from './findSettings.ts';

// The table asks with `in` whether the bridge has a method. Empty objects answer no, where a
// missing object would throw.
beforeEach(() => void vi.stubGlobal('desktop', { agent: {}, projects: {} }));
afterEach(() => void vi.unstubAllGlobals());

test.each([
  { query: '   ', found: [] },
  { query: 'nothing like it', found: [] },
  { query: 'shortcuts', found: ['Shortcuts'] },
  { query: 'ACCENT agent', found: ['accent'] },
  { query: 'agents', found: ['Agents', '  agentList', '  agentAccess'] },
  // Its row is missing in a browser tab.
  { query: 'at your cost', found: [] },
])('$query finds $found', ({ query, found }) => {
  const hits = findSettings(query).map((hit) =>
    hit.kind === 'section' ? hit.section.label : `${hit.under ? '  ' : ''}${hit.key}`,
  );
  expect(hits).toEqual(found);
});
