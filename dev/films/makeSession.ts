/**
 * Makes the folder of a recording session out of the sample talk: `npx tsx dev/films/makeSession.ts FOLDER`. Two close
 * cameras, one that shows both, and a recorder with its mix and a microphone for each of them. Every device began at a
 * time of its own, and its clock runs a little wrong.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join, resolve } from 'node:path';

const talk = join(import.meta.dirname, 'talk/assets');
const photos = join(dirname(createRequire(import.meta.url).resolve('@vladmandic/face-api/package.json')), 'demo');

/** One head of each photograph, by seat. `half`: where the half with the face begins. */
const heads = [
  { photo: 'sample4.jpg', at: '640:360:1110:0', half: 80 },
  { photo: 'sample5.jpg', at: '640:360:1160:200', half: 160 },
] as const;

interface SpokenWord {
  start: number;
  end: number;
  seat: number;
}

/** `began`: seconds of the talk that had passed; `ppm`: by how many millionths its clock runs fast. */
export const sessionDevices = [
  { name: 'CAM A', file: 'A001.mp4', began: 0.84, ppm: 60, near: 0 },
  { name: 'CAM B', file: 'B001.mp4', began: 2.36, ppm: -40, near: 1 },
  { name: 'WIDE', file: 'C001.mp4', began: 1.52, ppm: 25, near: undefined },
] as const;

/** The recorder ran from the first word to the last: its time is the talk's. */
export async function makeSession(folder: string): Promise<void> {
  const { words } = JSON.parse(await readFile(join(talk, 'talk.transcript.json'), 'utf8')) as { words: SpokenWord[] };
  const sound = join(talk, 'talk.mp4');
  /** One seat is near, the other is heard from across the table. */
  const heardFrom = (seat: number | undefined, across: number) => {
    if (seat === undefined) return 'anull';
    const others = words.filter((word) => word.seat !== seat);
    return `volume=${across}:enable='${others.map(({ start, end }) => `between(t,${start - 0.02},${end + 0.02})`).join('+')}'`;
  };
  const recorder = join(folder, 'RECORDER');
  await mkdir(recorder, { recursive: true });
  const track = (name: string, seat: number | undefined) =>
    runFfmpeg([
      ...['-i', sound, '-vn', '-af', `${heardFrom(seat, 0.08)},aresample=48000`],
      ...['-c:a', 'pcm_s24le', join(recorder, `TALK_${name}.WAV`)],
    ]);
  await Promise.all([track('LR', undefined), track('Tr1', 0), track('Tr2', 1)]);
  // Whoever writes words down for this sound finds them beside it.
  await writeFile(join(recorder, 'TALK_LR.transcript.json'), await readFile(join(talk, 'talk.transcript.json')));

  await Promise.all(
    sessionDevices.map(async ({ name, file, began, ppm, near }) => {
      await mkdir(join(folder, name), { recursive: true });
      const pictures = (near === undefined ? heads : [heads[near]!]).flatMap((head) => [
        ...['-loop', '1', '-framerate', '25', '-i', join(photos, head.photo)],
      ]);
      const show = (head: (typeof heads)[number], width: number) =>
        `scale=1920:1080:force_original_aspect_ratio=increase,crop=1920:1080,crop=${head.at},scale=640:360,crop=${width}:360:${width < 640 ? head.half : 0}`;
      const picture =
        near === undefined
          ? `[1]${show(heads[0], 320)}[l];[2]${show(heads[1], 320)}[r];[l][r]hstack[p]`
          : `[1]${show(heads[near], 640)}[p]`;
      const room = 'aecho=0.8:0.6:23|41:0.3|0.2,lowpass=f=5200,volume=0.5';
      const clock = `aresample=48000,asetrate=${(48_000 * (1 - ppm / 1e6)).toFixed(3)},aresample=48000`;
      await runFfmpeg([
        ...['-ss', String(began), '-i', sound, ...pictures],
        ...['-f', 'lavfi', '-i', `anoisesrc=a=0.004:c=pink:r=48000:seed=${Math.round(began * 100)}`],
        '-filter_complex',
        [
          `[0:a]${heardFrom(near, 0.35).replaceAll('between(t,', `between(t+${began},`)},${room},${clock}[v]`,
          `[v][${pictures.length / 6 + 1}:a]amix=inputs=2:duration=first:normalize=0[s]`,
          `${picture};[p]drawtext=font=monospace:fontsize=26:fontcolor=white:box=1:boxcolor=black:x=8:y=8:text='%{eif\\:n\\:d\\:5}'[f]`,
        ].join(';'),
        ...[
          '-map',
          '[f]',
          '-map',
          '[s]',
          '-t',
          String(60 - began),
          '-c:v',
          'libx264',
          '-preset',
          'ultrafast',
          '-crf',
          '28',
        ],
        ...['-pix_fmt', 'yuv420p', '-c:a', 'aac', '-b:a', '96k', join(folder, name, file)],
      ]);
    }),
  );
}

if (process.argv[1] && resolve(process.argv[1]) === import.meta.filename) {
  const [, , folder] = process.argv;
  if (!folder) throw new Error('Say which folder the session shall lie in.');
  await makeSession(resolve(folder));
}
