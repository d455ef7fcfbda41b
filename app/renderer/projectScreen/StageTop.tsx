import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import { useRef } from 'react';
import { useRuns } from '../runs/runList.ts';
import { CommentsFailure } from '../comments/CommentsFailure.tsx';
import { PointHint } from '../comments/PointHint.tsx';
import { FilmFaults } from '../stage/FilmFaults.tsx';
import { GuidesMenu } from '../stage/guides/GuidesMenu.tsx';
import { OriginalToggle } from '../stage/original/OriginalToggle.tsx';
import { useWidth } from '../frame/useWidth.ts';
import { ZoomField } from '../stage/zoom/ZoomField.tsx';
import { useFilmState } from '../studio/FilmContext.ts';
import { useLookedAt } from '../studio/store/lookedAt.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { CompositionCrumbs } from './CompositionCrumbs.tsx';
import { sceneOfClip } from '../studio/clipDifferences.ts';
import { useDragPreview } from '../timeline/view/dragPreview.ts';
import { projectParts } from './projectParts.tsx';
import { PreviewTabStrip } from './tabs/PreviewTabStrip.tsx';

/** Screen pixels for what else stands in the row. */
const BESIDE = { film: 200, cover: 80 };

/** Above the picture: what is shown, what the tool in hand does, and what an agent is changing. */
export function StageTop({ covered }: { covered: boolean }) {
  const row = useRef<HTMLDivElement>(null);
  const width = useWidth(row);
  return (
    <div ref={row} className="@container flex min-w-0 flex-1 items-center gap-2">
      <PreviewTabStrip room={width - (covered ? BESIDE.cover : BESIDE.film)} />
      {!covered && <CompositionCrumbs />}
      <span className="flex-1" />
      <FilmFaults />
      <CommentsFailure />
      {!covered && <PointHint />}
      {!covered && <TrimmedEdge />}
      {Object.entries(projectParts.stageTop).map(([name, Part]) => (
        <Part key={name} />
      ))}
      <PieceName />
      <RunLine />
      {!covered && <OriginalToggle />}
      {!covered && <ZoomField />}
      {!covered && <GuidesMenu />}
    </div>
  );
}

/** Of the catalogue's piece that plays where the film was. */
function PieceName() {
  const title = useLookedAt(({ piece }) => piece?.title);
  return title === undefined ? null : <span className="max-w-60 truncate pr-1">{title}</span>;
}

/** While a clip is trimmed the stage shows the picture at the edge under the hand. */
function TrimmedEdge() {
  const trim = useDragPreview((drag) => drag.trim);
  if (!trim || trim.clip.tag === 'audio') return null;
  return (
    <span className="flex min-w-0 flex-none gap-2 pr-1">
      <span className="text-ink-3">{trim.edge === 'end' ? 'Last' : 'First'} frame of</span>
      <span className="max-w-48 truncate">{trim.clip.label}</span>
    </span>
  );
}

/** Whether an agent is changing the film, and what of it. */
function RunLine() {
  const locks = useFilmState((state) => state.locks);
  const path = useRuns(({ runs }) => {
    const write = [...runs.values()].find(isAtWork)?.log.findLast(({ kind }) => kind === 'write');
    return write?.kind === 'write' ? write.path : undefined;
  });
  const changed = useFilmState(({ written }) => written[0]);
  const name = useStudio(({ elements }) => {
    const clip =
      elements.find(({ compositionSrc }) => compositionSrc === path) ??
      (changed?.kind === 'removed' ? undefined : changed?.after);
    return clip && (sceneOfClip(clip, elements) ?? clip).label;
  });
  // It stays in the page: a screen reader tells of changes to a status, not of a new one.
  if (!locks.runEditing) return <span role="status" data-run="off" className="-ml-2" />;
  return (
    <span
      role="status"
      data-run={locks.runWaiting ? 'waiting' : 'editing'}
      className="flex flex-none items-center gap-2 pr-1"
    >
      <LiveDiamond beats={!locks.runWaiting} />
      <span data-line={locks.runWaiting ? 'waiting' : 'editing'}>
        {locks.runWaiting ? 'Waiting' : 'Editing'}
        {locks.runWaiting && <span className="@max-[36rem]:hidden"> for you</span>}
      </span>
      {path !== undefined && name && (
        <span title={changed?.caption} className="max-w-40 truncate text-ink-2 @max-[36rem]:hidden">
          {name}
        </span>
      )}
    </span>
  );
}
