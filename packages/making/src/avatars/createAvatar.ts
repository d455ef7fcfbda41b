/*
 * Orders avatars made from a photo or a video and follows them until they can speak. `create`
 * checks the footage and joins equal requests, `order` settles who pays and submits under a key
 * kept in the records, and `stateOf` turns the service's status into a phase. `settle` waits for a
 * limited time and then leaves the rest to `watch`, which polls in the background. Who made which
 * avatar is remembered in memory, from the moment `order` has its id, and later reads are sent the
 * same way first.
 */
import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toEvenSize } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Span } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash } from 'node:crypto';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import { payerBefore } from '../payerBefore.ts';
import { needWords, readAnswer, readPage } from '../postJson.ts';
import { offlineWords } from '../refusalWords.ts';
import type { Refused } from '../reply.ts';
import { submitByKey } from '../submitByKey.ts';
import { uploadAsset } from '../uploads/uploadAsset.ts';
import { trustedLink } from '../withDownload.ts';

/** `consent`: the person in it has to agree on the maker's page. */
export type AvatarPhase = 'consent' | 'preparing' | 'ready' | 'failed' | 'gone';

export interface AvatarState {
  avatar_group_id: string;
  state: AvatarPhase;
  /**
   * True exactly when `state` is `ready`; `tell` derives it, so the two can't disagree.
   */
  ready: boolean;
  /** For the person, while it is not ready. */
  answer?: string;
  /**
   * Comes with `consent`, and just when a new link was asked for and could be had.
   */
  consent_url?: string;
}

export interface AvatarFootage {
  file: string;
  name: string;
  /** Of a video. */
  span?: Span | undefined;
}

interface MakerParts {
  payer: () => Payer | undefined;
  serviceAddress: () => Promise<string | undefined>;
  /** Where orders are written down; avatars belong to no project. */
  records: Folder;
  /** There is another one now. */
  changed: () => void;
  notify: (notice: { title: string; body: string }) => void;
  /**
   * Ends the background watches. Single calls bring a signal of their own.
   */
  signal: AbortSignal;
  pollMs?: number;
  pausesMs?: readonly number[];
}

const route = paidRoutes.avatar.path;
const readMs = 20_000;
/** So long somebody is told when theirs can speak. */
const watchedMs = 2 * 60 * 60_000;
/**
 * The extension decides between photo and video: these are uploaded untouched as a photo, while
 * other files go through `twinOf`.
 */
const pictureTypes: Record<string, string> = { '.png': 'image/png', '.jpg': 'image/jpeg', '.jpeg': 'image/jpeg' };
/**
 * A field that can't be read falls back by itself, so one odd look doesn't spoil the list. An
 * unreadable status becomes '', which counts as neither completed, processing nor failed.
 */
const look = z.object({ status: z.string().catch(''), error: z.object({ message: z.string() }).nullish().catch(null) });

const words = {
  consent: 'The person in it has to agree first, on Zentrik’s page.',
  look: "Zentrik is still preparing this avatar's look. Check again in a minute.",
  failed: "Zentrik couldn't make this avatar.",
  again: 'Make it again from another photo or video.',
  gone: 'Zentrik no longer has this avatar.',
};

