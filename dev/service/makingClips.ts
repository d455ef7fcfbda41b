import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Runs ffmpeg with a temporary folder for its files. */
export async function inFolder(make: (folder: string) => Promise<string[]>, result: string): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-making-'));
  try {
    await runFfmpeg([...(await make(folder)), join(folder, result)]);
    return await readFile(join(folder, result));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Prompts that have had a bad take already. */
const leaked = new Set<string>();

/**
 * The guide again, with the face of the first photo in its middle. Where the prompt says "leaks once", the first take shows
 * whom it was to replace.
 */
export async function actAgain(
  prompt: string,
  {
    face: photo,
    guide,
    seconds,
    size: [width, height],
    voice,
  }: { face: Buffer; guide: Buffer; voice: Buffer | undefined; seconds: number; size: [number, number] },
): Promise<Buffer> {
  const leaks = /\bleaks once\b/.test(prompt) && !leaked.has(prompt);
  if (leaks) leaked.add(prompt);
  return inFolder(async (folder) => {
    const [film, face, sound] = [join(folder, 'guide.mp4'), join(folder, 'face'), join(folder, 'voice')];
    await writeFile(film, guide);
    await writeFile(face, photo);
    if (voice) await writeFile(sound, voice);
    const shown = `[0:v]fps=24,scale=${width}:${height},tpad=stop_mode=clone:stop_duration=${seconds}[film]`;
    const head = `[1:v]crop='min(iw,ih)':'min(iw,ih)',scale=-2:${Math.round(height * 0.4)}[face]`;
    const placed = leaks ? `${shown};[film]null[out]` : `${shown};${head};[film][face]overlay=(W-w)/2:(H-h)/2[out]`;
    return [
      ...['-i', film, ...(leaks ? [] : ['-i', face]), ...(voice ? ['-i', sound] : [])],
      ...['-filter_complex', placed, '-map', '[out]', ...(voice ? ['-map', `${leaks ? 1 : 2}:a`, '-af', 'apad'] : [])],
      ...['-t', String(seconds), '-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'veryfast', '-c:a', 'aac'],
    ];
  }, 'clip.mp4');
}
