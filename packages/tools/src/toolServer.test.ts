/*
 * Connects a real MCP client to `answerToolRequest` within one process: the client's `fetch` is
 * replaced by a direct call, so no port is opened. Listing, renaming and refusing tools are thus
 * seen as a client sees them. Two further tests cover which tools are offered when their source
 * fails, and which token belongs to which run.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { expect, test } from 'vitest';
import { z } from 'zod';
import { createRunRights } from '@vantora/runs/runRights.ts';
import { offerOf } from './offer.ts';
import { tool } from './tool.ts';
import { answerToolRequest, type ToolServerParts } from './toolServer.ts';

/**
 * The text in `teaches` names the tool itself, so a renamed tool shows whether its description was
 * renamed with it.
 */
const tools = [
  tool({
    name: 'film.cut',
    teaches: 'Cut, then look with film.cut again.',
    input: { file: z.string(), duration: z.number().default(1) },
    async use({ file, duration }, { project }) {
      if (file === 'gone') throw new Refusal('There is no such file.');
      return { project, file, duration };
    },
  }),
];

/**
 * What a test gives in `parts` comes last and wins over the defaults. Each request gets a server
 * of its own, so nothing can be remembered between the handshake and a later call.
 */
async function connect(parts: Partial<ToolServerParts>) {
  const answer = (request: Request) =>
    answerToolRequest(request, {
      name: 'app',
      instructions: 'Take film.cut.',
      tools,
      call: { project: '/films/one' },
      ...parts,
    });
  const client = new Client({ name: 'test', version: '1' });
  await client.connect(
    new StreamableHTTPClientTransport(new URL('http://app.test/mcp'), {
      fetch: (url, init) => answer(new Request(url, init)),
    }),
  );
  return client;
}

test.each([
  { form: 'one JSON text', streams: false, underscores: false, name: 'film.cut' },
  { form: 'a stream of events', streams: true, underscores: true, name: 'film_cut' },
])('tools are listed and called, answered in $form', async ({ name, ...form }) => {
  const client = await connect(form);
  expect(client.getInstructions()).toBe(`Take ${name}.`);
  const { tools: listed } = await client.listTools();
  expect(listed.map((one) => [one.name, one.description])).toEqual([[name, `Cut, then look with ${name} again.`]]);
  // An answer without `isError` counts as a success, and the first part's text is enough, since
  // this tool answers in one part.
  const say = async (input: Record<string, unknown>) => {
    const { content, isError } = await client.callTool({ name, arguments: input });
    return [(content as { text: string }[])[0]!.text, isError ?? false];
  };
  // The duration was not given; the schema's default of 1 is filled in before `use` runs. The
  // project comes from the call, not from the agent's input.
  expect(await say({ file: 'a.mp4' })).toEqual(['{"project":"/films/one","file":"a.mp4","duration":1}', false]);
  // A refusal is an ordinary answer marked as an error, so `callTool` resolves and the agent can
  // read the sentence.
  expect(await say({ file: 'gone' })).toEqual(['There is no such file.', true]);
  // `path` is a known other name for `file`. The pattern is left open at its end, as the missing
  // `file` may be reported too. The message keeps the dotted name even where underscores are used.
  expect(await say({ path: 'a.mp4' })).toEqual([
    expect.stringMatching(/^Invalid arguments: path is not an input of film.cut; did you mean file\?/),
    true,
  ]);
  // With ten letters, up to three changes would count as a near miss; "brightness" is further than
  // that from both inputs, so they are listed instead.
  expect(await say({ file: 'a.mp4', brightness: 1 })).toEqual([
    'Invalid arguments: brightness is not an input of film.cut; its inputs are file, duration',
    true,
  ]);
  await client.close();
});

test('tools whose source fails are not listed, and no guide says that the run lacks them', async () => {
  const isOffered = async () => Promise.reject(new Error('The account does not answer.'));
  const offer = await offerOf([{ isOffered, tools }], { project: '/films/one' });
  // A failing source puts its tools among the unsure ones, which keeps them apart from tools that
  // are plainly not offered.
  expect([offer.tools, offer.unsure]).toEqual([[], tools]);
});

test('a token opens the tools of its own agent process, as long as that lives', () => {
  const rights = createRunRights(() => 'http://127.0.0.1:1/');
  const run = { engine: 'claude', projectPath: '/films/one' };
  // Both runs have the same project, so only the key and the token can tell them apart.
  const [one, two] = [rights.open('one', run), rights.open('two', run)];
  const proved = (key: string, header: string) => rights.proved(key, header)?.key;
  expect(proved('one', `Bearer ${one.token}`)).toBe('one');
  // Refused in turn: the other run's token, a lower-case scheme, a doubled space, a token without
  // its scheme, and no header text.
  for (const header of [`Bearer ${two.token}`, `bearer ${one.token}`, `Bearer  ${one.token}`, one.token, ''])
    expect(proved('one', header)).toBeUndefined();
  rights.close('one');
  expect(proved('one', `Bearer ${one.token}`)).toBeUndefined();
});
