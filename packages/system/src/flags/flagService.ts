import { flagDefaults } from '@vantora/studio-contracts/flags/flagDefaults.data.ts';
import type { FlagName, FlagValue, FlagValues } from '@vantora/studio-contracts/flags/flags.ts';
import { z } from 'zod';
import { readJsonOr, writeJson } from '../files/jsonFile.ts';
import { readBody, request } from '../http/request.ts';
import { noteError } from '../reports/noteError.ts';
import { type Pace, createFlagPoller } from './flagPoller.ts';
import { takeFlagValues, waitForFlags } from './flags.ts';

const detail = z.object({
  enabled: z.boolean().catch(false),
  variant: z.string().max(200).optional().catch(undefined),
  metadata: z.object({ payload: z.unknown() }).optional().catch(undefined),
});
const answer = z.object({ flags: z.record(z.string(), z.unknown()) });
const saved = z.object({ build: z.string(), email: z.string().nullable(), flags: z.record(z.string(), z.unknown()) });

/** What the service says of each flag: whether it is on, the arm of an experiment, and what it brings along. */
export type FlagDetails = Record<string, z.infer<typeof detail>>;

/** Whose flags are asked for. `ordinary`: as somebody whom the makers do not know. */
export type FlagReader = { email: string | undefined } | { ordinary: true };

/** Off while nobody is signed in, whatever the service says. */
const ofAccounts: FlagName[] = [
  'desktop-quor',
  'desktop-taste-feed',
  'desktop-feed-rank',
  'desktop-voice-mirror',
  'vantora-desktop-workspace-folders',
];

const LARGEST_ANSWER = 4 * 2 ** 20;
const LONGEST_QUESTION = 30_000;

export interface FlagServiceParts {
  /** The service's address, without a slash at its end. */
  host: string;
  /** Keeps the last answer for the next launch. */
  file: string;
  /** An answer counts for the build that asked. */
  build: string;
  /** Channel, version and system. */
  properties: Record<string, string>;
  /** How the person is known to the service. Nothing: they have not agreed to be. */
  identity: () => { id: string } | undefined;
  onChange: (details: FlagDetails) => void;
  pace?: Partial<Pace>;
}

/** Asks the maker which flags hold here. The app goes by its defaults and the last answer until one comes. */
export async function startFlagService({ host, file, build, properties, identity, onChange, pace }: FlagServiceParts) {
  const launchId = crypto.randomUUID();
  const kept = saved.safeParse(await readJsonOr(file, null).catch(() => null)).data;
  const known = kept?.build === build ? kept : undefined;
  let reader: FlagReader = { email: undefined };
  let details: FlagDetails = readDetails(known?.flags ?? {});
  let keptFor = known?.email ?? null;
  let told = '';

  function tell() {
    const isSignedIn = 'email' in reader && reader.email !== undefined;
    const shown = Object.fromEntries(
      Object.entries(details).map(([name, one]) => [
        name,
        isSignedIn || !ofAccounts.includes(name as FlagName) ? one : { enabled: false },
      ]),
    );
    takeFlagValues(valuesOf(shown));
    const text = JSON.stringify(shown);
    if (text === told) return;
    told = text;
    onChange(shown);
  }

  async function ask(signal: AbortSignal) {
    const asked = reader;
    const who = identity();
    const email = who && 'email' in asked ? asked.email : undefined;
    const body = {
      distinct_id: who?.id ?? launchId,
      person_properties: { ...properties, email: email ?? '' },
    };
    try {
      const response = await request(`${host}/flags?v=2`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(body),
        redirect: 'error',
        signal,
        timeoutMs: LONGEST_QUESTION,
      });
      if (!response.ok) throw new Error(`flags status ${response.status}`);
      const read = answer.parse(JSON.parse((await readBody(response, LARGEST_ANSWER, signal)).toString()));
      return { flags: read.flags, email: email ?? null };
    } catch (failure) {
      if (!signal.aborted) noteError(failure, 'flags');
      throw failure;
    }
  }

  const poller = createFlagPoller({
    ask,
    isKnown: known !== undefined,
    ...(pace && { pace }),
    land({ flags, email }) {
      details = readDetails(flags);
      tell();
      // What was asked while nobody was signed in does not take the place of a person's own answer.
      if (email === null && keptFor !== null) return;
      keptFor = email;
      writeJson(file, { build, email, flags }, { mode: 0o600 }).catch((failure: unknown) =>
        noteError(failure, 'flags'),
      );
    },
  });
  if (known) tell();
  waitForFlags(poller.read);
  void poller.read();

  return {
    /** Somebody signs in or out, or looks at the app as somebody else. */
    async askFor(next: FlagReader): Promise<void> {
      if (JSON.stringify(next) === JSON.stringify(reader)) return;
      const hasSignedOut = 'email' in reader && reader.email !== undefined && !('email' in next && next.email);
      if (hasSignedOut) keptFor = null;
      reader = next;
      tell();
      await poller.refresh();
    },
    stop: poller.stop,
  };
}

/** A flag in another form than it should have is as good as none. */
function readDetails(flags: Record<string, unknown>): FlagDetails {
  return Object.fromEntries(
    Object.entries(flags).flatMap(([name, one]) => {
      const read = detail.safeParse(one);
      return read.success ? [[name, read.data]] : [];
    }),
  );
}

function valuesOf(details: FlagDetails): FlagValues {
  const values: [string, FlagValue][] = Object.entries(details).map(([name, { enabled, variant }]) => [
    name,
    variant ?? enabled,
  ]);
  return Object.fromEntries(values.filter(([name]) => Object.hasOwn(flagDefaults, name)));
}