/** Avatars of the person's own, from a photo or a recording of them. */
export function createAvatarMaker({
  changed,
  notify,
  pausesMs,
  payer,
  pollMs = 10_000,
  records,
  serviceAddress,
  signal: closing,
}: MakerParts) {
  /** By footage: two who want the same one get one. */
  const making = new Map<string, Promise<AvatarState | Refused>>();
  // Filled by `order`. An avatar from before this maker was created has no entry until it is
  // ordered again, and is then read without a `by`.
  const madeBy = new Map<string, PaidBy>();
  // Avatars with a polling loop running now; the entry goes when the loop ends.
  const watched = new Set<string>();
  // Outlasts the loop, so a later `settle` of the same avatar doesn't notify a second time.
  const announced = new Set<string>();

  // Gives undefined when nobody can pay. `status` and `ok` are spread last, so they are those of
  // the HTTP response.
  const read = async (path: string, group: string, signal: AbortSignal) => {
    const by = madeBy.get(group);
    const response = await payer()?.read({ path, signal, timeoutMs: readMs, ...(by && { by }) });
    return response && { ...(await readAnswer(response)), status: response.status, ok: response.ok };
  };

  /** Whoever made it is asked first, and then who else is here. */
  const waysTo = (group: string) => {
    const by = madeBy.get(group);
    // For an avatar made with a key this gives `{ by }`, then `{ first: 'plan' }`. With no known
    // maker it gives `{}`, then `{ first: 'key' }`.
    return [by ? { by } : {}, { first: by?.payer === 'key' ? 'plan' : 'key' }] as const;
  };

  // A finished avatar can't speak before it has a look, so this has the last word on `ready`.
  // Completed and failed together are ready; completed and processing together are still
  // preparing; so is an empty list.
  async function looksOf(group: string, signal: AbortSignal): Promise<Pick<AvatarState, 'state' | 'answer'>> {
    const path = `${route}/looks?${new URLSearchParams({ group_id: group, limit: '50' })}`;
    let looks: z.infer<typeof look>[] = [];
    for (const way of waysTo(group)) {
      const response = await payer()
        ?.read({ path, signal, timeoutMs: readMs, ...way })
        .catch(() => undefined);
      // A failed request, rows of another shape and an empty list all end as no looks, which sends
      // the loop on to the other payer.
      looks = (response?.ok && z.array(look).safeParse((await readPage(response)).rows).data) || [];
      if (looks.length) break;
    }
    // The length is checked because `every` is true for an empty list, and an avatar without looks
    // yet would be reported as failed.
    if (looks.length && looks.every(({ status }) => status === 'failed'))
      return { state: 'failed', answer: `${looks[0]!.error?.message ?? words.failed} ${words.again}` };
    const isReady =
      looks.some(({ status }) => status === 'completed') && !looks.some(({ status }) => status === 'processing');
    return isReady ? { state: 'ready' } : { state: 'preparing', answer: words.look };
  }

  /** The page where the person agrees. */
  async function consentLink(group: string, signal: AbortSignal): Promise<string | undefined> {
    const path = `${route}/${encodeURIComponent(group)}/consent`;
    for (const way of waysTo(group)) {
      const response = await payer()
        ?.read({ path, method: 'POST', body: {}, signal, timeoutMs: readMs, ...way })
        .catch(() => undefined);
      const link = response?.ok
        ? trustedLink((await readAnswer(response)).data?.url, await serviceAddress())
        : undefined;
      if (link) return link.href;
    }
    return undefined;
  }

  // An answer without `state` means that the phase could not be learned just now. Callers rely on
  // that difference: `watch` goes on polling, and `order` keeps its record.
  async function stateOf(
    group: string,
    { newLink = false, signal }: { newLink?: boolean; signal: AbortSignal },
  ): Promise<AvatarState | Refused> {
    const found = await read(`${route}/${encodeURIComponent(group)}`, group, signal).catch(() => undefined);
    const tell = (state: AvatarPhase, more: Partial<AvatarState> = {}): AvatarState => ({
      ...{ avatar_group_id: group, state, ready: state === 'ready' },
      ...more,
    });
    if (!found) return { answer: offlineWords };
    if (found.status === 404) return tell('gone', { answer: words.gone });
    if (!found.ok || !found.data) return { answer: offlineWords };
    const status = String(found.data.status ?? '').toLowerCase();
    // Being ready here covers the avatar itself; `looksOf` may still turn it into preparing or
    // failed.
    if (['ready', 'completed', 'active'].includes(status)) {
      const { state, ...more } = await looksOf(group, signal);
      return tell(state, more);
    }
    if (status === 'failed')
      return tell('failed', {
        answer: "Zentrik couldn't make this avatar (status failed). Make it again from another video.",
      });
    // `consent` is looked for anywhere in the status, so `pending_consent` would count too. A
    // status that is unknown or empty is taken as preparing, which keeps the polling going.
    if (!status.includes('consent'))
      return tell('preparing', {
        answer: `Zentrik is still preparing this avatar (status ${status}). Check again in a minute.`,
      });
    // Asking for a link is a POST, so polling leaves it out and `order` asks once for the link it
    // returns.
    const link = newLink ? await consentLink(group, signal) : undefined;
    return tell('consent', { answer: words.consent, ...(link !== undefined && { consent_url: link }) });
  }

  /** Tells when it can speak, once. */
  async function watch(group: string, name: string): Promise<void> {
    // Nothing is awaited between this check and the `add`, so two calls for one avatar can't both
    // start a loop.
    if (watched.has(group) || announced.has(group)) return;
    watched.add(group);
    try {
      for (const end = Date.now() + watchedMs; Date.now() < end;) {
        // `ref: false` lets the process exit during a pause. When the maker closes, the wait
        // rejects and the `catch` below drops that quietly.
        await wait(pollMs, undefined, { signal: closing, ref: false });
        const now = await stateOf(group, { signal: closing });
        // A failed read is taken as passing, and consent may come at any time, so both go on to
        // the next poll until the time is up.
        if (!('state' in now) || now.state === 'consent' || now.state === 'preparing') continue;
        changed();
        if (now.state === 'ready') {
          announced.add(group);
          notify({ title: 'Your avatar is ready', body: `${name} can speak now. Ask Zibbo to use it.` });
        }
        return;
      }
    } catch (failure) {
      if (!closing.aborted) noteError(failure, 'watchAvatar');
    } finally {
      watched.delete(group);
    }
  }

  async function order(
    { file, name, span }: AvatarFootage,
    footage: string,
    signal: AbortSignal,
  ): Promise<AvatarState | Refused> {
    const paying = payer();
    if (!paying) return { answer: 'An avatar needs a Zentrik account. Sign in, then try again.', need: 'key' };
    // The payer is part of the key: the same footage and name under another plan or key is another
    // order.
    const keyFor = (payer: PaidBy) =>
      `avatar ${footage} | ${payer.payer === 'plan' ? `plan ${payer.owner}` : `key ${payer.keyHash}`} | ${name}`;
    // An earlier payer goes before a new choice. Choosing afresh could pick another one, which
    // changes the key and would order the same avatar again.
    const before = await payerBefore(records, paying, keyFor);
    const chosen = before ? { by: before } : await paying.choose({ route, body: {}, headers: {} });
    if ('need' in chosen) return { answer: chosen.why ?? needWords[chosen.need], need: chosen.need };
    const { by } = chosen;
    const folder = await mkdtemp(join(tmpdir(), 'vna-avatar-'));
    try {
      const submitted = await submitByKey(records, keyFor(by), {
        ...{ payer: paying, route, by, signal, pausesMs },
        // Handed over as a function, so encoding and uploading happen when `submitByKey` calls for
        // the body and not before.
        async body() {
          const picture = pictureTypes[extname(file).toLowerCase()];
          const sent = picture ? file : await twinOf(file, { folder, span, signal });
          const asset = await uploadAsset(
            sent,
            { by, name: basename(file), type: picture ?? 'video/mp4', serviceAddress, signal, pausesMs },
            paying,
          );
          return { type: picture ? 'photo' : 'digital_twin', name, file: { type: 'asset_id', asset_id: asset } };
        },
      });
      if ('answer' in submitted) return submitted;
      // It has no file that would come into a project.
      if ('saved' in submitted) return { answer: words.failed };
      // Has to come before `stateOf`, whose reads look up the payer here.
      madeBy.set(submitted.id, by);
      changed();
      const state = await stateOf(submitted.id, { newLink: true, signal });
      // Kept under the same key, the record would lead the same footage and name back to the dead
      // avatar. A state that couldn't be read doesn't count as over, so a paid order isn't
      // forgotten because of a lost connection.
      const isOver = 'state' in state && (state.state === 'failed' || state.state === 'gone');
      // The next try is a new one.
      if (isOver) await submitted.record.clear();
      // The order went through even if its state can't be read: the id is returned as preparing,
      // with the failed read's answer, so the caller can go on asking.
      return 'state' in state ? state : { avatar_group_id: submitted.id, state: 'preparing', ready: false, ...state };
    } finally {
      // The encoded twin lies in this folder, so it may go only after the submission has settled,
      // whichever way that ended.
      await rm(folder, { recursive: true, force: true });
    }
  }

  return {
    stateOf,
    // Not awaited by the caller; `watch` handles its own failures.
    watch: (group: string, name: string) => void watch(group, name),

    /** Makes one, or answers how the one stands that was made of the same before. */
    async create(footage: AvatarFootage, signal: AbortSignal): Promise<AvatarState | Refused> {
      const { file, span } = footage;
      const name = footage.name.trim();
      if (!name) return { answer: 'Give the avatar a name.' };
      if (kindOf(file) !== 'video' && !pictureTypes[extname(file).toLowerCase()])
        return { answer: `${basename(file)} is neither a PNG or JPEG photo nor a video.` };
      // The content is hashed and not the path, so a renamed copy gives the same key. Another span
      // or another name gives a new one.
      const content = await hashFile(file, (await stat(file)).size);
      const key = createHash('sha256')
        .update(JSON.stringify([content, span ?? 'whole', name]))
        .digest('hex');
      // No `await` stands between this lookup and the `set` below, so equal requests can't slip
      // past each other. The shared order runs on the signal of whoever came first.
      const running = making.get(key);
      if (running) return running;
      // The entry goes once the order has settled, also when it failed; from then on the records
      // recognise a repeat.
      const made = order({ ...footage, name }, key, signal).finally(() => making.delete(key));
      making.set(key, made);
      return made;
    },

    /** Waits for as long as something may still change by itself. */
    async settle(
      state: AvatarState,
      { name = 'Your avatar', signal, waitMs }: { name?: string | undefined; signal: AbortSignal; waitMs: number },
    ) {
      let now: AvatarState | Refused = state;
      // Consent ends the loop at once, since it depends on a person, and so does a failed read. A
      // pause is always waited out: with `waitMs` 10 and `pollMs` 30, one poll is made after about
      // 30 ms.
      for (const end = Date.now() + waitMs; 'state' in now && now.state === 'preparing' && Date.now() < end;) {
        await wait(pollMs, undefined, { signal });
        now = await stateOf(state.avatar_group_id, { signal });
      }
      // If the last read failed, the state passed in stands, so the result always has a phase.
      const last = 'state' in now ? now : state;
      if (last.state === 'consent' || last.state === 'preparing') void watch(last.avatar_group_id, name);
      return { ...last, ...(last.state === 'consent' && state.consent_url && { consent_url: state.consent_url }) };
    },
  };
}

