/*
 * Runs the whole sign-in and the listing of projects against a local HTTP server that plays both
 * the site's OAuth endpoints and its MCP tools. `signInWith` builds the code under test with a
 * function in place of the browser, and `back` sends that browser's answer to the loopback
 * address. The variables `consent`, `challenge` and `valid` are shared between server and tests: a
 * test changes them to make the site behave differently, and `afterEach` puts back the two that
 * tests assign.
 */
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { createSecretFile } from '@vantora/account/secrets/secretFile.ts';
import { createHash } from 'node:crypto';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { pageOfSite } from './remoteSite.ts';
import { createSiteSecrets } from './siteSecrets.ts';
import { createSiteSignIn } from './siteSignIn.ts';

/**
 * `signInWith` replaces `tools` with the local server's address, since its port is known only once
 * it listens.
 */
const site = { host: 'zozirirud.com', tools: '' };

// A bare host gets https put before it and spaces around a link are dropped. The hosts in the
// middle rows merely contain the site's name: one carries it as a prefix, the other as the user
// name before the @.
test.each([
  ['zozirirud.com/studio/ada', 'https://zozirirud.com/studio/ada'],
  [' https://app.zozirirud.com/p/1 ', 'https://app.zozirirud.com/p/1'],
  ['http://zozirirud.com/', undefined],
  ['https://zozirirud.com.elsewhere.test/', undefined],
  ['https://zozirirud.com@elsewhere.test/', undefined],
  ['file:///etc/passwd', undefined],
  ['', undefined],
])('the link %j leads to %s', (typed, page) => {
  expect(pageOfSite(site, typed)).toBe(page);
});

let folder: string;
let server: Server;
let address: string;
/** What the site sends people to, to sign in. */
let consent = 'https://zozirirud.com/authorize';
/**
 * Taken from the sign-in page when it is opened, and compared at `/token` with the hash of the
 * verifier.
 */
let challenge = '';
/**
 * The one token that `/mcp` accepts. Changing it after a sign-in makes the stored token stale.
 */
let valid = 'token-1';

/** The site: its tools, and the sign-in that they ask for. */
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'site-'));
  server = createServer((request, response) => {
    const json = (value: object, status = 200) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value));
    const answer = async () => {
      // Reading uses up the request's stream, which is why `/mcp` hands the parsed body on to the
      // transport.
      const body = request.method === 'POST' ? await text(request) : '';
      switch (request.url) {
        case '/.well-known/oauth-protected-resource/mcp':
          return json({ resource: `${address}/mcp`, authorization_servers: [address] });
        case '/.well-known/oauth-authorization-server':
          return json({
            ...{ issuer: address, authorization_endpoint: consent, token_endpoint: `${address}/token` },
            ...{ registration_endpoint: `${address}/register`, response_types_supported: ['code'] },
            code_challenge_methods_supported: ['S256'],
          });
        case '/register':
          return json({ ...(JSON.parse(body) as object), client_id: 'vantora-1' }, 201);
        case '/token': {
          const asked = new URLSearchParams(body);
          // The PKCE check: the SHA-256 of the verifier, in base64url, has to equal the challenge
          // that the sign-in page carried. A client that lost its verifier between the two steps
          // would get `invalid_grant`.
          const proof = createHash('sha256')
            .update(asked.get('code_verifier') ?? '')
            .digest('base64url');
          const isRight = asked.get('code') === 'code-1' && proof === challenge;
          return isRight
            ? json({ access_token: valid, token_type: 'bearer' })
            : json({ error: 'invalid_grant', error_description: 'no' }, 400);
        }
        case '/mcp': {
          // This 401 is what makes the client's transport begin to authorize.
          if (request.headers.authorization !== `Bearer ${valid}`) return json({}, 401);
          // Each request gets a server and transport of its own. With no session id generator the
          // transport is stateless, so nothing has to be carried over between requests.
          const mcp = new McpServer({ name: 'site', version: '1' });
          const told = (value: object) => async () => ({
            content: [{ type: 'text' as const, text: JSON.stringify(value) }],
          });
          const projects = [{ id: 7, title: 'Ferries', url: 'https://zozirirud.com/p/7', updated_at: '2026-12-01' }];
          mcp.registerTool('platform_list_projects', {}, told({ projects }));
          // Both recordings name "Ada" as plain text, and one names her as an object too, so the
          // expected `['Ada', 'Ben']` also shows that names are read in both forms and listed
          // once.
          const recordings = ['Ada', 'Ben'].map((name) => ({ project_id: 7, participants: [{ name }, 'Ada'] }));
          mcp.registerTool('platform_list_recordings', {}, told(recordings));
          const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
          await mcp.connect(transport);
          return transport.handleRequest(request, response, body ? JSON.parse(body) : undefined);
        }
        default:
          return json({}, 404);
      }
    };
    void answer();
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(async () => {
  // Connections that are still open would otherwise keep the server from finishing its close.
  server.closeAllConnections();
  server.close();
  consent = 'https://zozirirud.com/authorize';
  valid = 'token-1';
  await rm(folder, { recursive: true, force: true });
});

