import type { CodecMap, MediaSourceFacts } from '@vantora/core/marks.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { opensInBrowser, showsInBrowser, soundsInBrowser } from '@vantora/ffmpeg/playable.ts';
import { probe, type MediaFacts } from '@vantora/ffmpeg/probe.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { readFacts } from '../files/projectFiles.ts';
import { createRecentlyUsed } from './recentlyUsed.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';

const kept = 2000;
const probedAtOnce = 4;

/** Why a browser could not show the film as it is; nothing where it can. */
export function whyConverted(media: MediaFacts): CodecMap[string] | undefined {
  const { video } = media;
  if (!video) return undefined;
  const variant = video.hasAlpha ? 'vp8' : 'h264';
  if (!showsInBrowser(media) || !soundsInBrowser(media) || !opensInBrowser(media)) return { variant, why: 'codec' };
  // Other than 4:2:0 or with more than 8 bits, H.264 is left to professional decoders.
  if (video.codec === 'h264' && !/^yuvj?420p$/.test(video.pixelFormat)) return { variant, why: 'codec' };
  return video.hdr ? { variant, why: 'hdr' } : undefined;
}

function sourceFactsOf({ seconds, video, audio }: MediaFacts): MediaSourceFacts {
  const rate = video?.frameRate;
  return {
    duration: video?.seconds ?? seconds,
    width: video?.width ?? null,
    height: video?.height ?? null,
    framesPerSecond: rate ? rate.num / rate.den : null,
    codec: video?.codec ?? null,
    bitDepth: Number(/p(\d\d)(?:le|be)$/.exec(video?.pixelFormat ?? '')?.[1] ?? 8),
    hasAudio: audio !== null,
    hasAlpha: video?.hasAlpha ?? false,
  };
}

/** Each file is asked once as long as it does not change; null for what is no media file. */
export function createMediaFacts() {
  const known = createRecentlyUsed<Promise<MediaFacts | null>>({ count: kept });
  const inSlot = createSlots(probedAtOnce);

  async function factsOf(project: Folder, path: ProjectPath): Promise<MediaFacts | null> {
    const facts = await readFacts(project, path);
    if (!facts) return null;
    const file = join(project, path);
    const key = `${file}\n${facts.size}:${facts.modifiedAtMs}`;
    const unread = (failure: unknown) => {
      // A busy computer, or one without ffprobe, says nothing about the file.
      if (!(failure instanceof MediaFailure) || failure.reason === 'silent' || failure.reason === 'missing')
        known.forget(key);
      return null;
    };
    return (
      known.get(key) ??
      known.keep(
        key,
        inSlot(() => probe(file).catch(unread)),
      )
    );
  }

  return {
    factsOf,
    /** What could not be asked so far may be now. */
    forget: known.clear,
    secondsOf: async (project: Folder, path: ProjectPath) => (await factsOf(project, path))?.seconds ?? 0,
    async forPreview(project: Folder, paths: readonly ProjectPath[]) {
      const codecs: CodecMap = {};
      const facts: Record<string, MediaSourceFacts> = {};
      await Promise.all(
        paths.map(async (path) => {
          const media = await factsOf(project, path);
          if (!media) return;
          const converted = whyConverted(media);
          if (converted) codecs[path] = converted;
          facts[path] = sourceFactsOf(media);
        }),
      );
      return { codecs, facts };
    },
  };
}

export type ProjectMediaFacts = ReturnType<typeof createMediaFacts>;
