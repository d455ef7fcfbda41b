import { opensInBrowser, showsInBrowser, soundsInBrowser } from '@vantora/ffmpeg/playable.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { droppedVideo } from '@vantora/media/droppedVideo.ts';
import { takeCopy } from '@vantora/media/takeCopy.ts';
import { videoAsMp4 } from '@vantora/media/videoAsMp4.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readVideoPicture } from '@vantora/studio-server/media/videoPicture.ts';
import { mkdtemp, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { posterFrom, type Poster } from './poster.ts';

const posterSize = { width: 960, height: 960 };

/** Keeps a video as an MP4 that every page plays, and answers a picture of it. */
export async function keepClip(file: string, clip: string, signal: AbortSignal): Promise<Poster | undefined> {
  const { unusable } = await droppedVideo(file);
  if (unusable) throw new Refusal(unusable);
  const media = await probe(file, signal);
  const isReady =
    media.containers.includes('mp4') && opensInBrowser(media) && showsInBrowser(media) && soundsInBrowser(media);
  // Beside its place, so that it gets there whole or not at all.
  const room = await mkdtemp(join(dirname(clip), '.incoming-'));
  try {
    const whole = join(room, 'clip.mp4');
    const kept = isReady ? whole : await videoAsMp4(file, room, { signal });
    if (isReady) await takeCopy(file, whole, { signal });
    const { seconds, video } = await probe(kept, signal);
    // Many films begin in the dark.
    const picture =
      video &&
      (await readVideoPicture(kept, video, Math.min(1, (seconds ?? 0) / 3), {
        type: 'jpeg',
        within: posterSize,
        signal,
      }).catch(() => undefined));
    await rename(kept, clip);
    return picture ? await posterFrom(picture) : undefined;
  } finally {
    await rm(room, { recursive: true, force: true });
  }
}
