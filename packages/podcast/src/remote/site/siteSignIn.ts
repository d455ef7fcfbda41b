/*
 * Signs the person in to the site with OAuth through their own browser, and lists their projects
 * over MCP with the tokens this leaves behind. `connect` runs `signIn`, which waits on the
 * loopback server for the browser's answer; `projects` uses the stored tokens and never opens a
 * browser. Both give the MCP client an auth provider that reads and writes `secrets`, so the
 * sign-in outlasts the process as far as it could be stored. The sign-in under way is shared
 * through `under`, so that a new one, `cancel` or `disconnect` can abort it.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { type OAuthClientProvider, UnauthorizedError } from '@modelcontextprotocol/sdk/client/auth.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { OAuthClientInformationFull } from '@modelcontextprotocol/sdk/shared/auth.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { RecordedProject } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { request } from '@vantora/system/http/request.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { openAnswerServer } from './answerServer.ts';
import { listIn, readProjects } from './readProjects.ts';
import type { RemoteSite } from './remoteSite.ts';
import type { SiteSecrets } from './siteSecrets.ts';

interface SignInParts {
  site: RemoteSite;
  secrets: SiteSecrets;
  /** Hands an address to the person's browser. */
  open: (address: string) => Promise<unknown>;
  waitMs?: number;
}

const usualWaitMs = 5 * 60_000;
/**
 * Bounds `listWith`, so a site that keeps sending a cursor cannot keep it going: what lies after
 * the twentieth page is not fetched.
 */
const mostPages = 20;
const connectFirst = 'Connect Zozirirud first.';

