import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

const ROWS = 12;
/** So many different files are named, as in a film that uses its material again and again. */
const FILES = 32;

/** Each loads the timeline in another way. Seconds of a clip, and what the nth one has besides. */
const profiles = {
  dense: { seconds: 1, more: () => ({}) },
  'composition-heavy': { seconds: 4, more: (n) => ({ compositionSrc: `compositions/perf-${n % FILES}.html` }) },
  'remote-unsupported': {
    seconds: 3,
    more: (n) =>
      n % 2 === 0
        ? { tag: 'video', src: `https://media.invalid/perf-${n % FILES}.mp4` }
        : { src: `assets/perf-${n % FILES}.unsupported` },
  },
  'keyframe-heavy-expanded': { seconds: 2, more: () => ({}) },
} satisfies Record<string, { seconds: number; more: (n: number) => Partial<TimelineElement> }>;

export interface FixtureOptions {
  profile: keyof typeof profiles;
  elementCount: number;
}

/** Clips that no file holds, row after row, by which the timeline is timed under load. */
export function buildTimelineFixture({ profile, elementCount }: FixtureOptions) {
  const { seconds, more } = profiles[profile];
  const elements = Array.from({ length: elementCount }, (_, n): TimelineElement => {
    const [id, track] = [`perf-${profile}-${elementCount}-${n}`, n % ROWS];
    const place = { start: Math.floor(n / ROWS) * seconds, duration: seconds, track, authoredTrack: track, zIndex: 0 };
    return { id, key: id, domId: id, selector: `#${id}`, label: `Fixture ${n + 1}`, tag: 'div', ...place, ...more(n) };
  });
  const keyframed = profile === 'keyframe-heavy-expanded' ? elements : [];
  return {
    summary: Object.freeze({
      profile,
      elementCount,
      duration: Math.ceil(elementCount / ROWS) * seconds,
      trackCount: Math.min(ROWS, elementCount),
      keyframedElementCount: keyframed.length,
      expandedElementCount: keyframed.length,
    }),
    elements,
    html: pageOf(keyframed),
    expandedClipIds: new Set(keyframed.map(({ key }) => key)),
  };
}

/** The page in which these clips would stand, each with one animation. */
function pageOf(clips: readonly TimelineElement[]): string {
  const tweens = clips.map(
    ({ selector, start, duration }) =>
      `timeline.to('${selector}', { keyframes: { '0%': { x: 0 }, '50%': { x: 50 }, '100%': { x: 100 } }, duration: ${duration} }, ${start});`,
  );
  return `<div data-composition-id="main">${clips.map(({ id }) => `<p id="${id}"></p>`).join('')}</div>
<script>
const timeline = gsap.timeline({ paused: true });
${tweens.join('\n')}
window.__timelines = { main: timeline };
</script>`;
}
