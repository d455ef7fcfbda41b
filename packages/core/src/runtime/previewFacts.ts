import { HOST_ATTRIBUTES } from '../contract/names.ts';
import type { Stage } from './stage.ts';

interface Footage {
  codec: string;
  width: number;
  height: number;
  bitDepth: number;
  count: number;
}

/** What the film holds, by which its weight for this computer is judged. A page cannot see a file's codec. */
export function previewFacts(page: Document, stage: Stage, durationSeconds: number, copiesReady: boolean) {
  const videos = new Map<string, Footage>();
  for (const { videoWidth: width, videoHeight: height } of page.querySelectorAll('video')) {
    const size = `${width}x${height}`;
    const known = videos.get(size) ?? { codec: 'unknown', width, height, bitDepth: 8, count: 0 };
    videos.set(size, { ...known, count: known.count + 1 });
  }
  return {
    sceneCount: stage.windows().filter(({ element }) => HOST_ATTRIBUTES.some((name) => element.hasAttribute(name)))
      .length,
    mountedElementCount: page.body.querySelectorAll('*').length,
    durationSeconds,
    videos: [...videos.values()],
    copiesReady,
  };
}
