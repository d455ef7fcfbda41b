/*
 * Answers the calls of the avatars page: price, list, creation, state, and takes recorded on a
 * phone. Apart from the price, each call first asks isOff and answers with the same refusal while
 * there is no payer or the flag is off. Creation puts a recording into a temporary folder or finds
 * footage in a project, gets consent to the cost, then hands the file to the maker. Answers of the
 * services are turned into refusals or progress before they go back.
 */
import { usedFirst } from '@vantora/making/avatars/avatarUse.ts';
import type { AvatarState } from '@vantora/making/avatars/createAvatar.ts';
import { createPhoneTakes } from '@vantora/making/avatars/phoneTakes.ts';
import { refuseReference } from '@vantora/making/references/referenceGuard.ts';
import type { Refused } from '@vantora/making/reply.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { Avatar, AvatarProgress, avatarsBridge } from '@vantora/studio-contracts/bridge/areas/avatars.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { planCreditsPerCost } from '@vantora/studio-contracts/account/credits.ts';
import { avatarCost } from '@vantora/studio-contracts/making/prices.data.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { avatarsOf } from './avatarService.ts';
import { paidWishes } from './paidWishes.ts';
import { voicesOf } from './voiceService.ts';

type AvatarHandlers = Pick<
  Handlers<typeof avatarsBridge>,
  | 'avatars:create'
  | 'avatars:list'
  | 'avatars:phoneCode'
  | 'avatars:phoneStatus'
  | 'avatars:phoneTake'
  | 'avatars:price'
  | 'avatars:state'
>;

const off = { at: 'refused', message: 'Avatars of your own are not on yet.' } as const;
/** An older one is ready, or nobody waits for it. */
const recentMs = 7 * 24 * 60 * 60_000;
/**
 * A long list of recent avatars sends at most this many state requests side by side.
 */
const askedAtOnce = 4;
const endings: Record<string, string> = {
  'image/jpeg': '.jpg',
  'image/png': '.png',
  'video/mp4': '.mp4',
  'video/webm': '.webm',
  'video/quicktime': '.mov',
};

/**
 * The need is added only when there is one, so the page never gets the key with an undefined
 * value.
 */
const refusedAs = ({ answer: message, need }: Refused) => ({ at: 'refused' as const, message, ...(need && { need }) });
const progressOf = (state: AvatarState): AvatarProgress => ({
  group: state.avatar_group_id,
  state: state.state,
  ...(state.consent_url !== undefined && { consentUrl: state.consent_url }),
  ...(state.answer !== undefined && { message: state.answer }),
});

