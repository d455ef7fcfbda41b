/*
 * Calls the podcast tools by name through `callTool` and matches both what reached the work behind
 * them and what the agent reads. Each call builds the families anew over functions that only note
 * their arguments, so no episode or project folder is needed. Most cases are rows of one table
 * that pair an input with a pattern for the resulting text.
 */
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { turnWrites } from '@vantora/studio-server/files/turnWrites.ts';
import { expect, test } from 'vitest';
import { callTool } from '../callTool.ts';
import { buildPodcastFamilies } from './podcastTools.ts';

/**
 * Fourteen entries are two more than the search is expected to list, so m12 must not appear. Only
 * the first has another mechanic, which makes 'split' a search with one hit.
 */
const moments: Moment[] = Array.from({ length: 14 }, (_, at) => ({
  id: `m${at}`,
  mechanic: at ? 'Numbers that count up' : 'A split',
  role: 'number',
  x: { url: 'https://x.com/ada', handle: 'ada' },
}));

async function use(name: string, input: object, known = moments): Promise<string> {
  const done: unknown[] = [];
  // The project is left out of the notes, so a pattern can begin with the tool's own arguments.
  const note = async (_project: string, ...asked: unknown[]) => {
    done.push(asked);
    return { id: 'clip-1', file: 'clips/clip-1.html', asked };
  };
  const work = { addClip: note, adjustClip: note, captionLooks: note } as never;
  const graphics = { moments: async () => known } as never;
  const tools = buildPodcastFamilies({ writes: turnWrites, graphics, work }).flatMap((family) => family.tools);
  const call = { project: '/nowhere', signal: new AbortController().signal };
  const { content } = await callTool(
    tools.find((tool) => tool.name === name)!,
    input,
    call,
  );
  // Noted calls come first and the answer last, so a pattern starting with `[[` proves that the
  // work was reached. JSON writes undefined in a list as null, which is how a range that was left
  // out appears.
  return JSON.stringify([...done, content]);
}

/**
 * The same words must answer both too many and too few ways of naming a range.
 */
const neither = /not both and not neither/;
// The rows include edges: a start of 0 counts as given, a title is trimmed, and speaker 7 is
// accepted where 8 is not.
test.each([
  { tool: 'cutVerticalClip', input: { start: 1, end: 9, startQuote: 'so' }, says: neither },
  { tool: 'cutVerticalClip', input: { title: 'A boat' }, says: neither },
  { tool: 'cutVerticalClip', input: { start: 1 }, says: /Give both start and end\./ },
  { tool: 'cutVerticalClip', input: { endQuote: 'so' }, says: /Give both startQuote and endQuote\./ },
  {
    tool: 'cutVerticalClip',
    input: { start: 0, end: 9, title: ' A boat ' },
    says: /^\[\[\{"start":0,"end":9\},\{"title":"A boat"\}\]/,
  },
  {
    tool: 'adjustClipRange',
    input: { id: 'clip-1', title: 'A boat' },
    says: /^\[\["clip-1",null,\{"title":"A boat"\}\]/,
  },
  { tool: 'adjustClipRange', input: { id: 'clip-1' }, says: /a new range, a title or a description/ },
  { tool: 'styleSpeakerCaptions', input: { speaker: 8, style: null }, says: /Invalid arguments/ },
  { tool: 'styleSpeakerCaptions', input: { speaker: 7, style: null }, says: /^\[\[7,\{"style":null\}\]/ },
  { tool: 'findMoments', input: {}, says: /m0.*m11(?!.*m12)/ },
  { tool: 'findMoments', input: { mechanic: 'split' }, says: /"credit\\":\\"@ada/ },
  { tool: 'findMoments', input: { mechanic: 'fold' }, says: /ask with fewer words/ },
])('podcast.$tool $input', async ({ input, says, tool }) => {
  expect(await use(`podcast.${tool}`, input)).toMatch(says);
});

test('without its list no Moment is offered', async () => {
  // An empty list must read as one that could not be reached, not as a search without hits.
  expect(await use('podcast.findMoments', {}, [])).toContain('could not be reached just now');
});