export type AvatarMaker = ReturnType<typeof createAvatarMaker>;

/** As the service takes it; a whole MP4 goes as it is. */
async function twinOf(
  file: string,
  { folder, signal, span }: { folder: string; span: Span | undefined; signal: AbortSignal },
): Promise<string> {
  // A span forces an encode even for an MP4, because the cut has to be made in the file that is
  // sent.
  if (!span && extname(file).toLowerCase() === '.mp4') return file;
  const twin = join(folder, 'twin.mp4');
  // A span from 3 to 10 becomes `-ss 3 -t 7`: ffmpeg takes a length here, not an end.
  const stretch = span ? ['-ss', String(span.start), '-t', String(span.end - span.start)] : [];
  try {
    // The picture is fitted into at most 1920 on either side and not enlarged: 3840×2160 becomes
    // 1920×1080. The sides are made even because yuv420p in H.264 needs it.
    await runFfmpeg(
      [
        ...fileInput(file, ...stretch),
        ...['-vf', `scale='min(1920,iw)':'min(1920,ih)':force_original_aspect_ratio=decrease,${toEvenSize}`],
        ...['-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-f', 'mp4', twin],
      ],
      { signal },
    );
    // A run of ffmpeg that succeeds doesn't prove there is a picture, as with a file that holds
    // just sound. This error is turned into the refusal below.
    if (!(await probe(twin, signal)).video) throw new Error('The encode wrote no picture.');
    return twin;
  } catch (failure) {
    // A cancelled call ends as an abort and isn't blamed on the file.
    signal.throwIfAborted();
    noteError(failure, 'twinFootage');
    throw new Refusal(`${basename(file)} could not be read as a video. Choose another one.`, { cause: failure });
  }
}
