/*
 * Turns a wish into a saved job without ordering a take. The stretch is checked and split into
 * shots, a performer is chosen, the shots are cut into pieces and the new person's faces are read;
 * a question or limit on the way returns an `answer` and no job. After that come the stored faces,
 * a contact sheet for each piece and the sound, and the job is saved last. Shots and pieces count
 * frames from the start of the stretch, while ffmpeg gets seconds of the source file.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { LookAt } from '@vantora/footage/faces/face.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { insideProject, replaceUnder } from '@vantora/system/files/insideProject.ts';
import { randomBytes } from 'node:crypto';
import { refuseReference } from '../references/referenceGuard.ts';
import { choosePerformer } from './choosePerformer.ts';
import type { FaceStore } from './faceStore.ts';
import { jobFolder, mostPieces, type ReperformAsk, type ReperformJob, saveJob } from './job.ts';
import type { SourceStretch } from './joinTakes.ts';
import { cutSound } from './motionGuide.ts';
import { framesIn, type PieceCut, secondsOf } from './planFrames.ts';
import { findShots, planPieces } from './planPieces.ts';
import { readCast } from './readCast.ts';
import { readSignature } from './signature.ts';
import { type Word, withWords } from './withWords.ts';

export interface ReperformWish extends Omit<ReperformAsk, 'references' | 'takes'> {
  /**
   * Paths as the caller gave them; the job's `ask` holds the references that `readCast` returns
   * instead.
   */
  references: ProjectPath[];
  face_clip?: ProjectPath | undefined;
  performer?: string | undefined;
  /**
   * Seconds into the source video; 0 when left out.
   */
  reference_start?: Seconds | undefined;
  duration?: Seconds | undefined;
  takes?: number | undefined;
  name?: string | undefined;
}

export interface PlanParts {
  lookAt: LookAt;
  faces: FaceStore;
  importFile: (file: string, name: string) => Promise<ProjectPath>;
  /** What is said in a recording, where that is written down already. */
  wordsOf: (recording: ProjectPath) => Promise<readonly Word[] | undefined>;
  signal: AbortSignal;
}

const usualTakes = 4;

