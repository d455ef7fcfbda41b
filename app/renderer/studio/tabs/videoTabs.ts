import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

export interface TabClip {
  path: ProjectPath;
  label: string;
}

/** Video files that play side by side. */
export interface VideoTab {
  id: string;
  clips: readonly TabClip[];
  /** The one that is heard; null: none. */
  audible: ProjectPath | null;
}

export interface VideoTabs {
  tabs: readonly VideoTab[];
  next: number;
  shown: string | null;
  /** In the order in which they were shown, the latest last. */
  recent: readonly string[];
}

export const MOST_CLIPS = 4;
export const noVideoTabs: VideoTabs = { tabs: [], next: 1, shown: null, recent: [] };

export const labelOfVideos = ({ clips }: VideoTab): string =>
  clips.length === 1 ? clips[0]!.label : `${clips[0]!.label} +${clips.length - 1}`;

export function showVideoTab(videos: VideoTabs, id: string | null): VideoTabs {
  return { ...videos, shown: id, recent: id ? [...videos.recent.filter((other) => other !== id), id] : videos.recent };
}

export function changeVideoTab(videos: VideoTabs, id: string, change: Partial<VideoTab>): VideoTabs {
  return { ...videos, tabs: videos.tabs.map((tab) => (tab.id === id ? { ...tab, ...change } : tab)) };
}

/** The target takes as many as fit; the others open new tabs. */
export function addClipsToTabs(videos: VideoTabs, targetId: string | null, clips: readonly TabClip[]): VideoTabs {
  const target = videos.tabs.find(({ id }) => id === targetId);
  const held = target?.clips ?? [];
  const rest = clips.filter((clip, at) => ![...held, ...clips.slice(0, at)].some(({ path }) => path === clip.path));
  let result = videos;
  if (target) {
    const taken = rest.splice(0, MOST_CLIPS - held.length);
    result = showVideoTab(changeVideoTab(videos, target.id, { clips: [...held, ...taken] }), target.id);
  }
  while (rest.length > 0) {
    const own = rest.splice(0, MOST_CLIPS);
    const tab = { id: `video:${result.next}`, clips: own, audible: own[0]!.path };
    result = showVideoTab({ ...result, tabs: [...result.tabs, tab], next: result.next + 1 }, tab.id);
  }
  return result;
}

/** Looking at one clip after another does not fill the row: the tab of a single clip takes the next one. */
export function showClipInTabs(videos: VideoTabs, clip: TabClip): VideoTabs {
  const singles = videos.tabs.filter(({ clips }) => clips.length === 1);
  const same = singles.find(({ clips }) => clips[0]!.path === clip.path);
  if (same) return showVideoTab(videos, same.id);
  const id = videos.recent.findLast((shown) => singles.some((tab) => tab.id === shown)) ?? singles[0]?.id;
  if (!id) return addClipsToTabs(videos, null, [clip]);
  return showVideoTab(changeVideoTab(videos, id, { clips: [clip], audible: clip.path }), id);
}

export function closeVideoTab({ tabs, next, shown, recent }: VideoTabs, id: string): VideoTabs {
  return {
    tabs: tabs.filter((tab) => tab.id !== id),
    next,
    shown: shown === id ? null : shown,
    recent: recent.filter((other) => other !== id),
  };
}

/** Out of the tab that is shown, which closes with its last clip. */
export function takeClipOut(videos: VideoTabs, path: ProjectPath): VideoTabs {
  const tab = videos.tabs.find(({ id }) => id === videos.shown);
  if (!tab) return videos;
  const clips = tab.clips.filter((clip) => clip.path !== path);
  if (clips.length === 0) return closeVideoTab(videos, tab.id);
  return changeVideoTab(videos, tab.id, { clips, audible: tab.audible === path ? clips[0]!.path : tab.audible });
}
