/*
 * Decides which shots of a stretch are to be re-performed and which stay as filmed. The people
 * found in it are looked up by letter; where there are several and the letter fits nobody, each
 * gets a cropped portrait, and the caller receives that list with a question instead of a choice.
 * Otherwise the shots are split in two, and those in which the performer is alone are the ones to
 * replace.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { replaceUnder } from '@vantora/system/files/insideProject.ts';
import { findPeople, type Person } from './findPeople.ts';
import { jobsFolder } from './job.ts';
import type { Stretch } from './planFrames.ts';

interface PersonSheet {
  person: string;
  shots: number;
  seconds: Seconds;
  /** A picture of them. */
  sheet: ProjectPath;
}

export interface Performer {
  shots: Stretch[];
  /** These stay as they were filmed. */
  kept: Stretch[];
  embedding: number[];
}

/** Nothing is paid for a flash. */
const shortestShot = 12;

/** Whose shots are made again; where that has to be said first, who is there. */
export async function choosePerformer(
  project: Folder,
  file: string,
  { letter, shots, start }: { letter: string | undefined; shots: readonly Stretch[]; start: Seconds },
  { lookAt, signal }: { lookAt: LookAt; signal: AbortSignal },
): Promise<Performer | { people: PersonSheet[]; answer: string }> {
  const { people, shared } = await findPeople(lookAt, file, { shots, start }, signal);
  // Case does not matter. A letter that fits nobody counts as none: with several people the
  // question is asked again, with one person that person is taken anyway.
  const named = people.find(({ name }) => name === letter?.toUpperCase());
  if (people.length > 1 && !named)
    return {
      people: await Promise.all(people.map((person) => drawSheet(project, file, person, signal))),
      answer: `${people.length} people are in this video (each one's face is in people[].sheet). Only one is replaced: look at the sheets, and if the person didn't say whom, ask them; then call again with performer set to that letter (no reperform_job). The others' shots stay as they are. Nothing was paid for.`,
    };
  // Where nobody is seen, there is nobody to replace.
  const performer = named ?? people[0];
  if (!performer)
    return { people: [], answer: 'No face was found in this stretch of the video. Nothing was paid for.' };
  // The minimum length holds only for a performer chosen by letter: a shot from 100 to 111 is 11
  // long and stays as filmed, while one from 100 to 112 can be made again. Without a choice,
  // length does not matter.
  const isLong = ({ end, start: from }: Stretch) => !named || end - from >= shortestShot;
  // `performer.shots` and `shared` hold positions in `shots`, so this must be the same list, in
  // the same order, that was searched.
  const alone = new Set(performer.shots.filter((shot) => isLong(shots[shot]!) && !shared.has(shot)));
  if (!alone.size)
    return {
      people: [],
      answer: `Every shot of ${named?.name ?? 'the performer'} has another person's face in it too, and re-perform can replace only a person alone in a shot, so nothing would change. Nothing was paid for.`,
    };
  return {
    shots: shots.filter((_, at) => alone.has(at)),
    kept: shots.filter((_, at) => !alone.has(at)),
    embedding: performer.embedding,
  };
}

/** Of the face's height, on each side. */
const margin = 0.6;

async function drawSheet(
  project: Folder,
  file: string,
  { at, box, name, seconds, shots, size }: Person,
  signal: AbortSignal,
): Promise<PersonSheet> {
  const { video } = await probe(file, signal);
  const { height, width } = video!;
  const scale = width / size.width;
  // The box is in pixels of the searched picture, `size`, and is scaled to the source. With x 100,
  // h 50 and a source three times as wide, left is (100 - 30) * 3 = 210. Faces near an edge get
  // less margin, as all four sides are held inside the frame.
  const [left, top] = [box.x - margin * box.h, box.y - margin * box.h].map((side) =>
    Math.max(0, Math.round(side * scale)),
  );
  const right = Math.min(width, Math.round((box.x + box.w + margin * box.h) * scale));
  const bottom = Math.min(height, Math.round((box.y + box.h + margin * box.h) * scale));
  const crop = `crop=${right - left!}:${bottom - top!}:${left}:${top}`;
  const picture = [...(await toneMap(file, video)), crop, 'scale=320:-2'].join();
  // Named by letter alone, so a later search replaces the sheets of an earlier one.
  const sheet = `${jobsFolder}/people/${name}.jpg`;
  await replaceUnder(project, sheet, (temporary) =>
    runFfmpeg(
      [
        ...fileInput(file, '-ss', at.toFixed(3)),
        ...['-an', '-frames:v', '1', '-vf', picture, '-q:v', '3', '-f', 'mjpeg', temporary],
      ],
      { signal },
    ),
  );
  return { person: name, shots: shots.length, seconds: Math.round(seconds), sheet };
}
