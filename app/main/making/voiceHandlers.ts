/*
 * Lists voices for pages and speaks new words in the voice of a recording. Listing reads the
 * wanted types one after another and gathers their voices, next tokens and warnings into one
 * answer. Speaking checks the request, then the account, and runs `fixWords` inside the consent.
 * Its controller waits in `speaking` under the project, where the stop handler finds it.
 */
import { fixWords } from '@vantora/making/voices/fixWords.ts';
import { voiceTypes } from '@vantora/making/voices/voicePages.ts';
import type { voicesBridge } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { wordsBridge } from '@vantora/studio-contracts/bridge/areas/words.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { paidWishes } from './paidWishes.ts';
import { voicesOf } from './voiceService.ts';

const labels = { private: 'Your voices', public: 'Stock voices', library: 'The voice library' };

/** Voices for pages: which there are, and new words in the voice of a recording. */
export function buildVoiceHandlers(host: Host) {
  const { open } = projectsOf(host);
  const voices = voicesOf(host);
  const speaking = new Map<Folder, Set<AbortController>>();
  return {
    async 'voices:list'({ signal }, { token, type }) {
      // Without a type, all of them are read. A type that is not known matches none and gives an
      // empty list.
      const asked = voiceTypes.filter((one) => type === undefined || one === type);
      const value = [];
      const next: Record<string, string | null> = {};
      const warnings = [];
      for (const one of asked) {
        const page = await voices.pages.read(one, token ?? null, signal);
        if ('answer' in page) {
          // A failure ends the whole list when it was the one type asked for, when it hits the
          // person's own voices, or when its cause is `changed`. Otherwise it becomes a warning,
          // and the remaining types are still read.
          if (asked.length === 1 || one === 'private' || page.cause === 'changed')
            return { at: 'refused', message: page.answer, ...(page.need && { need: page.need }) };
          warnings.push(`${labels[one]} couldn't be loaded. ${page.answer}`);
          continue;
        }
        value.push(...page.voices.map((voice) => ({ ...voice, type: one })));
        // Each type goes on from its own token, so they are kept apart by type.
        next[one] = page.next;
      }
      return { at: 'ready', value, next, ...(warnings.length > 0 && { warning: warnings.join(' ') }) };
    },
    async 'words:speak'({ sender, signal }, folder, { from, src, text, to }, undo) {
      const project = await open.check(folder);
      if (typeof src !== 'string' || typeof text !== 'string' || !text.trim())
        throw new Error('words:speak needs a recording and the words to say.');
      // The stretch needs a length: 2 to 2 is turned down, and so are NaN and Infinity.
      if (!(Number.isFinite(from) && Number.isFinite(to) && to > from))
        throw new Error('words:speak needs a stretch of the recording.');
      const account = host.joints.ask('account');
      if (!account) return { refused: 'New words need a voice to speak them, and none is set up on this computer.' };
      if (!(await account.signedIn())) return { signIn: true };
      const stretch = { src, text: text.trim(), start: from, end: to };
      const wish = paidWishes(host)(project, sender, 'have new words spoken');
      const stop = new AbortController();
      const stops = speaking.get(project) ?? new Set();
      // `add` returns the set itself, so the project keeps one set for all that is being spoken in
      // it.
      speaking.set(project, stops.add(stop));
      const parts = { ...voices.forPerson(undo), pages: voices.pages, wordsOf: voices.wordsOf };
      try {
        const spoken = await payingOf(host).consent.with(wish, async () =>
          fixWords(project, stretch, parts, AbortSignal.any([signal, stop.signal])),
        );
        return 'answer' in spoken ? { refused: spoken.answer, ...(spoken.need && { need: spoken.need }) } : spoken;
      } catch (failure) {
        // The stop handler alone aborts `stop`, so a wanted stop is answered quietly while other
        // failures are thrown.
        if (stop.signal.aborted) return { stopped: true };
        throw failure;
      } finally {
        // Takes out this run's controller and leaves the others of the project, which can still be
        // stopped.
        stops.delete(stop);
      }
    },
    async 'words:stopSpeaking'(_event, folder) {
      // Stops whatever is being spoken for the project, not one chosen stretch; with nothing under
      // way it does nothing.
      for (const stop of speaking.get(await open.check(folder)) ?? []) stop.abort();
    },
  } satisfies Partial<Handlers<typeof voicesBridge & typeof wordsBridge>>;
}