/** How a person would be put in the place of another one. Costs nothing; the answer is for the agent. */
export async function planReperformance(
  project: Folder,
  { duration, face_clip: clip, name, performer: letter, reference_start: start = 0, takes, ...wish }: ReperformWish,
  { faces, importFile, lookAt, signal, wordsOf }: PlanParts,
): Promise<object> {
  const { reference_video: video, references: photos } = wish;
  if (!/\.(?:mp4|webm|mov)$/i.test(video))
    throw new Refusal('reference_video must be a project video (mp4, webm or mov).');
  const file = await insideProject(project, video);
  if (clip === undefined && !photos.length)
    throw new Refusal(
      "Name a few seconds of video of the person looking at the camera as face_clip (or their photos as references, all from one sitting): their face replaces the performer's.",
    );
  for (const path of clip === undefined ? photos : [clip]) await refuseReference(project, path);
  const facts = await probe(file, signal);
  const length = facts.video?.seconds ?? facts.seconds ?? 0;
  // Clipped to what is left of the video: with a length of 10 and a start of 3, no duration or one
  // of 20 both give 7. A start beyond the end gives a negative number, which is refused below.
  const seconds = Math.min(duration ?? Infinity, length - start);
  if (!facts.video || seconds <= 0)
    throw new Refusal(`${video} has no picture from ${start} s on. Nothing was paid for.`);

  const all = findShots(await readSignature(file, { start, seconds }, signal));
  const chosen = await choosePerformer(project, file, { letter, shots: all, start }, { lookAt, signal });
  // More is needed from the caller first, so the answer goes back before a job id exists.
  if ('answer' in chosen) return chosen;
  const cuts = planPieces(chosen.shots);
  // Tested before `readCast`, which is handed `importFile`, so a plan that is too long ends
  // without reaching it.
  if (cuts.length > mostPieces)
    return {
      answer: `That takes ${cuts.length} pieces, and one re-performance has at most ${mostPieces}. Name a shorter stretch with reference_start and duration. Nothing was paid for.`,
    };
  const cast = await readCast(project, { clip, photos }, { lookAt, importFile, signal });
  if ('answer' in cast) return cast;

  const id = randomBytes(6).toString('hex');
  // Word times count from the start of the recording and pieces from the start of the stretch:
  // with a start of 10, a word at 12.5 moves to 2.5, and one at 9 to -1.
  const job: ReperformJob = {
    ...{ id, start, seconds, shots: chosen.shots, kept: chosen.kept },
    ask: { ...wish, references: cast.references, takes: takes ?? usualTakes },
    pieces: withWords(
      cuts.map((cut) => ({ ...cut, takes: [], want: 1 })),
      ((await wordsOf(video)) ?? []).map((word) => ({ ...word, start: word.start - start })),
    ),
    ...(name !== undefined && { name }),
  };
  // Face data goes to the store under the job's id; the job record itself carries none.
  await faces.keep(id, { cast: cast.cast, performer: chosen.embedding });
  const source = { file, start, seconds };
  const sheets = await drawSheets(project, id, { pieces: cuts, source }, signal);
  // `cutSound` fails on a source without sound, so the path is set only where the probe found
  // some.
  const audio = facts.audio ? `${jobFolder(id)}/plan.m4a` : undefined;
  if (audio) await replaceUnder(project, audio, (temporary) => cutSound(source, temporary, signal));
  // Saved after faces, sheets and sound, so a failure in those steps leaves no job that lacks
  // them.
  await saveJob(project, job);
  return {
    job_id: id,
    answer: [
      `Re-performance ${id} is planned in ${cuts.length} pieces over ${chosen.shots.length} shot(s)${chosen.kept.length ? `; ${chosen.kept.length} other shot(s) stay as they are` : ''}. Nothing was paid for yet.`,
      'Look at the sheets and write down how the person moves in each piece; without known words, have `audio` transcribed.',
      `Then call video.generate with reperform_job "${id}", \`notes\` (by piece: moves, line) and \`words\`: each piece costs one take of ${secondsOf(framesIn(5))} s, up to ${job.ask.takes} where one does not follow the source, and twice as many where it goes on showing who was filmed.`,
    ].join(' '),
    pieces: job.pieces.map(({ end, line, name: piece, start: from }, at) => ({
      ...{ name: piece, start: round(secondsOf(from)), end: round(secondsOf(end)), sheet: sheets[at]! },
      ...(line !== undefined && { line }),
    })),
    ...(audio !== undefined && { audio }),
  };
}

/**
 * For the answer only; the job keeps whole frames. One frame, 1/24 s, shows as 0.04.
 */
const round = (seconds: Seconds) => Math.round(seconds * 100) / 100;

const sheetFrames = 6;

/** Frames of each piece, in a row. */
async function drawSheets(
  project: Folder,
  id: string,
  { pieces, source }: { pieces: readonly PieceCut[]; source: SourceStretch },
  signal: AbortSignal,
): Promise<ProjectPath[]> {
  const { video } = await probe(source.file, signal);
  const looks = await toneMap(source.file, video);
  const sheets: ProjectPath[] = [];
  for (const { end, name, start } of pieces) {
    // Frames 48 to 144 in a stretch that starts at 10 s become 12 to 16 s of the file.
    const span: Span = { start: source.start + secondsOf(start), end: source.start + secondsOf(end) };
    const seconds = span.end - span.start;
    // The rate spreads six frames over the piece, 1.5 per second for 4 s, and `tile` joins them
    // into the single picture that `-frames:v 1` writes. Height follows from the width of 240,
    // rounded to an even number.
    const picture = [...looks, `fps=${sheetFrames / seconds}`, 'scale=240:-2', `tile=${sheetFrames}x1`].join();
    const sheet = `${jobFolder(id)}/${name}.jpg`;
    await replaceUnder(project, sheet, (temporary) =>
      runFfmpeg(
        [
          ...fileInput(source.file, '-ss', span.start.toFixed(3), '-t', seconds.toFixed(3)),
          ...['-an', '-frames:v', '1', '-vf', picture, '-q:v', '3', '-f', 'mjpeg', temporary],
        ],
        { signal },
      ),
    );
    // Sheets keep the order of the pieces, since the answer pairs them by index.
    sheets.push(sheet);
  }
  return sheets;
}
