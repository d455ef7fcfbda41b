/*
 * Has recordings spoken again in another voice: fresh bytes from a page, or a video that is in a
 * project already. Both ways check the project, need a payer and do their work inside the consent;
 * an `answer` in the outcome turns into a refusal for the page, and anything else is ready.
 * `wordsOf` supplies words with the voices told apart, both for listing the speakers and for the
 * video. `partsFor` bundles what the making needs from the app: paying, the service's address,
 * keeping words and importing the result.
 */
import type { Payer } from '@vantora/account/paying/payer.ts';
import { hearSpeakers, LONGEST, revoice } from '@vantora/making/revoice/revoice.ts';
import { withVoicesApart } from '@vantora/making/revoice/speakers.ts';
import { speakAnew } from '@vantora/making/revoice/speakAnew.ts';
import type { voicesBridge } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';
import { projectsOf } from '../projects/projectService.ts';
import { transcriptsOf } from '../words/transcriptService.ts';
import { paidWishes } from './paidWishes.ts';
import { voicesOf } from './voiceService.ts';

const signInFirst = 'Sign in with your Zentrik account, or add your API key, to have another voice speak.';
/**
 * Counted in bytes; a recording of exactly this size still passes.
 */
const mostBytes = 64_000_000;

/** Videos of a project, spoken again in one of the person's voices. */
export function buildRevoiceHandlers(host: Host) {
  const { open } = projectsOf(host);
  const voices = voicesOf(host);
  const transcripts = transcriptsOf(host);

  async function wordsOf(project: Folder, recording: ProjectPath, signal: AbortSignal) {
    const file = await insideProject(project, recording);
    const heard = await transcripts.transcribe(project, recording, { signal });
    // A `code` marks a transcript that did not come about, and its reason becomes the sentence
    // that the person reads.
    if ('code' in heard) throw new Refusal(heard.reason);
    // Voices are told apart up to `LONGEST`, the same limit by which `isCut` is decided further
    // down.
    return withVoicesApart(file, heard.words, { until: LONGEST, signal });
  }

  // The label ends up as the name of the import's step, which is why each handler passes its own.
  const partsFor = (payer: Payer, label: string) => ({
    payer,
    // Looked up at each use, so it follows the account as it is at that moment and is undefined
    // without one.
    serviceAddress: async () => (await host.joints.ask('account')?.access())?.address,
    keepWords: transcripts.known.keep,
    async importFile(project: Folder, file: string, name: string, signal: AbortSignal) {
      const { files } = await mediaOf(host).importInto({ project, files: [{ file, name }], signal, step: { label } });
      // One file goes in, so the first entry is the one that was imported.
      return files[0]!.relPath;
    },
  });

  return {
    async 'voices:mirror'({ sender, signal }, { bytes, projectPath, voice_id }) {
      const project = await open.check(projectPath);
      const payer = voices.payer();
      if (!payer) return { at: 'refused', need: 'key', message: signInFirst };
      // The declared types do not bind what a page really sends, so the bytes are checked at run
      // time. Something else, nothing at all and too much get the same answer, before the consent
      // begins.
      if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > mostBytes)
        return { at: 'refused', message: 'The recording could not be read. Record again.' };
      const wish = paidWishes(host)(project, sender, 'have a recording spoken in another voice');
      const parts = partsFor(payer, 'Spoke a recording with another voice');
      const said = { bytes, voice_id: String(voice_id) };
      const made = await payingOf(host).consent.with(wish, () => speakAnew(project, said, parts, signal));
      if ('answer' in made) return { at: 'refused', message: made.answer, ...(made.need && { need: made.need }) };
      return { at: 'ready', value: made };
    },

    async 'voices:speakers'({ signal }, folder, recording) {
      const project = await open.check(folder);
      const path = String(recording);
      return hearSpeakers(project, path, await wordsOf(project, path, signal), signal);
    },

    async 'voices:mirrorVideo'({ sender, signal }, { projectPath, recording, speakers, voice_id }) {
      const project = await open.check(projectPath);
      const payer = voices.payer();
      if (!payer) return { at: 'refused', need: 'key', message: signInFirst };
      const parts = partsFor(payer, 'Gave a video another voice');
      const wish = paidWishes(host)(project, sender, 'have a video spoken in another voice');
      // The words are read inside the callback, so transcribing for this request does not start
      // before the consent lets the work run.
      const made = await payingOf(host).consent.with(wish, async () => {
        const words = await wordsOf(project, String(recording), signal);
        const wanted = { recording, voice_id: String(voice_id), speakers: speakers?.map(String), words };
        return revoice(project, wanted, parts, signal);
      });
      if ('answer' in made) return { at: 'refused', message: made.answer, ...(made.need && { need: made.need }) };
      // Tells the page that the video went beyond the limit; one of exactly `LONGEST` does not
      // count as cut.
      return { at: 'ready', value: { path: made.path, isCut: made.ofSeconds > LONGEST } };
    },
  } satisfies Partial<Handlers<typeof voicesBridge>>;
}
