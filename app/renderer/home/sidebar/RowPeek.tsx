/*
 * Shows a floating preview beside the project row under the pointer. Listeners on the list find
 * the row and keep it in state, while the shared hovered-tile store says when the pointer has
 * rested long enough. Only when both agree, and the row's path belongs to a recent project, is
 * `Preview` drawn. It takes its words from `useProjectState` and its mark from the project's runs.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { Floating } from '@vantora/kit/popups/Floating.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useState } from 'react';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { relativeTime } from '../../frame/relativeTime.ts';
import { useRollUp } from '../../runs/projectRuns.ts';
import { editedAt } from '../projects/sortProjects.ts';
import { enterTile, leaveTile, useHoveredTile } from '../wall/hoveredTile.ts';
import { TileCover } from '../wall/TileCover.tsx';
import { useProjectState } from './useProjectState.tsx';

const TILE = 'sidebar-row';

/** The film of the row on which the pointer rests, and how it stands with it. One for the whole list. */
export function RowPeek({ list }: { list: HTMLElement | null }) {
  const [row, setRow] = useState<HTMLElement | null>(null);
  const isShown = useHoveredTile(({ rested, tile }) => rested && tile === TILE);
  const { projects } = useRecentProjects();
  const project = row && projects.find(({ path }) => path === row.dataset.sessionRow);

  useEffect(() => {
    if (!list) return undefined;
    // A plain variable, because the listeners outlive renders and would see an old value of the
    // state.
    let under: HTMLElement | null = null;
    function turnTo(next: HTMLElement | null) {
      // `pointerover` fires again for each child of a row; without this the tile would be entered
      // anew each time.
      if (next === under) return;
      under = next;
      if (next) enterTile(TILE);
      else leaveTile(TILE);
      setRow(next);
    }
    const leave = () => turnTo(null);
    const look = ({ pointerType, target }: PointerEvent) => {
      // Starts from the `li`, so the buttons over a row count as the row. An item without a
      // project row gives null, which ends the preview.
      const next = (target as Element).closest('li')?.querySelector<HTMLElement>('[data-session-row]') ?? null;
      turnTo(pointerType === 'touch' ? null : next);
    };
    // One signal removes the listeners on the list and the one on the window together.
    const listening = new AbortController();
    const how = { capture: true, passive: true, signal: listening.signal };
    list.addEventListener('pointerover', look, how);
    for (const end of ['pointerleave', 'pointerdown', 'scroll', 'dragstart']) list.addEventListener(end, leave, how);
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && leave(), how);
    return () => {
      listening.abort();
      // The hovered tile is shared, so it has to be released when the list changes or goes.
      leave();
    };
  }, [list]);

  return isShown && project && <Preview key={project.path} row={row} project={project} />;
}

/**
 * Has no entry for 'working', which gets the diamond instead.
 */
const dots = { needs: 'bg-waiting', failed: 'bg-failed', queued: 'bg-ink-3', done: 'bg-ink' };

function Preview({ project, row }: { project: RecentProject; row: HTMLElement }) {
  // A project with nothing to report has no `spoken`; the words then lead up to the time beside
  // them.
  const { spoken = 'last edited' } = useProjectState(project);
  const run = useRollUp(project);
  const hasVideo = project.posterPath !== undefined || project.compositionWidth !== undefined;
  return (
    <Floating
      anchor={row}
      side="right"
      aria-hidden
      data-closes-on-escape="anywhere"
      className="pointer-events-none w-[280px] overflow-hidden"
    >
      <span className="relative grid aspect-video place-items-center bg-sunk text-ink-3">
        {hasVideo ? <TileCover project={project} tile={TILE} /> : 'No video yet'}
      </span>
      <span className="flex h-[34px] items-center gap-2 px-2.5">
        {run === 'working' && <LiveDiamond />}
        {run && run !== 'working' && <i className={classNames('size-1.5 flex-none rounded-full', dots[run])} />}
        <span className="min-w-0 flex-1 truncate first-letter:uppercase">{spoken}</span>
        <span className="figures flex-none text-ink-3">{relativeTime(editedAt(project))}</span>
      </span>
    </Floating>
  );
}
