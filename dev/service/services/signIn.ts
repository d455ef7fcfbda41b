/*
 * Signs a person in through the browser and hands the app its tokens. The login page is shown once
 * the request is complete and, with a loopback port, carries a proof that went through the app's
 * own server. Choosing an account makes a short-lived code tied to the client, redirect and
 * challenge of the link, and the token route exchanges it once for a grant. Codes and the proof
 * key live in memory, so a restart ends sign-ins that are under way.
 */
import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { Context } from 'hono';
import { type Account, secret } from '../accounts.ts';
import type { House } from '../house.ts';
import { accountPage, messagePage } from '../signInPages.ts';

/**
 * Two minutes, for codes as well as proofs.
 */
const codeMs = 2 * 60_000;
const proofKey = randomBytes(32);

/**
 * What the login link asked with, kept so that the token request can be held against it.
 */
interface Code {
  account: Account;
  clientId: string;
  redirect: string;
  challenge: string;
  endsAt: number;
}

/** OAuth 2 with PKCE (S256). The code goes back over the app's loopback server, or as a link that opens the app. */
export function install({ app, accounts }: House): void {
  const codes = new Map<string, Code>();

  app.get('/api/auth/login', (context) => {
    const link = new URL(context.req.url);
    const port = loopbackPort(link);
    const asked = (name: string) => link.searchParams.get(name) ?? '';
    // A SHA-256 digest has 32 bytes, which are 43 characters in base64url without padding.
    if (!asked('client_id') || !asked('state') || !/^[\w-]{43}$/.test(asked('code_challenge')))
      return context.html(messagePage('This sign-in link is not complete.'), 400);

    // Only the app that made the link can vouch for it: its loopback server adds the proof.
    if (port && !isProof(asked('loopback_proof'), asked('state'))) {
      const query = new URLSearchParams({ state: asked('state'), proof: makeProof(asked('state')) });
      return context.redirect(`http://127.0.0.1:${port}/confirm?${query}`);
    }
    // The form gets the full query, because the POST reads the state, the proof and the code's
    // details from its address.
    return context.html(accountPage(accounts.people, link.pathname + link.search));
  });

  app.post('/api/auth/login', async (context) => {
    // Another site's page must not press the button for the person.
    const origin = context.req.header('origin');
    const link = new URL(context.req.url);
    if (origin && origin !== link.origin && origin !== 'null') return context.text('Refused.', 403);

    const port = loopbackPort(link);
    const state = link.searchParams.get('state') ?? '';
    // Checked again, since a POST can arrive without the page having been shown, or after the
    // proof has run out.
    if (port && !isProof(link.searchParams.get('loopback_proof') ?? '', state))
      return context.html(messagePage('This sign-in was not confirmed by the app.'), 400);

    const person = accounts.find(String((await context.req.parseBody()).account));
    const hint = link.searchParams.get('workspace_hint');
    // The hint counts only if the person belongs to that space; otherwise their own current one is
    // taken.
    const space = person?.spaces.find(({ space_id }) => space_id === hint) ?? person?.space;
    // A copy, so that choosing a space for this sign-in leaves the stored account as it is.
    const chosen = person && space && { ...person, space };
    const answer = new URLSearchParams({
      ...(chosen ? { code: makeCode(chosen, link) } : { error: 'access_denied' }),
      state,
      client_id: link.searchParams.get('client_id') ?? '',
      redirect_uri: link.searchParams.get('redirect_uri') ?? '',
    });
    return context.redirect(port ? `http://127.0.0.1:${port}/callback?${answer}` : `/api/auth/callback?${answer}`);
  });

  app.get('/api/auth/callback', (context) =>
    context.redirect(`${CHANNEL.linkSchemes[0]}://callback${new URL(context.req.url).search}`),
  );

  app.post('/v1/oauth/token', async (context) => {
    const form = await readForm(context);
    if (form.grant_type === 'refresh_token') {
      const account = accounts.spend(form.refresh_token ?? '');
      return account ? context.json(accounts.grant(account)) : context.json({ error: 'invalid_grant' }, 400);
    }
    if (form.grant_type !== 'authorization_code') return context.json({ error: 'unsupported_grant_type' }, 400);

    const code = codes.get(form.code ?? '');
    // Deleted before it is checked, so a code is good for one attempt, even a failed one.
    codes.delete(form.code ?? '');
    // Only who made the challenge knows the verifier that hashes to it, so a code alone does not
    // get a grant.
    const challenge = createHash('sha256')
      .update(form.code_verifier ?? '')
      .digest('base64url');
    const fits =
      code &&
      code.endsAt > Date.now() &&
      code.clientId === form.client_id &&
      code.redirect === form.redirect_uri &&
      code.challenge === challenge;
    return fits ? context.json(accounts.grant(code.account)) : context.json({ error: 'invalid_grant' }, 400);
  });

  app.post('/v1/oauth/revoke', async (context) => {
    accounts.revoke((await readForm(context)).token ?? '');
    return context.body(null, 200);
  });

  function makeCode(account: Account, { searchParams }: URL): string {
    const code = secret();
    codes.set(code, {
      account,
      clientId: searchParams.get('client_id') ?? '',
      redirect: searchParams.get('redirect_uri') ?? '',
      challenge: searchParams.get('code_challenge') ?? '',
      endsAt: Date.now() + codeMs,
    });
    return code;
  }
}

/**
 * A missing port becomes 0 through `Number(null)` and so undefined, which means the way back is a
 * link and not the loopback server.
 */
function loopbackPort({ searchParams }: URL): number | undefined {
  const port = Number(searchParams.get('loopback_port'));
  return Number.isInteger(port) && port > 0 && port < 65_536 ? port : undefined;
}

/** Time, a point, and 43 characters that only this service can make for the state. */
function makeProof(state: string, at = Date.now()): string {
  // The time stands in the open and is also part of the signed text, so changing it spoils the
  // proof.
  return `${at}.${createHmac('sha256', proofKey).update(`${at} ${state}`).digest('base64url')}`;
}

function isProof(proof: string, state: string): boolean {
  const at = Number(proof.split('.')[0]);
  // Written as a negation so that NaN, from a proof that does not begin with a number, is refused
  // too. An empty proof gives time 0 and is long out of date.
  if (!(Date.now() - at < codeMs)) return false;
  const [given, right] = [Buffer.from(proof), Buffer.from(makeProof(state, at))];
  // `timingSafeEqual` throws on buffers of different length, so the lengths are compared first.
  return given.length === right.length && timingSafeEqual(given, right);
}

/**
 * Of a field that is sent twice, the last value counts.
 */
async function readForm(context: Context): Promise<Record<string, string | undefined>> {
  return Object.fromEntries(new URLSearchParams(await context.req.text()));
}
