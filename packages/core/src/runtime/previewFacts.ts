/*
 * Takes stock of a page as it is at the moment of the call and keeps nothing between calls. Codec
 * and bit depth come from the server's table on the page's window, while picture sizes come from
 * the video elements themselves. Motion blur is summed up apart from the rest, from the root's
 * attributes and the state handed in.
 */
import type { PlaybackHealth, PreviewFacts } from '@vantora/studio-contracts/preview/health.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { readMotionBlurSettings } from '../contract/motionBlur.ts';
import { HOST_ATTRIBUTES } from '../contract/names.ts';
import { PAGE_GLOBALS, type MediaSourceFacts } from '../marks.ts';
import { projectPath, withoutCopy } from './previewCopies.ts';
import type { Stage } from './stage.ts';

interface Parts {
  page: Document;
  stage: Stage;
  duration: number;
  copies: { allReady: () => boolean };
  /** When lighter copies took the place of files, in the film's time. */
  lighterAt: readonly Seconds[];
  timelines: { targets: () => Set<unknown> };
}

export function previewFacts({ page, stage, duration, copies, lighterAt, timelines }: Parts): PreviewFacts {
  const videos = new Map<string, PreviewFacts['videos'][number]>();
  // A page cannot see a file's codec: the server has told what it found.
  const told = page.defaultView as { [PAGE_GLOBALS.sourceFacts]?: Record<string, MediaSourceFacts> } | null;
  for (const video of page.querySelectorAll('video')) {
    const { videoWidth: width, videoHeight: height } = video;
    // The table goes by paths in the project, so a copy's parameters have to come off first. The
    // facts are then those of the file itself, even while a copy plays.
    const facts = told?.[PAGE_GLOBALS.sourceFacts]?.[projectPath(withoutCopy(video.getAttribute('src') ?? ''))];
    const { codec, bitDepth } = { codec: facts?.codec ?? 'unknown', bitDepth: facts?.bitDepth ?? 8 };
    // Two h264 clips of 1920 by 1080 at 8 bits share one entry with a count of 2. Before its
    // metadata has loaded, a video measures 0 by 0 and counts as another kind.
    const kind = [codec, bitDepth, width, height].join();
    const known = videos.get(kind) ?? { codec, width, height, bitDepth, count: 0 };
    videos.set(kind, { ...known, count: known.count + 1 });
  }
  // Elements inside shadow roots are not reached.
  const all = [...page.body.querySelectorAll('*')];
  return {
    sceneCount: stage.windows().filter(({ element }) => HOST_ATTRIBUTES.some((name) => element.hasAttribute(name)))
      .length,
    mountedElementCount: all.length,
    durationSeconds: duration,
    videos: [...videos.values()],
    copiesReady: copies.allReady(),
    ...(lighterAt.length > 0 && { lighterAt: [...lighterAt] }),
    counts: {
      canvases: page.querySelectorAll('canvas').length,
      svgs: page.querySelectorAll('svg').length,
      filtered: all.filter((element) => getComputedStyle(element).filter !== 'none').length,
      tweens: timelines.targets().size,
    },
  };
}

export function motionBlurFacts(
  root: Element | null,
  { state, tier, movers }: { state: string; tier: string; movers: number },
): NonNullable<PlaybackHealth['motionBlur']> {
  const { enabled, shutterDeg } = readMotionBlurSettings((name) => root?.getAttribute(name) ?? null);
  // The tier is null unless the state is "on", whatever the level says; a shutter of 180 gives the
  // level "180".
  return { level: enabled ? String(shutterDeg) : 'off', tier: state === 'on' ? tier : null, movers };
}
