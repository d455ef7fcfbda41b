import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomBytes } from 'node:crypto';

import type { AccountHosts } from '../wire/accountHosts.ts';
import { loginUrl, vouchFor } from '../wire/signInLink.ts';
import { type TokenAnswer, exchangeCode } from '../wire/tokenCalls.ts';
import { callbackOutcome } from './callbackOutcome.ts';
import { waitForSignInHandBack } from './handBack.ts';
import { type Loopback, type SignInEnd, openSignInLoopback } from './signInLoopback.ts';

export interface SignInWish {
  /** The workspace that the person wants to be in. */
  workspace?: string | undefined;
  /** The person picks the account, also where the browser knows one. */
  chooseAccount?: boolean;
}

interface Failure {
  reason: string;
  detail?: { code?: string; host?: string };
}

/** One way through the browser and back. */
export interface Trip {
  state: 'waiting' | 'exchanging' | 'error';
  oauthState: string;
  verifier: string;
  login?: string;
  browserFailed?: boolean;
  failure?: Failure;
  exchange?: Promise<SignInEnd>;
  /** Ends when no link of the system's is waited for any more. */
  handBack?: Promise<void>;
  loopback?: Loopback | null;
  limit?: NodeJS.Timeout;
  /** Settles when it is over, also when it was called off; fails when it went wrong. */
  ended: Promise<void>;
  settle: (failed: boolean) => void;
}

export interface TripParts {
  hosts: AccountHosts;
  /** Fails when no browser opens. */
  openBrowser: (address: string) => Promise<void>;
  /** Where the copies of the app meet. */
  handBackFolder: string;
  onChange: () => Promise<unknown>;
  /** Keeps the new sign-in, as long as it is wanted. */
  keep: (tokens: TokenAnswer, isWanted: () => boolean) => Promise<'saved' | 'dropped'>;
}

const longestMs = 10 * 60_000;
const scheme = CHANNEL.linkSchemes[0]!;
const secret = () => randomBytes(48).toString('base64url');

function newTrip(): Trip {
  let settle: Trip['settle'] = () => undefined;
  const ended = new Promise<void>((done, failed) => {
    settle = (hasFailed) => (hasFailed ? failed(new Refusal("The sign-in didn't finish. Try again.")) : done());
  });
  ended.catch(() => undefined); // not everybody waits for it
  return { state: 'waiting', oauthState: secret(), verifier: secret(), ended, settle };
}

/** Of two sign-ins the later one counts. */
export function createTrips({ handBackFolder, hosts, keep, onChange, openBrowser }: TripParts) {
  let current: Trip | undefined;

  function end(trip: Trip, failure?: Failure) {
    clearTimeout(trip.limit);
    trip.loopback?.close();
    if (failure) Object.assign(trip, { state: 'error', failure });
    else if (current === trip) current = undefined;
    trip.settle(failure !== undefined);
  }

  async function fail(trip: Trip, failure: Failure): Promise<SignInEnd> {
    if (current !== trip) return { state: 'error' };
    end(trip, failure);
    await onChange();
    return failure;
  }

  /** Both ways back lead here: the loopback server's, and a link that the system gave to a copy of the app. */
  async function comeBack(trip: Trip, link: string): Promise<SignInEnd> {
    const outcome = callbackOutcome(link, { hosts, scheme, state: trip.oauthState });
    if (current !== trip || 'ignore' in outcome) return { state: 'error' };
    // The person may load the page again while it waits.
    if (trip.exchange) return trip.exchange;
    if (trip.state !== 'waiting') return { state: 'error' };
    if ('reason' in outcome) return fail(trip, outcome);
    return (trip.exchange = exchange(trip, outcome.code));
  }

  async function exchange(trip: Trip, code: string): Promise<SignInEnd> {
    trip.state = 'exchanging';
    await onChange();
    const exchanged = await exchangeCode(hosts, { code, verifier: trip.verifier });
    if (!('tokens' in exchanged)) return fail(trip, exchanged);
    if ((await keep(exchanged.tokens, () => current === trip)) === 'dropped') return { state: 'error' };
    end(trip);
    await onChange();
    return { state: 'signed-in' };
  }

  return {
    current: () => current,

    async begin({ chooseAccount = false, workspace }: SignInWish = {}): Promise<Trip> {
      if (current) end(current);
      const trip = (current = newTrip());
      const isCurrent = () => current === trip;
      const { oauthState: state, verifier } = trip;
      trip.loopback = await openSignInLoopback(
        (query) => comeBack(trip, `${scheme}://callback?${query}`),
        (query) => vouchFor(isCurrent() ? trip : undefined, query),
      );
      const port = trip.loopback?.port;
      if (!isCurrent()) {
        trip.loopback?.close();
        return trip;
      }
      trip.login = loginUrl(hosts, { intent: 'signin', verifier, state, port, chooseAccount, workspace });
      trip.limit = setTimeout(() => void fail(trip, { reason: 'timed_out' }), longestMs).unref();
      trip.handBack = waitForSignInHandBack(handBackFolder, state, () => isCurrent() && trip.state === 'waiting')
        .then(async (link) => {
          if (link) await comeBack(trip, link);
        })
        .catch((failure: unknown) => noteError(failure, 'signIn'));
      await onChange();
      try {
        await openBrowser(trip.login);
      } catch (failure) {
        if (!(failure instanceof Refusal)) noteError(failure, 'signInBrowser');
        trip.browserFailed = true;
        await onChange();
      }
      return trip;
    },

    cancel(): void {
      if (current) end(current);
      current = undefined;
    },

    /** Before the app quits. A link that still comes then starts it anew. */
    async settle(): Promise<void> {
      const trip = current;
      if (trip?.exchange) await trip.exchange;
      else if (trip) end(trip);
      await trip?.handBack;
    },
  };
}
