import { type ProjectAnswer, projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { PathKeyed } from '../../frame/project/renames.ts';
import type { Film } from '../film.ts';
import type { EnteredScene } from '../filmState.ts';
import { addClipsToTabs, closeVideoTab, noVideoTabs, showClipInTabs, showVideoTab } from './videoTabs.ts';
import type { TabClip, VideoTabs } from './videoTabs.ts';

export const FILM_TAB = 'preview';
export const ORIGINAL_TAB = 'original';

/** What stands beside one project's film until the person closes it. */
export interface StageTabs {
  scenes: readonly EnteredScene[];
  videos: VideoTabs;
  /** Open ones of `projectParts.tabs`, and those with something that the person has not seen. */
  kinds: readonly string[];
  dotted: readonly string[];
  /** The recording from which the film is being made; until that is `built`, it stands on the stage in its place. */
  original?: { clip: ProjectPath; label: string; built: boolean };
  /** One of `kinds`, or the original. */
  picked: string | null;
}

const noTabs: StageTabs = { scenes: [], videos: noVideoTabs, kinds: [], dotted: [], picked: null };
const useAllTabs = create<Record<Folder, StageTabs>>(() => ({}));

export const useStageTabs = (project: Folder): StageTabs => useAllTabs((all) => all[project] ?? noTabs);
const stageTabsOf = (project: Folder): StageTabs => useAllTabs.getState()[project] ?? noTabs;

export function changeTabs(project: Folder, change: (tabs: StageTabs) => Partial<StageTabs>): void {
  useAllTabs.setState({ [project]: { ...stageTabsOf(project), ...change(stageTabsOf(project)) } });
}

/** Opens a video file over the film: alone, or `beside` those that are shown. */
export function openClip(project: Folder, clip: TabClip, beside = false): void {
  changeTabs(project, ({ videos }) => ({
    picked: null,
    videos: beside ? addClipsToTabs(videos, videos.shown, [clip]) : showClipInTabs(videos, clip),
  }));
}

/** Which tabs there are, which is shown, and whether it lies over the film. `scene`: the first one that is entered. */
export function chooseTabs({ scenes, videos, kinds, original, picked }: StageTabs, scene: ProjectPath | undefined) {
  const shownTab = picked ?? videos.shown ?? scene ?? FILM_TAB;
  const onStage = original !== undefined && (shownTab === ORIGINAL_TAB || (shownTab === FILM_TAB && !original.built));
  const others = [...kinds, ...scenes.map(({ path }) => path), ...videos.tabs.map(({ id }) => id)];
  return {
    visible: [FILM_TAB, ...others, ...(original?.built ? [ORIGINAL_TAB] : [])],
    shownTab,
    onStage,
    video: videos.tabs.find(({ id }) => id === shownTab) ?? null,
    covered: onStage || picked !== null || videos.shown !== null,
  };
}

type TabbedFilm = Pick<Film, 'id' | 'path' | 'show' | 'goTo' | 'store' | 'player'>;

export function showTab(film: TabbedFilm, id: string): void {
  const { scenes, videos, dotted } = stageTabsOf(film.path);
  const scene = scenes.find(({ path }) => path === id);
  const isVideo = videos.tabs.some((tab) => tab.id === id);
  const isFilm = scene !== undefined || id === FILM_TAB;
  if (isFilm) film.show(scene ?? null);
  changeTabs(film.path, () => ({
    videos: showVideoTab(videos, isVideo ? id : null),
    picked: isFilm || isVideo ? null : id,
    dotted: dotted.filter((other) => other !== id),
  }));
}

export function closeTab(film: TabbedFilm, id: string): void {
  if (film.store.getState().scenes[0]?.path === id) film.show(null);
  changeTabs(film.path, ({ scenes, videos, kinds, picked }) => ({
    scenes: scenes.filter(({ path }) => path !== id),
    videos: closeVideoTab(videos, id),
    kinds: kinds.filter((kind) => kind !== id),
    picked: picked === id ? null : picked,
  }));
}

/** A scene of the film gets its tab when it is first shown. The film rests while it is covered, and comes back when it is wanted. */
export function followStageTabs({ goTo, id, path, player, store }: TabbedFilm): () => void {
  const isCovered = () => chooseTabs(stageTabsOf(path), undefined).covered;
  const uncover = () => {
    if (isCovered()) changeTabs(path, ({ videos }) => ({ videos: showVideoTab(videos, null), picked: null }));
  };
  /** A scene whose file is gone has nothing to show, and nothing to save into. */
  async function closeIfGone(scene: ProjectPath) {
    const answer = await fetch(projectAddress(id, 'files', scene, { optional: 1 }));
    if (!answer.ok || !((await answer.json()) as ProjectAnswer<'files'>).missing) return;
    const level = store.getState().scenes.findIndex((entered) => entered.path === scene);
    if (level !== -1) goTo(level);
    changeTabs(path, ({ scenes }) => ({ scenes: scenes.filter((tab) => tab.path !== scene) }));
  }
  function checkScenes(written?: readonly ProjectPath[]) {
    const open = new Set([...stageTabsOf(path).scenes, ...store.getState().scenes].map((scene) => scene.path));
    for (const scene of open) {
      if (!written || written.includes(scene))
        closeIfGone(scene).catch((failure: unknown) => console.warn('[tabs]', failure));
    }
  }
  checkScenes();
  const stops = [
    desktop.watcher.onChange(({ files, gone, projectPath }) => {
      if (projectPath === path && !gone) checkScenes(files);
    }),
    store.subscribe(({ scenes: [scene] }, before) => {
      if (!scene || scene === before.scenes[0]) return;
      changeTabs(path, ({ scenes }) => {
        const at = scenes.findIndex((tab) => tab.path === scene.path);
        return { scenes: at === -1 ? [...scenes, scene] : scenes.with(at, scene) };
      });
      uncover();
    }),
    useAllTabs.subscribe(() => isCovered() && player.store.getState().playing && player.pause()),
    player.store.subscribe(({ playing }, before) => playing && !before.playing && uncover()),
    player.onSeek((byPerson) => byPerson && uncover()),
  ];
  return () => stops.forEach((stop) => stop());
}

export const stageTabsByPath: PathKeyed = {
  move(from, { path: to }) {
    const { [from]: tabs = noTabs, ...others } = useAllTabs.getState();
    useAllTabs.setState({ ...others, [to]: tabs }, true);
  },
};
