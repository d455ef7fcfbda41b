import { inNextRow } from '@vantora/kit/surfaces/inNextRow.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { KeyboardEvent } from 'react';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { actOnProject } from '../projects/projectActions.ts';

/** As the tooltips of the buttons write them. */
export const cardKeys = { pin: 'P', archive: 'A' };

interface CardList {
  /** In the order of the screen. */
  projects: readonly RecentProject[];
  scroller: HTMLElement | null;
  /** What stands above the first row. */
  toSearch?: (() => void) | undefined;
  /** The keys do nothing to the projects. */
  onlyMoves?: boolean;
}

const tileMark = 'data-session-tile';
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

export type CardAct = (act: 'pin' | 'archive', project: RecentProject) => void;

/** What the keyboard does in a list of cards: `act` for a card's buttons, `onKey` while a card has the focus. */
export function cardKeyboard({ onlyMoves = false, projects, scroller, toSearch }: CardList) {
  async function focusCard(path: Folder) {
    const card = () => scroller?.querySelector<HTMLElement>(`[${tileMark}="${CSS.escape(path)}"]`);
    if (!card() && scroller) {
      const place = projects.findIndex((project) => project.path === path) / projects.length;
      scroller.scrollTop = place * scroller.scrollHeight - (place < 0.5 ? scroller.clientHeight : 0);
      // Cards are drawn once they come near.
      for (let frames = 0; frames < 30 && !card(); frames++) await nextFrame();
    }
    card()?.focus();
  }

  /** The card may have gone to another section, or away; whoever has moved on meanwhile is left alone. */
  async function actAndStay(act: 'pin' | 'archive', project: RecentProject, then: Folder | undefined) {
    const before = document.activeElement;
    await actOnProject(act, project);
    await refreshProjects();
    await nextFrame();
    const now = document.activeElement;
    if (now !== before && now !== document.body && now !== null) return;
    if (then) await focusCard(then);
    else toSearch?.();
  }

  const act: CardAct = (what, project) => {
    const at = projects.findIndex(({ path }) => path === project.path);
    const next = what === 'pin' ? project : (projects[at + 1] ?? projects[at - 1]);
    void actAndStay(what, project, next?.path);
  };

  function onKey(event: KeyboardEvent<HTMLElement>) {
    const tile = event.target as HTMLElement;
    const path = tile.getAttribute(tileMark);
    const at = projects.findIndex((project) => project.path === path);
    const project = projects[at];
    if (!project || event.altKey || event.ctrlKey || event.metaKey) return;
    const key = event.key.length === 1 ? event.key.toUpperCase() : event.key;
    if (onlyMoves && [cardKeys.pin, cardKeys.archive, 'F2'].includes(key)) return;
    if (key === cardKeys.pin) {
      if (!project.archived && !event.repeat) act('pin', project);
    } else if (key === cardKeys.archive) {
      // The focus goes on to the next card: held down, the key would archive them all.
      if (!event.repeat) act('archive', project);
    } else if (key === 'F2') void actOnProject('rename', project, 'tile');
    else if (key === 'Home' || key === 'End') void focusCard(projects.at(key === 'Home' ? 0 : -1)!.path);
    else if (key === 'ArrowLeft' || key === 'ArrowRight') {
      const next = projects[at + (key === 'ArrowLeft' ? -1 : 1)];
      if (next) void focusCard(next.path);
    } else if (key === 'ArrowUp' || key === 'ArrowDown') {
      const tiles = [...scroller!.querySelectorAll<HTMLElement>(`[${tileMark}]`)];
      const next = inNextRow(
        tiles.map((one) => one.getBoundingClientRect()),
        tile.getBoundingClientRect(),
        key === 'ArrowUp',
      );
      if (next >= 0) tiles[next]!.focus();
      else if (key === 'ArrowUp') toSearch?.();
    } else return;
    event.preventDefault();
    event.stopPropagation();
  }
  return { act, onKey };
}
