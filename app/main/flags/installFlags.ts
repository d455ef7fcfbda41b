/*
 * Connects the flag service with the pages and the rest of the main process. Each change that the
 * service reports goes through onChange, which stores the details, rebuilds the contents and emits
 * the full answer; 'flags:read' builds the same answer on request. The handlers are added before
 * the first await, so pages can ask while the service still starts. Account news comes last in the
 * chain and tells the view-as-user switch who is signed in.
 */
import { accountHosts } from '@vantora/account/wire/accountHosts.ts';
import type { flagsBridge } from '@vantora/studio-contracts/bridge/areas/flags.ts';
import type { vodiBridge } from '@vantora/studio-contracts/bridge/areas/vodi.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { FlagAnswer } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { type FlagDetails, startFlagService } from '@vantora/system/flags/flagService.ts';
import { flagValues } from '@vantora/system/flags/flags.ts';
import { createBannerReader } from '@vantora/system/flags/launchBanners.ts';
import { readReferenceExamples } from '@vantora/system/flags/referenceExamples.ts';
import { createViewAsUser } from '@vantora/system/flags/viewAsUser.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { readInstallId } from '@vantora/system/reports/installId.ts';
import { join } from 'node:path';
import { z } from 'zod';
import manifest from '../../../package.json' with { type: 'json' };
import type { Host } from '../host.ts';
import { libraryHosts } from '../server/libraryHosts.ts';
import { vodiOf } from './vodi.ts';

/** A run from the sources may ask again sooner, so that a change of the flags can be played. */
const playedFloor = () => z.coerce.number().int().positive().safeParse(process.env.VANTORA_WALK_FLAGS_FLOOR_MS).data;

/** Pages go by the same flags as the main process. */
export async function installFlags(host: Host) {
  const { cleanup, emit, handlers, joints, paths } = host;
  let details: FlagDetails = {};
  const readBanners = createBannerReader({
    build: manifest.version,
    // Empty parts are left out of the fingerprint, so a refusal without a flag still gets a
    // well-formed one, and the same flag with the same reason gives the same one again.
    refused: ({ featureFlag, path, reason }) =>
      noteError(new Error(`Launch banner refused: ${reason}`), 'launchBanner', {
        path,
        fingerprint: ['launch-banner-refused', featureFlag, reason].filter(Boolean).join(':'),
      }),
    skipped: (flag) => track('desktop_launch_banner_skipped', { flag }),
    trimmed: (counts) => track('desktop_launch_banner_trimmed', counts),
  });
  /** The answer is asked for often, and its contents change seldom. */
  let contents: Pick<FlagAnswer, 'launchBanners' | 'referenceExamples'> = { launchBanners: [], referenceExamples: [] };
  // Runs only when the service reports a change, so the payloads are not read, and their tracking
  // not repeated, for each answer.
  function readContents() {
    const banners = details['desktop-launch-banner'];
    contents = {
      launchBanners: readBanners(banners?.metadata?.payload, banners?.variant),
      referenceExamples: readReferenceExamples(details['desktop-omni-ref']?.metadata?.payload, (kept, dropped) =>
        track('desktop_reference_examples_truncated', { kept, dropped }),
      ),
    };
  }
  // Flag values are read anew here, while the contents are those of the last change. A flag
  // without a variant keeps its name in the experiments, with null.
  const answer = (): FlagAnswer => ({
    flags: flagValues(),
    ...contents,
    bannerHosts: libraryHosts(paths.packaged),
    experiments: Object.fromEntries(Object.entries(details).map(([name, { variant }]) => [name, variant ?? null])),
  });
  const vodi = vodiOf(host);
  // Stays undefined until the service has started, and for good where there is no service host;
  // 'vodi:viewAsUser' answers null then.
  let view: Awaited<ReturnType<typeof createViewAsUser>> | undefined;
  handlers.add({
    'flags:read': answer,
    'vodi:get': vodi.status,
    'vodi:set': (_event, on) => vodi.set(on === true),
    'vodi:viewAsUser': async (_event, on) => (await view?.set(on === true, 'page')) ?? null,
  } satisfies Handlers<typeof flagsBridge & typeof vodiBridge>);
  joints.provide('referenceExamples', () => contents.referenceExamples);

  const service = accountHosts(paths.packaged ? {} : process.env)?.api;
  if (!service) return;
  const install = await readInstallId(paths.data);
  // A packaged app does not read the variable. Elsewhere "500" becomes 500, while "0", "1.5" or no
  // value at all gives undefined, and the service is then started without a pace.
  const floor = paths.packaged ? undefined : playedFloor();
  const flags = await startFlagService({
    host: service,
    file: join(paths.data, 'flags-answer.json'),
    build: manifest.version,
    properties: { channel: CHANNEL.id, app_version: manifest.version, os: process.platform },
    // A function, so that the permission is looked up at each call; without it, or before anybody
    // provides the joint, no install id is given.
    identity: () => (joints.ask('mayTellWords')?.() ? install : undefined),
    // The order matters: readContents reads details, and answer reads both.
    onChange(next) {
      details = next;
      readContents();
      emit('flags:changed', answer());
    },
    ...(floor !== undefined && { pace: { floor } }),
  });
  let email: string | undefined;
  let isStaff = false;
  let isOrdinary = false;
  view = await createViewAsUser({
    file: join(paths.data, 'view-as-user.json'),
    isStaff: () => isStaff,
    // isOrdinary changes only after the flags have been fetched; if that fails, it still describes
    // the flags asked for before.
    async askFlags(as) {
      await flags.askFor(as);
      isOrdinary = 'ordinary' in as;
    },
    flagsAreOrdinary: () => isOrdinary,
    onChange: (status) => vodi.viewAsUser(status?.on ?? false),
    onSwitched: (change) => track('desktop_view_as_user_switched', change),
  });
  // Heard only now, because the listener needs view. isStaff is set before view hears of the
  // sign-in, since view reads it through its callback.
  joints.hear('account', (account) => {
    const isSignedIn = account.state === 'signed-in';
    isStaff = isSignedIn && account.staff === true;
    vodi.signedInAs(isStaff);
    // Their address comes later, or never.
    const now = isSignedIn ? (account.email ?? '') : undefined;
    // Undefined means signed out, and an empty text means signed in with no address yet. Signing
    // in and getting the address later thus makes two calls, while a repeated account message
    // makes none.
    if (now !== email) void view!.signedInAs((email = now));
  });
  cleanup.add(flags.stop);
}