/**
 * Reversing the bytes is enough to tell whether the stored file went through `seal`: the token can
 * then no longer be found in it as written.
 */
const sealed = { isAvailable: async () => true, seal: async (words: string) => Buffer.from(words).reverse() };
const keychain = { ...sealed, open: async (bytes: Uint8Array) => Buffer.from(bytes).reverse().toString() };

function signInWith(browse: (page: URL) => Promise<unknown>) {
  const secrets = createSiteSecrets(createSecretFile(join(folder, 'zozirirud-mcp.bin'), keychain));
  // Does not wait for `browse`, whose requests are answered by the loopback server while the
  // sign-in goes on. The challenge has to be set first, because `browse` leads to the exchange at
  // `/token`.
  const open = async (page: string) => {
    challenge = new URL(page).searchParams.get('code_challenge')!;
    void browse(new URL(page));
  };
  return createSiteSignIn({ site: { ...site, tools: `${address}/mcp` }, secrets, open, waitMs: 5000 });
}

/**
 * `answer` is spread after `state`, so a test can put another state in place of the right one.
 */
const back = (page: URL, answer: Record<string, string>) => {
  const { redirect_uri: redirect, state } = Object.fromEntries(page.searchParams);
  return fetch(`${redirect}?${new URLSearchParams({ state: state!, ...answer })}`);
};

test('who signs in in their browser sees their projects, also after a new start; another window’s answer does not count', async () => {
  const answers: number[] = [];
  const signIn = signInWith(async (page) => {
    // The wrong state gets a 400 but must leave the waiting promise unsettled, or the right answer
    // after it would come too late.
    answers.push((await back(page, { state: 'another', code: 'stolen' })).status);
    answers.push((await back(page, { code: 'code-1' })).status);
  });
  await expect(signIn.projects()).rejects.toThrow('Connect Zozirirud first.');
  expect(await signIn.connect()).toBe(true);
  expect(answers).toEqual([400, 200]);

  // A second instance over the same file stands for a new start; it has to manage without opening
  // a browser.
  const later = signInWith(async () => expect.unreachable());
  expect(await later.isConnected()).toBe(true);
  expect(await later.projects()).toEqual([
    {
      ...{ id: '7', title: 'Ferries', link: 'https://zozirirud.com/p/7', updatedAt: '2026-12-01' },
      ...{ recordings: 2, participants: ['Ada', 'Ben'] },
    },
  ]);
  expect(await readFile(join(folder, 'zozirirud-mcp.bin'), 'utf8')).not.toContain('token-1');

  // The stored token now gets a 401, on which `projects` drops it; `isConnected` is false from
  // then on.
  valid = 'token-2';
  await expect(later.projects(), 'the site has ended the sign-in').rejects.toThrow('Connect Zozirirud first.');
  expect(await later.isConnected()).toBe(false);
});

test('a sign-in that was refused says why, and none is begun at an address that others can read', async () => {
  const refused = signInWith((page) => back(page, { error: 'access_denied' }));
  await expect(refused.connect()).rejects.toThrow('access_denied');
  // The refusal has to come before `open` is called, which the unreachable browser checks.
  consent = 'http://zozirirud.com/authorize';
  const open = signInWith(async () => expect.unreachable());
  await expect(open.connect()).rejects.toThrow("isn't https");
});
