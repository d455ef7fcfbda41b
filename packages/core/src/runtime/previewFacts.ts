import type { PlaybackHealth, PreviewFacts } from '@vantora/studio-contracts/preview/health.ts';
import { readMotionBlurSettings } from '../contract/motionBlur.ts';
import { HOST_ATTRIBUTES } from '../contract/names.ts';
import type { Stage } from './stage.ts';

interface Parts {
  page: Document;
  stage: Stage;
  duration: number;
  copies: { allReady: () => boolean };
  timelines: { targets: () => Set<unknown> };
}

/** A page cannot see a file's codec. */
export function previewFacts({ page, stage, duration, copies, timelines }: Parts): PreviewFacts {
  const videos = new Map<string, PreviewFacts['videos'][number]>();
  for (const { videoWidth: width, videoHeight: height } of page.querySelectorAll('video')) {
    const size = `${width}x${height}`;
    const known = videos.get(size) ?? { codec: 'unknown', width, height, bitDepth: 8, count: 0 };
    videos.set(size, { ...known, count: known.count + 1 });
  }
  const all = [...page.body.querySelectorAll('*')];
  return {
    sceneCount: stage.windows().filter(({ element }) => HOST_ATTRIBUTES.some((name) => element.hasAttribute(name)))
      .length,
    mountedElementCount: all.length,
    durationSeconds: duration,
    videos: [...videos.values()],
    copiesReady: copies.allReady(),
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
  return { level: enabled ? String(shutterDeg) : 'off', tier: state === 'on' ? tier : null, movers };
}
