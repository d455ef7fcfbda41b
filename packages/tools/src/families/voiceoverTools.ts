/*
 * Offers an agent three paid tools: speaking a text, matching lips to a recording, and cloning a
 * voice. Each one checks its input, then does the paid work inside a callback given to `allowed`,
 * and reads the outcome from the fields of the result, not from an exception. An outcome that
 * holds neither a result nor a job still in work goes through `refuse`, which may show a key card
 * and then throws a `Refusal`. Speech alone reports its credits through `spent`.
 */
import { lipsync } from '@vantora/making/lips/lipsync.ts';
import { refuseReference } from '@vantora/making/references/referenceGuard.ts';
import type { Refused } from '@vantora/making/reply.ts';
import { cloneVoice } from '@vantora/making/voices/cloneVoice.ts';
import { deliverySettings, expressiveEngine, isEngineRefused } from '@vantora/making/voices/delivery.ts';
import { cloneRefusal, kindOfVoice, makeSpeech, type SpeechParts } from '@vantora/making/voices/speech.ts';
import type { VoicePages } from '@vantora/making/voices/voicePages.ts';
import type { KeyCards } from '@vantora/runs/keyCards.ts';
import { voicePrice } from '@vantora/studio-contracts/making/prices.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { withEvidence } from '../evidence/withEvidence.ts';
import { type ToolCall, type ToolFamily, tool } from '../tool.ts';
import type { AllowPaid, NoteSpent } from './makingTools.ts';

interface VoiceoverParts {
  voices: { pages: VoicePages; forAgents: SpeechParts };
  /** The person is asked where somebody else's work may have led to it. */
  allowed: AllowPaid;
  /** Somebody is signed in who can pay, and the request may make media. */
  canMake: (call: Pick<ToolCall, 'job'>) => Promise<boolean>;
  /** Tell the person what lacks. */
  keyCards: KeyCards;
  /**
   * Called after a speech has a file and a price other than zero; the lip and clone tools don't
   * call it.
   */
  spent: NoteSpent;
}

/** Shorter than an agent’s patience with a tool. */
const waitMs = 590_000;

