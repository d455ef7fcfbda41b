import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

/** What a clip shows of its contents: frames of a recording, the wave of a sound. */
export function ClipPicture({ clip }: { clip: TimelineElement }) {
  if (clip.tag === 'img' && clip.src) {
    return <span className="absolute inset-x-0 top-[15px] bottom-0 bg-[auto_100%]" style={{ backgroundImage: `url("${clip.src}")` }} />; // prettier-ignore
  }
  return null;
}
