/** What a motion was written with. */
export interface MotionVariables {
  onUpdate?: (this: unknown, ...given: unknown[]) => unknown;
}

/** All that the system asks of a timeline library. */
export interface TimelineLike {
  seek: (seconds: number, suppressEvents?: boolean) => unknown;
  duration: () => number;
  totalDuration?: () => number;
  time?: () => number;
  pause?: () => unknown;
  /** Its parts, nested ones too. One with keyframes has a timeline of its own. */
  getChildren?: () => { targets?: () => unknown[]; timeline?: Partial<TimelineLike>; vars?: MotionVariables }[];
  vars?: MotionVariables;
  /** Seconds, by the names that the film's script has given them. */
  labels?: Record<string, number>;
  /** Set by the library when the timeline was put into another one. */
  parent?: unknown;
}

/** 0 when the timeline has no finite length. */
export function timelineSeconds(timeline: TimelineLike): number {
  const seconds = timeline.totalDuration ? timeline.totalDuration() : timeline.duration();
  return Number.isFinite(seconds) && seconds > 0 ? seconds : 0;
}

/** Steps through a timeline by frame numbers. */
export function createGSAPFrameAdapter({
  fps,
  timeline,
  id = 'gsap',
}: {
  fps: number;
  timeline: TimelineLike;
  id?: string;
}) {
  return {
    id,
    init() {
      timeline.pause?.();
    },
    getDurationFrames: () => Math.ceil(timelineSeconds(timeline) * fps),
    seekFrame(frame: number) {
      timeline.pause?.();
      timeline.seek((Number.isFinite(frame) ? Math.max(0, frame) : 0) / fps, false);
    },
  };
}
