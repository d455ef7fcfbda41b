/*
 * Makes a voice from a recording, or picks up one that was ordered before. Both ways need a payer
 * and end in the same kind of answer: a ready private voice or a refusal with a sentence for the
 * person. A new recording is checked, written to the app's own folder under a name derived from
 * its content, sent once the cost is agreed to, and deleted again. The cached pages of voices are
 * forgotten so that the next list is read anew.
 */
import { cloneVoice } from '@vantora/making/voices/cloneVoice.ts';
import { readJob } from '@vantora/making/followJob.ts';
import type { PaidAnswer } from '@vantora/studio-contracts/account/paidAnswer.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Voice, voicesBridge } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { createHash } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { paidWishes } from './paidWishes.ts';
import { voicesOf } from './voiceService.ts';

type Clone = Handlers<Pick<typeof voicesBridge, 'voices:clone'>>['voices:clone'];
type Recording = Extract<Parameters<Clone>[1], { at: 'recording' }>;

/**
 * A recording of exactly this size is still taken; one byte more is refused.
 */
const mostBytes = 64_000_000;
const longestName = 64;
const signInFirst = 'Sign in with your Zentrik account, or add your API key, to make a voice.';

/** A voice like the person's own, from what they have just read aloud. It belongs to no project. */
export function buildCloneHandler(host: Host): { 'voices:clone': Clone } {
  const voices = voicesOf(host);
  const folder = join(host.paths.data, 'own-voices');

  async function make(
    sender: CallEvent['sender'],
    { bytes, consent, name: typed }: Recording,
    signal: AbortSignal,
  ): Promise<PaidAnswer<Voice>> {
    const payer = voices.payer();
    if (!payer) return { at: 'refused', need: 'key', message: signInFirst };
    // Trimmed before the length check and before the hash, so " Ann " and "Ann" are the same name
    // and lead to the same order.
    const name = String(typed).trim();
    if (consent !== true) return { at: 'refused', message: 'Say first that this is your voice.' };
    if (!name || name.length > longestName) return { at: 'refused', message: 'Give the voice a name, not too long.' };
    // The types do not hold at run time for what a page sends, so the bytes are checked before
    // they are hashed and written.
    if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > mostBytes)
      return { at: 'refused', message: 'The recording could not be read. Record again.' };

    // The same take under the same name is one order, however often it is sent.
    const callKey = createHash('sha256').update(bytes).update(name).digest('hex');
    // The file carries the key as its name, so the typed name never becomes part of a path.
    const file = join(folder, callKey);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    // It is a person's voice, so the folder and the file are open to their owner alone.
    await writeWhole(file, bytes, { mode: 0o600 });
    try {
      // Nobody else's work is in this folder, so nobody is asked twice.
      const wish = { ...paidWishes(host)(folder, sender, 'make a voice'), isReceived: async () => false };
      const made = await payingOf(host).consent.with(wish, () =>
        cloneVoice(folder, { file, name, callKey }, payer, signal),
      );
      // Forgotten before the answer is looked at, so a refused or failed order also leads to a
      // fresh list.
      voices.pages.forget();
      if (!('voice_id' in made)) return { at: 'refused', message: made.answer, ...(made.need && { need: made.need }) };
      const { answer, status, voice_id } = made;
      // A failed job still has a voice_id, so the check above does not catch it.
      if (status === 'FAILED') return { at: 'refused', message: answer ?? 'Zentrik could not make this voice.' };
      return { at: 'ready', value: { voice_id, name, status, type: 'private' } };
    } finally {
      // The recording goes whatever the outcome, and force keeps a file that is already gone from
      // raising an error.
      await rm(file, { force: true });
    }
  }

  // Reads the job once and does not wait for its end. The status in the value may therefore be one
  // of a voice still being made; only FAILED is turned into a refusal.
  async function resume(id: string, signal: AbortSignal): Promise<PaidAnswer<Voice>> {
    const payer = voices.payer();
    if (!payer) return { at: 'refused', need: 'key', message: signInFirst };
    const answer = await readJob(payer, { route: paidRoutes.clone.path, id, by: undefined }, signal);
    // Anything but an object carries no data to read a name and status from.
    if (typeof answer !== 'object')
      return { at: 'refused', message: 'Zentrik does not tell of this voice. Try again.' };
    const { name, status } = answer.data;
    if (status === 'FAILED') return { at: 'refused', message: 'Zentrik could not make this voice. Record it again.' };
    voices.pages.forget();
    return { at: 'ready', value: { voice_id: id, name: String(name), status: String(status), type: 'private' } };
  }

  return {
    'voices:clone': ({ sender, signal }, what) =>
      what.at === 'resume' ? resume(String(what.voice_id), signal) : make(sender, what, signal),
  };
}