export function buildAvatarHandlers(host: Host): AvatarHandlers {
  const { library, maker } = avatarsOf(host);
  const { open } = projectsOf(host);
  const voices = voicesOf(host);
  const phone = createPhoneTakes({
    payer: voices.payer,
    // Asked for at each use, so an account that signs in or out later is taken into account.
    serviceAddress: async () => (await host.joints.ask('account')?.access())?.address,
  });
  const wishFor = paidWishes(host);
  // Without a payer the flag is not asked for at all.
  const isOff = async () => !voices.payer() || !(await flagOn('desktop-orrery-6'));

  // An avatar made eight days ago, or one without a date, is returned as it came, with no request.
  // One made six days ago is asked about. If that answer carries no state, the avatar keeps the
  // one it was given, so one failed request does not spoil the list.
  async function stateNow(avatar: Avatar, signal: AbortSignal): Promise<Avatar> {
    if (avatar.createdAt === undefined || Date.now() - avatar.createdAt > recentMs) return avatar;
    const now = await maker.stateOf(avatar.id, { signal });
    return 'state' in now ? { ...avatar, state: now.state } : avatar;
  }

  return {
    'avatars:price': () => avatarCost * planCreditsPerCost,

    async 'avatars:list'({ signal }) {
      if (await isOff()) return off;
      const own = await library.own(signal);
      if ('answer' in own) return refusedAs(own);
      const inSlot = createSlots(askedAtOnce);
      // The order is settled here, before the requests. Promise.all keeps it, however the answers
      // come in.
      const avatars = usedFirst(own, await voices.avatars.uses.of(voices.who())).map(
        ({ created_at: createdAt, id, looks_count: looks, name }) =>
          inSlot(async () => stateNow({ id, name, looks, createdAt, state: 'ready' }, signal)),
      );
      return { avatars: await Promise.all(avatars) };
    },

    async 'avatars:create'({ sender, signal }, { consent, name, ...what }) {
      if (await isOff()) return off;
      if (consent !== true) return { at: 'refused', message: 'Say first that whoever is in it agrees.' };
      // Made for footage too, although only a recording is written into it. For a recording it
      // also stands in as the project of the wish.
      const room = await mkdtemp(join(tmpdir(), 'vna-avatar-take-'));
      try {
        // What was just recorded belongs to no project, and nobody else had a hand in it.
        let [project, file] = [room, ''];
        // Only the part before the semicolon counts: "video/webm;codecs=vp9" gives "video/webm"
        // and so take.webm. A type that is not in the table gets .mkv.
        if ('bytes' in what) {
          // What is no MP4 for certain is made one.
          file = join(room, `take${endings[what.type.split(';')[0]!] ?? '.mkv'}`);
          await writeFile(file, what.bytes);
        } else {
          // The order matters: the project is checked first, then the footage is refused if it is
          // a reference, and only then is its path inside the project worked out.
          project = await open.check(what.project);
          await refuseReference(project, what.footage);
          file = await insideProject(project, what.footage);
        }
        // The credits come from the same product that the price call returns, so the person agrees
        // to the sum they were shown.
        const wish = { ...wishFor(project, sender, 'make an avatar'), credits: avatarCost * planCreditsPerCost };
        // The maker is called inside the consent, so nothing is ordered before the person's answer
        // is known.
        const made = await payingOf(host).consent.with(wish, async () => maker.create({ file, name }, signal));
        if (!('state' in made)) return refusedAs(made);
        // Only a state that can still change is watched; any other is final for this call.
        if (made.state === 'consent' || made.state === 'preparing') maker.watch(made.avatar_group_id, name);
        return progressOf(made);
      } finally {
        // Runs after success, refusal and failure alike. The file must not be needed once create
        // has returned. Footage lies in its project and is not touched.
        await rm(room, { recursive: true, force: true });
      }
    },

    async 'avatars:state'({ signal }, group, { newLink = false } = {}) {
      if (await isOff()) return off;
      // A new consent link is asked for only if the page says so; by default newLink is false.
      const now = await maker.stateOf(group, { newLink, signal });
      return 'state' in now ? progressOf(now) : refusedAs(now);
    },

    async 'avatars:phoneCode'({ signal }, { lang }) {
      if (await isOff()) return off;
      const begun = await phone.begin(lang, signal);
      return 'answer' in begun ? refusedAs(begun) : begun;
    },
    async 'avatars:phoneStatus'({ signal }, { code }) {
      if (await isOff()) return off;
      const now = await phone.stateOf(code, signal);
      return 'answer' in now ? refusedAs(now) : now;
    },
    async 'avatars:phoneTake'({ signal }, { code, projectPath }) {
      if (await isOff()) return off;
      const project = await open.check(projectPath);
      // The fetched file is measured and imported inside the callback, while it is at hand. The
      // page gets the path within the project as well as the full one, and 0 seconds where the
      // length cannot be read.
      const taken = await phone.fetch(code, signal, async (file, name) => {
        const { seconds } = await probe(file, signal);
        const relPath = await voices.forPerson().importFile(project, file, name, signal);
        return { relPath, path: join(project, relPath), seconds: seconds ?? 0 };
      });
      return 'answer' in taken ? refusedAs(taken) : taken;
    },
  };
}