/** Voices that speak what the film needs said. */
export function buildVoiceoverTools({ allowed, canMake, keyCards, spent, voices }: VoiceoverParts): ToolFamily {
  // Ends the call by throwing, so the return type is `never` and callers can write `return
  // refuse(...)` without a result of their own. The card is shown first, and only when the refusal
  // names a `need`; `prompt` is left off the card when it is empty or not given.
  const refuse = ({ answer, need }: Refused, { job }: ToolCall, makes: string, prompt?: string): never => {
    if (need) keyCards.show(job, need, { makes, ...(prompt && { prompt }) });
    throw new Refusal(answer);
  };

  // All three tools are offered under the one condition `canMake`.
  return {
    isOffered: canMake,
    tools: [
      tool({
        name: 'voice.generateVoiceover',
        teaches:
          'Have a text spoken into the project; this costs the person credits. Write for the ear: short sentences, numbers as they are said, no lists. About 2.5 words a second; leave the picture room to breathe. The answer has the file, its length and the time of each word: cut and animate on those. The same text and voice again give the same file and cost nothing.',
        looksOnly: false,
        costs: true,
        input: {
          text: z.string().trim().min(1).max(5000),
          voice_id: z.string().min(1).max(200).describe('From media.find'),
          language: z.string().min(2).max(32).optional(),
          speed: z.number().min(0.5).max(2).optional(),
          delivery: z
            .object({
              speed: z.number().min(0.5).max(2).optional(),
              emotion: z.string().trim().min(1).max(60).optional().describe('As "calm" or "excited"'),
              expressiveness: z.number().min(0).max(1).optional(),
            })
            .optional()
            .describe('How it is said. A voice takes what it can, and the answer names the rest'),
        },
        // `delivery` is taken out of the wish because it can't go to `makeSpeech` as it is:
        // `deliverySettings` first turns it into settings that fit the kind of voice.
        async use({ delivery, ...wish }, call) {
          const { job, order = 'app', project, signal } = call;
          const refused = await cloneRefusal(voices.pages, wish, signal);
          if (refused) throw new Refusal(refused);
          // `kind` is undefined in two cases: no delivery was asked for, or the lookup gave none.
          // Later code therefore tests `delivery` as well before it draws anything from a missing
          // kind.
          const kind = delivery && (await kindOfVoice(voices.pages, wish.voice_id, signal));
          const { note, settings = {} } = delivery ? deliverySettings(kind, delivery) : {};
          // The key is built from the order, the wish and the delivery as asked, not from the
          // settings derived from it or the engine. Both tries below thus share one key, while
          // another order or a changed word gives a new one.
          const callKey = JSON.stringify(['voiceover', order, { ...wish, delivery }]);
          // Spread order matters: a setting that comes from `delivery` replaces a field of the
          // same name in the wish, and an engine passed in replaces both.
          const speak = async (engine?: string) =>
            makeSpeech(
              project,
              { ...wish, ...settings, ...(engine && { engine }) },
              { callKey, signal },
              voices.forAgents,
            );
          const made = await allowed(project, 'have a text spoken', async () => {
            // The expressive engine is tried when a delivery was asked for and the kind of voice
            // is not known. Otherwise no engine is passed here.
            const first = await speak(delivery && kind === undefined ? expressiveEngine : undefined);
            // A second try needs an answer without a `need`, recognised as a refusal of the
            // engine. With a `need`, the person must act first, so another engine would not help
            // and the first answer stands.
            const isRefused = 'answer' in first && !first.need && isEngineRefused(first.answer);
            const speech = isRefused ? await speak() : first;
            // Read just now, to see whether it can speak.
            const own = await voices.pages.readAll('private', signal);
            // Gives no clone when the list can't be read or doesn't hold this voice. The price is
            // then reckoned as for an instant one; only a clone found with the mode "professional"
            // changes that.
            const clone = 'voices' in own && own.voices.find((voice) => voice.voice_id === wish.voice_id);
            const voice_mode = clone && clone.mode === 'professional' ? clone.mode : 'instant';
            const credits = voicePrice({ prompt: wish.text, voice_mode }).amount;
            // Nothing is noted for a refused speech or for a price of zero. The id is a hash of
            // `callKey`, so the same request in the same order has the same id each time.
            if ('path' in speech && credits)
              spent(job, {
                ...{ id: contentHash(callKey), credits, what: 'Voice' },
                ...{ how: wish.text, files: [speech.path] },
              });
            return speech;
          });
          // The text goes along as the prompt, so that a key card can show what was to be spoken.
          if ('answer' in made) return refuse(made, call, 'voiceover', wish.text);
          // `note` comes from `deliverySettings` and is left out, not sent as undefined, when
          // there is none.
          return { ...made, ...(note !== undefined && { note }) };
        },
      }),
      tool({
        name: 'video.lipsync',
        teaches:
          'Match the lips of a person in a video to another recording: a new line, a translation, a better take of the voice. It costs the person credits. Give the recording the length of the video: a longer one is cut, and a shorter one ends in silence. One face, seen well and from the front, works best. The same files again go on with the same order and are not paid twice.',
        looksOnly: false,
        costs: true,
        input: {
          video: z.string().min(1).max(1000).describe('Video of the project'),
          audio: z.string().min(1).max(1000).describe('Recording of the project that is spoken'),
        },
        // There are three outcomes: a `path` is answered with evidence of the edited video, a job
        // still "processing" is handed back as it is, and the rest is refused. The wait is bounded
        // by `waitMs`, 590 seconds.
        async use(wish, call) {
          const { project, signal } = call;
          const made = await allowed(project, 'match lips to a recording', async () =>
            lipsync(project, wish, { signal, waitMs }, voices.forAgents),
          );
          if ('path' in made) return withEvidence(project, made, { signal, edited: true });
          return 'status' in made && made.status === 'processing' ? made : refuse(made as Refused, call, 'video');
        },
      }),
      tool({
        name: 'voice.cloneVoice',
        teaches:
          'Makes an instant clone from one recording of one speaker in the project (an audio or video file; its first 3 minutes are sent) and waits until it can speak, usually seconds. Only when the person asks for a clone of their own voice. ACTIVE goes straight to voice.generateVoiceover, and it is in media.find’s your_clones. If it is still being made when the call’s time is up, it is listed there once it can speak; don’t make it again.',
        looksOnly: false,
        costs: true,
        input: {
          recording: z.string().min(1).describe('Audio or video file of the project with one speaker'),
          name: z.string().trim().min(1).max(64).describe('How the new voice is listed'),
          language: z.string().min(1).max(32).optional().describe('Code such as "en"; detected when left out'),
        },
        // The checks run from the recording to the payer before `allowed` is reached, so a
        // recording that is turned down or a missing payer stops the call before any cloning
        // begins.
        async use({ recording, ...what }, call) {
          const { project, signal } = call;
          await refuseReference(project, recording);
          const file = await insideProject(project, recording);
          const payer = voices.forAgents.payer();
          if (!payer) throw new Refusal('Nobody is signed in who could pay for a voice.');
          // Holds the recording's path as it was asked, with the name and the language. Another
          // name for the same recording is therefore another key.
          const callKey = JSON.stringify(['voice', recording, what]);
          const made = await allowed(project, 'make a voice', async () =>
            cloneVoice(project, { file, ...what, callKey }, payer, signal),
          );
          if (!('voice_id' in made)) return refuse(made, call, 'voice');
          // A voice still PENDING leaves the voice pages as they are. In any other state they are
          // told to forget what they hold, since the new voice may be missing from it.
          if (made.status !== 'PENDING') voices.pages.forget();
          return made;
        },
      }),
    ],
  };
}