/** The person's sign-in to the site on which they record, and what they have there. */
export function createSiteSignIn({ open, secrets, site, waitMs = usualWaitMs }: SignInParts) {
  // The controller of the latest `connect` still running, if there is one.
  let under: AbortController | undefined;

  /** `redirect`: where the site sends the browser back to, for which this app is known there. */
  function provider(redirect: string, state: string, ask: (address: URL) => Promise<void>): OAuthClientProvider {
    // Kept in memory only, so the code must be exchanged through the same provider that began the
    // sign-in.
    let verifier = '';
    return {
      redirectUrl: redirect,
      clientMetadata: {
        client_name: CHANNEL.name,
        redirect_uris: [redirect],
        grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'],
        token_endpoint_auth_method: 'none',
      },
      state: () => state,
      async clientInformation() {
        const { clientInformation: known } = await secrets.read();
        // The loopback port is chosen anew for each sign-in, so a registration made for another
        // address does not fit and the client registers again. `projects` passes the stored
        // address and so finds its registration.
        return known?.redirect_uris?.includes(redirect) ? known : undefined;
      },
      // The address goes first so that an answer with its own `redirect_uris` wins, while one
      // without them can still be matched later.
      saveClientInformation: (known) =>
        secrets.change({ clientInformation: { redirect_uris: [redirect], ...known } as OAuthClientInformationFull }),
      tokens: async () => (await secrets.read()).tokens,
      saveTokens: (tokens) => secrets.change({ tokens }),
      saveCodeVerifier: (made) => void (verifier = made),
      codeVerifier: () => verifier,
      redirectToAuthorization: ask,
      // Setting a field to undefined removes it from the file, because `JSON.stringify` leaves it
      // out; the other field stays.
      async invalidateCredentials(what) {
        if (what === 'all') await secrets.clear();
        else if (what === 'client') await secrets.change({ clientInformation: undefined });
        else if (what === 'tokens') await secrets.change({ tokens: undefined });
      },
    };
  }

  const transportFor = (authProvider: OAuthClientProvider) =>
    new StreamableHTTPClientTransport(new URL(site.tools), { authProvider, fetch: send });

  // Closes the client, and its transport with it, however `work` ends. A transport therefore
  // serves one call of this.
  async function withClient<Answer>(
    transport: StreamableHTTPClientTransport,
    work: (client: Client) => Promise<Answer>,
  ): Promise<Answer> {
    const client = new Client({ name: CHANNEL.name, version: '1' }, { jsonSchemaValidator });
    try {
      await client.connect(transport as Transport);
      return await work(client);
    } finally {
      await client.close();
    }
  }

  async function signIn(signal: AbortSignal): Promise<void> {
    const state = randomBytes(24).toString('base64url');
    // Has to listen before the provider is made, since the port is part of the redirect address.
    const answers = await openAnswerServer(state);
    try {
      const mine = provider(answers.address, state, async (address) => {
        // An attempt aborted in the meantime must not open a page any more.
        signal.throwIfAborted();
        if (address.protocol !== 'https:') throw new Refusal("Zozirirud sent a sign-in address that isn't https.");
        await open(address.href);
      });
      const first = transportFor(mine);
      // Tokens that still work end the sign-in here without a browser. Otherwise the transport has
      // the provider open the sign-in page and then throws `UnauthorizedError`, the one failure
      // that means waiting for an answer.
      const isIn = await withClient(first, async () => true).catch((failure: unknown) => {
        if (failure instanceof UnauthorizedError) return false;
        throw failure;
      });
      if (isIn) return;
      // Stops the timer once the race is decided. An abort of `signal` also rejects `late`, which
      // ends the waiting when the person cancels.
      const over = new AbortController();
      const late = wait(waitMs, undefined, { signal: AbortSignal.any([signal, over.signal]), ref: false }).then(() => {
        throw new Refusal('Zozirirud sign-in timed out.');
      });
      const code = await Promise.race([answers.code, late]).finally(() => over.abort());
      // Exchanges the code, with the verifier in `mine`, for tokens that the provider saves.
      // Connecting once more on a new transport then checks that the site accepts them.
      await first.finishAuth(code);
      await withClient(transportFor(mine), async () => undefined);
    } finally {
      answers.close();
    }
  }

  /** All that a tool lists, page by page. */
  async function listWith(client: Client, tool: string) {
    const all = [];
    let cursor: unknown;
    for (let page = 0; page < mostPages; page++) {
      const answer = await client.callTool({ name: tool, arguments: cursor ? { cursor } : {} });
      const [said] = answer.content as { text?: string }[];
      if (answer.isError) throw new Refusal(said?.text || 'Zozirirud did not tell what you have recorded.');
      // Structured content goes before text; an answer with neither counts as an empty list.
      const told = (answer.structuredContent ?? JSON.parse(said?.text ?? '[]')) as Record<string, unknown>;
      all.push(...listIn(told));
      // A bare array has no cursor, so such an answer is taken as the only page.
      cursor = told.nextCursor ?? told.next_cursor;
      if (!cursor) break;
    }
    return all;
  }

  return {
    // Looks only at what is stored. Tokens that the site has ended still count until a call finds
    // out.
    isConnected: async (): Promise<boolean> => (await secrets.read()).tokens !== undefined,

    /**
     * Answers whether the person has signed in. Who begins anew has closed the page of the time before: that one ends without a
     * word.
     */
    async connect(): Promise<boolean> {
      under?.abort();
      const mine = (under = new AbortController());
      try {
        await signIn(mine.signal);
        return true;
      } catch (failure) {
        // Asks this attempt's own signal, since `under` may already belong to a newer one.
        if (!mine.signal.aborted) throw failure;
        return false;
      } finally {
        // A newer attempt may have taken the place; clearing it then would leave that one beyond
        // the reach of `cancel`.
        if (under === mine) under = undefined;
      }
    },
    cancel: (): void => under?.abort(),
    async disconnect(): Promise<void> {
      under?.abort();
      await secrets.clear();
    },

    async projects(): Promise<RecordedProject[]> {
      const { clientInformation, tokens } = await secrets.read();
      const redirect = clientInformation?.redirect_uris?.[0];
      if (!tokens || !redirect) throw new Refusal(connectFirst);
      // Reached when the stored tokens no longer do: instead of opening a page it forgets them and
      // asks the person to connect.
      const mine = provider(redirect, '', async () => {
        await secrets.change({ tokens: undefined }); // the site takes them no more
        throw new Refusal(connectFirst);
      });
      return withClient(transportFor(mine), async (client) => {
        // Recordings only add detail, so their failure is noted and the projects are still shown.
        // A failure to list projects fails the whole call.
        const [projects, recordings] = await Promise.all([
          listWith(client, 'platform_list_projects'),
          listWith(client, 'platform_list_recordings').catch((failure: unknown) => {
            noteError(failure, 'remoteRecordings');
            return [];
          }),
        ]);
        return readProjects(site, projects, recordings);
      });
    },
  };
}

/** Nothing that the site sends is taken on trust: `readProjects` reads it. */
const jsonSchemaValidator = {
  getValidator: () => (input: unknown) => ({ valid: true as const, data: input as never, errorMessage: undefined }),
};

/** The client of tools looks for answers of the platform's own kind. */
async function send(address: string | URL, init: RequestInit = {}): Promise<Response> {
  const answer = await request(address, init as Parameters<typeof request>[1]);
  const { headers, status, statusText } = answer;
  // The `Response` constructor throws when one of these statuses comes with a body, even an empty
  // one.
  const body = [204, 205, 304].includes(status) ? null : (answer.body as ReadableStream<Uint8Array> | null);
  return new Response(body as BodyInit | null, { status, statusText, headers: [...headers] as [string, string][] });
}
