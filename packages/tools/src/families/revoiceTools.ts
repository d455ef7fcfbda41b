/*
 * Gives the speakers of a video another voice, for a clip on a page or for a file of the project.
 * Payer, target, kind of file, played stretch and words are settled first, so those refusals come
 * before the person is asked and before anything is paid. Then `revoice` runs inside `allowed`,
 * and for a clip the page is changed to play the new file. A failure in that last step is told
 * apart from the others, because the paid file already exists.
 */
import { derivedClipMarkup } from '@vantora/core/source/derived/changedInPlace.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { LONGEST, revoice } from '@vantora/making/revoice/revoice.ts';
import type { SpeechParts } from '@vantora/making/voices/speech.ts';
import { readClip } from '@vantora/pictures/placeClip.ts';
import { placeOf } from '@vantora/pictures/placeResult.ts';
import type { KeyCards } from '@vantora/runs/keyCards.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { findTarget, type PictureTarget } from '../pictures/pictureTarget.ts';
import { type ToolCall, type ToolFamily, tool } from '../tool.ts';
import { writeInTurn } from '../writeInTurn.ts';

interface RevoiceParts {
  voices: { forAgents: SpeechParts };
  recordings: { saidIn: (project: Folder, file: ProjectPath) => Promise<readonly TranscriptWord[] | undefined> };
  allowed: <Result>(project: Folder, action: string, work: () => Promise<Result>) => Promise<Result>;
  canMake: (call: Pick<ToolCall, 'job'>) => Promise<boolean>;
  keyCards: KeyCards;
}

/** Another voice for who speaks in a video. */
export function buildRevoiceTools({ allowed, canMake, keyCards, recordings, voices }: RevoiceParts): ToolFamily {
  return {
    isOffered: canMake,
    tools: [
      tool({
        name: 'voice.revoiceClip',
        teaches:
          'Let whoever speaks in a video clip have another voice: words, timing, picture and all other sounds stay. It costs the person credits. Takes one of their instant clones from media.find, and a recording of voices alone, or over an even sound such as a room or a street: where music lies under the words it refuses, and nothing is paid. Of a longer file it takes the first 180 s. Its words must be known (voice.transcribeAudio). `speaker` is the seat or label that the words have; without it everybody gets the voice. Called again with the same input it is not paid twice.',
        looksOnly: false,
        costs: true,
        input: {
          target: z.string().min(1).max(1000).describe('data-vna-id or selector of a clip, or a video file'),
          voice_id: z.string().min(1).max(200).describe('From media.find'),
          speaker: z.union([z.string().max(200), z.number()]).optional(),
        },
        async use({ speaker, target: name, voice_id }, call) {
          const { project, signal } = call;
          const { forAgents } = voices;
          // Read once and handed on as a value below, so the payer who was checked is the one used
          // for the work.
          const payer = forAgents.payer();
          if (!payer) throw new Refusal('Nobody is signed in who could pay for a voice.');
          const target = await findTarget(project, name);
          const { asset, element } = target;
          if (kindOf(asset) !== 'video')
            throw new Refusal('Re-voicing a video clip takes an mp4, webm or mov file. Nothing was made.');
          // A target without an element is a plain file: no stretch is set and no page is changed
          // for it.
          const played = element ? await playedBy(project, target) : undefined;
          const words = await recordings.saidIn(project, asset);
          if (!words) throw new Refusal(`Get the words of ${asset} first, with voice.transcribeAudio.`);
          const wish = { recording: asset, voice_id, words, played };
          // A seat may come as a number, so 0 becomes '0'. The test is against undefined, since a
          // plain truth test would take seat 0 for everybody.
          const speakers = speaker === undefined ? undefined : [String(speaker)];
          const made = await allowed(project, 'have a video spoken in another voice', async () =>
            revoice(project, { ...wish, speakers }, { ...forAgents, payer }, signal),
          );
          // `revoice` reports a refusal as an answer instead of throwing. If it names a need, the
          // card for it is shown in the chat before the refusal is thrown.
          if ('answer' in made) {
            if (made.need) keyCards.show(call.job, made.need, { makes: 'voice' });
            throw new Refusal(made.answer);
          }
          if (!element) return made;
          try {
            // The start of the played stretch goes along because the new file begins there: a clip
            // that started at 2.5 of the old file starts at 0 of the new one.
            return { ...made, vnaId: await show(project, target, made.path, played?.start ?? 0) };
          } catch (failure) {
            // A cancelled call ends as cancelled and not as a refusal about the page.
            signal.throwIfAborted();
            // Names the saved path, so that the agent places this file by hand and doesn't order
            // the voice a second time.
            throw new Refusal(
              `The re-voiced video is saved as ${made.path}, but the clip wasn't replaced: ${(failure as Error).message} Reuse the saved file; do not generate it again.`,
              { cause: failure },
            );
          }
        },
      }),
    ],
  };
}

/**
 * Finds the stretch of the file that a clip really plays, and refuses one that can't be re-voiced.
 * Call it only for a target with an element, as it relies on one being there.
 */
async function playedBy(project: Folder, { asset, element }: PictureTarget) {
  const { page, selector, vnaId } = element!;
  const { span } = await readClip(project, {
    page,
    element: vnaId === undefined ? { selector: selector! } : { vnaId },
  });
  // A missing span stands for a loop: such a clip has no single stretch to take.
  if (!span) throw new Refusal('That clip loops; re-voice its file instead.');
  // A clip without an end of its own runs to the end of the file, so the file is measured: from
  // 2.5 in a 10 s file it plays 7.5 s.
  const end = span.end ?? (await probe(await insideProject(project, asset))).seconds;
  const seconds = (end ?? 0) - span.start;
  // An unknown length counts as 0 and ends here, and written this way round the test also catches
  // NaN.
  if (!(seconds > 0)) throw new Refusal("That clip's played duration couldn't be read. Nothing was made.");
  // Checked against the played stretch, not the whole file, so a short clip from a long recording
  // passes.
  if (seconds > LONGEST)
    throw new Refusal(`That clip plays ${Math.round(seconds)} s; a re-voice takes at most ${LONGEST} s.`);
  return span;
}

/** The clip plays the new video from the same moment on. */
async function show(project: Folder, { asset, element }: PictureTarget, file: ProjectPath, mediaStart: number) {
  const { page, selector, vnaId } = element!;
  // Read only now, after the long work, so the change is made to the page as it is at this moment.
  const before = (await readInside(project, page)).toString('utf8');
  const place = placeOf(page, new Set(await listPaths(project)));
  const target = vnaId === undefined ? { selector: selector! } : { vnaId };
  const after = derivedClipMarkup(before, place, { target, asset, file, edit: 're-voiced', mediaStart });
  // The old text goes along with the new one, so the write is given what the change was based on.
  await writeInTurn(project, [{ path: page, before, after: after.html }], 'the new voice was made');
  // Null tells the agent that the changed clip has no id to name it by.
  return after.vnaId ?? null;
}
