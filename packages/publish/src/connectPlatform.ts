/*
 * Links a publishing platform to the person's account by a round trip through the browser. An
 * attempt opens a loopback, has the service build the consent address, sends the browser there,
 * and trades the ticket that comes back for the connection. `under` holds the one attempt that may
 * run; callers for the same platform share its answer, and `cancel` stops it through its signal.
 * The consent check at the end decides which addresses the browser may be sent to.
 */
import type { PublishFailure, PublishPlatform } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { createHash, randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { failed, orFailure, type PublishClient } from './publishClient.ts';
import { openPublishLoopback, type PublishLoopback } from './publishLoopback.ts';

/**
 * `timedOut` is set only when the wait ran out; a refusal or a cancel gives plain `connected:
 * false`.
 */
type Connected = { connected: boolean; timedOut?: true };

export interface ConnectParts {
  client: () => Promise<PublishClient>;
  openExternal: (address: string) => Promise<unknown>;
  /** Whether the person may be led there to say yes. */
  mayAskAt: (platform: PublishPlatform, address: string) => boolean;
  /** The browser has done its part. */
  onBack: () => void;
  count: (event: 'desktop_publish_connect_started' | 'desktop_publish_connected') => void;
  waitMs?: number;
}

const usualWaitMs = 5 * 60_000;

/** Connects one platform at a time, by way of the person's browser. */
export function createConnecting({
  client,
  count,
  mayAskAt,
  onBack,
  openExternal,
  waitMs = usualWaitMs,
}: ConnectParts) {
  let under:
    | { platform: PublishPlatform; answer: Promise<Connected | PublishFailure>; stop: AbortController }
    | undefined;

  // Gives the query the browser came back with, `'late'` when the time has run out, or null when
  // the attempt was stopped.
  async function comeBack(loopback: PublishLoopback, signal: AbortSignal): Promise<URLSearchParams | 'late' | null> {
    const over = new AbortController();
    // With `ref: false` the timer alone does not keep the process running. An abort rejects it,
    // and the `catch` below turns that into null.
    const late = wait(waitMs, 'late' as const, { signal: AbortSignal.any([signal, over.signal]), ref: false });
    return Promise.race([loopback.next, late.catch(() => null)]).finally(() => over.abort());
  }

  async function connect(platform: PublishPlatform, signal: AbortSignal): Promise<Connected> {
    const service = await client();
    if (signal.aborted) return { connected: false };
    if ((await service.connection(platform)).connected) return { connected: true };
    if (signal.aborted) return { connected: false };
    if (platform === 'youtube') count('desktop_publish_connect_started');
    // The verifier stays here until `finishConnect`; the consent address is built from its SHA-256
    // only. So a ticket alone does not show who began the attempt.
    const verifier = randomBytes(32).toString('base64url');
    const loopback = await openPublishLoopback(platform);
    if (!loopback) throw failed('connect_unavailable');
    signal.addEventListener('abort', loopback.close, { once: true });
    try {
      // An abort that came while the loopback was opening fired before the listener was there, so
      // it has to be looked for here.
      if (signal.aborted) return { connected: false };
      const challenge = createHash('sha256').update(verifier).digest('base64url');
      const address = await service.authorizeUrl(platform, loopback.port, challenge);
      // The address comes from the service, so it is checked before the browser is given it.
      if (!mayAskAt(platform, address)) throw failed('bad_authorize_url', 502);
      if (signal.aborted) return { connected: false };
      await openExternal(address);
      const back = await comeBack(loopback, signal);
      if (back === 'late') return { connected: false, timedOut: true };
      // The browser's return can win the race just as the person cancels; then the ticket must not
      // be redeemed.
      if (back === null || signal.aborted) return { connected: false };
      onBack();
      const ticket = back.get('ticket');
      if (ticket === null) {
        const error = back.get('error');
        // `access_denied` is the person's no and so an ordinary result; another error is thrown as
        // a failure.
        if (error && error !== 'access_denied') throw failed('desktop_connect_failed', 502);
        return { connected: false };
      }
      const { connected } = await service.finishConnect(platform, ticket, verifier);
      if (connected && platform === 'youtube') count('desktop_publish_connected');
      return { connected };
    } finally {
      signal.removeEventListener('abort', loopback.close);
      loopback.close();
    }
  }

  return {
    /** Whoever asks for the same platform meanwhile hears the same. */
    async connect(platform: PublishPlatform): Promise<Connected | PublishFailure> {
      // A second platform gets the 409 as a value, not as an exception.
      if (under) return under.platform === platform ? under.answer : { error_code: 'already_in_progress', status: 409 };
      const stop = new AbortController();
      const mine = { platform, stop, answer: orFailure(connect(platform, stop.signal)) };
      // Set with no `await` since the check above, so two calls can't both begin. A cancelled
      // attempt keeps its place until its answer has settled.
      under = mine;
      try {
        return await mine.answer;
      } finally {
        if (under === mine) under = undefined;
      }
    },
    /** Also at the quit, and when the person signs out. */
    cancel: () => under?.stop.abort(),
  };
}

/**
 * Whole host names are compared, so a subdomain or a longer name that begins alike does not match.
 */
const consentHosts: Record<PublishPlatform, string[]> = {
  youtube: ['accounts.google.com'],
  instagram: ['www.instagram.com', 'api.instagram.com', 'www.facebook.com'],
  linkedin: ['www.linkedin.com'],
};

/** `local`: also at a service on this computer, for a copy that runs from its sources. */
export const createConsentCheck =
  ({ local }: { local: boolean }): ConnectParts['mayAskAt'] =>
  (platform, address) => {
    if (!URL.canParse(address)) return false;
    const { hostname, password, port, protocol, username } = new URL(address);
    if (username || password) return false;
    if (local && protocol === 'http:' && hostname === '127.0.0.1') return true;
    // `port` is empty for the default one, so `:443` passes and `:8443` does not.
    return protocol === 'https:' && port === '' && consentHosts[platform].includes(hostname);
  };
