/*
 * Puts the work on filmed material within the agent's reach: softening cuts, fitting a take to
 * other footage, telling which camera shows whom and finding a person again. The tools check
 * input, bind the project and the signal to what the footage code needs, and leave the analysis to
 * it. Blending rewrites the film page and reports progress through the job's notice, while a
 * fitted take comes into the project through `bringIn`. The heavier modules are imported when
 * their tool is first used, not at start.
 */
import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { People } from '@vantora/footage/faces/people.ts';
import type { SubjectOf } from '@vantora/footage/takes/personMatte.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { ImportRequest } from '@vantora/media/importAssets.ts';
import type { ImportAnswer } from '@vantora/studio-contracts/media/importRecords.ts';
import type { PictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import type { PictureModels } from '@vantora/pictures/pictureModels.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { toRational } from '@vantora/studio-contracts/exports/frameRate.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { tool, type ToolFamily } from '../tool.ts';
import { writeInTurn } from '../writeInTurn.ts';

interface FootageToolParts {
  runs: { table: Pick<JobTable, 'find' | 'publish'> };
  wordEdits: { wordsOf: (project: Folder, recording: ProjectPath) => Promise<readonly TranscriptWord[]> };
  /**
   * Shared by the tools: `lookAt` serves takes and camera seats, `people` the search for a person,
   * and blending receives all three.
   */
  footage: { lookAt: LookAt; copies: Folder; people: People };
  /** Tell a person from the room behind them. */
  pictures: { engine: Pick<PictureEngine, 'request'>; models: Pick<PictureModels, 'isHere'> };
  bringIn: (request: ImportRequest) => Promise<ImportAnswer>;
}

const file = z.string().min(1).describe('Video of the project');

/**
 * Used both for seconds of the film and for seconds of a recording; which one is meant stands with
 * each field.
 */
const seconds = z.number().min(0);

/** Work on what a camera has filmed. */
export function buildFootageTools(parts: FootageToolParts): ToolFamily {
  const { bringIn, footage, pictures, runs, wordEdits } = parts;
  const { table } = runs;
  // Built here but handed over by `footage.matchTake` alone, and there on condition that the model
  // is present.
  const subjectOf: SubjectOf = (frame, signal) => pictures.engine.request('followThing', { frame }, signal);
  return {
    tools: [
      tool({
        name: 'footage.blendCuts',
        teaches:
          'Makes the jumps soft that a talk has where words were cut out of it: a few frames lead from one side of each cut to the other. Take it when the cutting is done, for one camera that stands still; after more cuts, take it again, which makes all of them anew. A cut stays hard where the person has moved too far, where the clip is animated or another picture covers it, or where you name it in `keepHard`; the answer tells which, and why. `fps` is the frame rate of the export: at another one the film plays its cuts hard.',
        looksOnly: false,
        input: {
          fps: z.number().min(10).max(120).default(30),
          keepHard: z.array(seconds).max(500).default([]).describe('Seconds of the film: cuts that are to stay'),
        },
        async use({ fps, keepHard }, { project, job: id, signal }) {
          const job = id === undefined ? undefined : table.find(id);
          // Kept so that the job's own notice can be put back once the progress messages are over.
          const notice = job?.notice;
          // Without a job there is nowhere to show progress, and the work goes on in silence.
          // Publishing is what makes the changed notice known, so it follows the assignment.
          const show = (words: string | undefined) => {
            if (!job) return;
            job.notice = words;
            table.publish(job);
          };
          // Read once and used three times: as the input of the blending, to see whether anything
          // changed, and as the earlier text given with the write.
          const before = String(await readInside(project, FILM_PAGE));
          try {
            const { blendCuts } = await import('@vantora/footage/seams/blendCuts.ts');
            const { blended, hard, html } = await blendCuts(project, before, {
              ...{ fps: toRational(fps), keepHard, signal, ...footage },
              // Binds the project, so the blending code asks for the words of a recording by its
              // path alone.
              wordsOf: (recording) => wordEdits.wordsOf(project, recording),
              tell: ({ done, label, total }) =>
                show(label === 'copies' ? 'Reading the footage…' : `Blending cuts: ${done} of ${total}`),
            });
            // Both lists empty means there was no cut to consider. If cuts were found but all
            // stayed hard, that is an answer with reasons, not a refusal.
            if (!blended.length && !hard.length)
              throw new Refusal(
                'The film has no cut between two pieces of one recording. Cut words out of a talk first.',
              );
            // An unchanged page is not written, so a call that alters nothing makes no write in
            // this turn.
            if (html !== before)
              await writeInTurn(project, [{ path: FILM_PAGE, before, after: html }], 'the cuts were blended');
            return { blended, hard };
          } finally {
            // Runs after success, refusal and abort alike; otherwise the last "Blending cuts"
            // message would stay on the job. If there was no notice before, this clears it.
            show(notice);
          }
        },
      }),
      tool({
        name: 'footage.matchTake',
        teaches:
          'Makes a take that was filmed or made elsewhere fit the footage that it stands in: bars are cut away, the picture gets the footage’s size, and its colors those of the footage, by the face. Answers the file to place in the film, which is the take itself where it fits already. With `to` and `punch` the take comes that much closer, and `joins` are short clips that lead into it and out of it: lay each over its cut, its middle on the cut.',
        looksOnly: false,
        input: {
          take: file,
          src: file.describe('The footage that it stands in'),
          at: seconds.describe('Second of that footage where the take begins'),
          to: seconds.optional().describe('Where the footage goes on'),
          punch: z.number().min(1).max(2).optional().describe('How much closer: 1.2'),
        },
        async use({ take, ...request }, { project, signal }) {
          const { lookAt } = footage;
          // Turns a file that was made during fitting into one of the project, and answers its
          // path there. One file goes in for each call, so the first entry of the answer is the
          // one that belongs to it.
          const place = async (made: string, name: string) =>
            (await bringIn({ project, signal, files: [{ file: made, name }] })).files[0]!.relPath;
          // Loaded when a take is first fitted; later calls get the same module again.
          const { fitTake } = await import('@vantora/footage/takes/fitTake.ts');
          // Nobody waits for a download that they have not asked for.
          const matte = (await pictures.models.isHere()) ? { subjectOf } : {};
          // Where the model is missing, `subjectOf` is absent altogether, and `fitTake` has to do
          // without telling the person from the background.
          return fitTake(project, take, request, { lookAt, place, signal, ...matte });
        },
      }),
      tool({
        name: 'footage.cameraSeats',
        teaches:
          'Which camera shows whom, for a talk that several cameras have filmed: the people from left to right as the widest camera sees them, and for each other camera the number of the one it shows. Cut to the camera of whoever speaks.',
        input: { cameras: z.array(file).min(2).max(8) },
        async use({ cameras }, { project, signal }) {
          // The cameras are probed side by side. `map` keeps their order, and so does
          // `Promise.all` below, whichever finishes first.
          const read = cameras.map(async (name) => {
            // The name is kept for the answer, while probing needs the full path inside the
            // project.
            const path = await insideProject(project, name);
            // A file whose length cannot be told counts as 0 seconds long and does not end the
            // call.
            return { name, file: path, duration: (await probe(path, signal)).seconds ?? 0 };
          });
          const { findCameraSeats } = await import('@vantora/footage/faces/cameraSeats.ts');
          return findCameraSeats(await Promise.all(read), (path, at) => footage.lookAt(path, at, signal));
        },
      }),
      tool({
        name: 'footage.findPerson',
        teaches:
          'Whether somebody who is seen in other footage of the project is seen in a video as well, and in which of the others: to tell whether two clips show the same person.',
        input: { file, others: z.array(file).min(1).max(20) },
        async use({ file: path, others }, { project }) {
          // Two waits for each video: the first gets the started work, the second its end. The
          // lookup below depends on what was noted, so it must not begin earlier. The videos are
          // taken one after another, which keeps the load to one at a time.
          for (const other of others) await (await footage.people.notePeopleOf(project, other)).done;
          const known = await footage.people.knownPersonIn(project, path);
          // `alike` is given along with a match alone; null in `seenIn` means that nobody known
          // was recognised.
          return known ? { seenIn: known.file, alike: known.score } : { seenIn: null };
        },
      }),
    ],
  };
}
