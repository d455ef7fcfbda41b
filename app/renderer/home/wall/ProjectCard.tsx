/*
 * Draws one project as a tile or as a row of the list, and gathers what the pointer, the keyboard
 * and a drag do to it. Hovering lights the card, which brings its buttons and tick, and enters the
 * tile for the preview; leaving undoes both. A press opens the project, or hands it to `onPick`
 * while somebody waits for a choice, and then dragging, ticking and the menu are off. The card is
 * memoised, so its callbacks have to keep their identity between renders or every card is drawn
 * anew.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { classNames } from '@vantora/kit/classNames.ts';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { PROJECT_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { memo, useEffect, useId, useState } from 'react';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { relativeTime } from '../../frame/relativeTime.ts';
import { useRollUp } from '../../runs/projectRuns.ts';
import { usePicks } from '../picks/picks.ts';
import { isExample } from '../../frame/project/isExample.ts';
import { useRenaming } from '../projects/projectActions.ts';
import { ProjectRenameField } from '../projects/ProjectRenameField.tsx';
import { createdAt, editedAt } from '../projects/sortProjects.ts';
import { LocalSyncIdentity } from '../../sharing/cloud/LocalSyncIdentity.tsx';
import { AwayTag, SyncedMark, useSyncedLabel } from '../../sharing/cloud/SyncedMark.tsx';
import { useLit } from '../sidebar/RowActions.tsx';
import { useProjectState } from '../sidebar/useProjectState.tsx';
import type { CardAct } from './cardKeys.ts';
import { CardButtons, TileSoundButton } from './CardButtons.tsx';
import { formatOf } from './formatOf.ts';
import { enterTile, leaveTile } from './hoveredTile.ts';
import { TileCover } from './TileCover.tsx';

/**
 * `grid` shows large pictures with badges on them; `list` shows rows of 48 pixels with columns of
 * facts.
 */
export type CardLayout = 'grid' | 'list';

interface ProjectCardProps {
  project: RecentProject;
  layout: CardLayout;
  /** Keeps the focus among the cards. */
  actByKey: CardAct;
  /** `extend`: all from the last tick to this one. */
  onTick: (path: Folder, extend: boolean) => void;
  /** Somebody waits for one of the projects. */
  onPick: ((project: RecentProject) => void) | null;
}

/** A project on the wall: its film, its name, and what is done to it often. */
export const ProjectCard = memo(function ProjectCard({ actByKey, layout, onPick, onTick, project }: ProjectCardProps) {
  const { name, path } = project;
  // Names this one card in the store of the hovered tile. The project's path would not do if the
  // same project were drawn twice.
  const tile = useId();
  const { isLit, row } = useLit();
  // Held here rather than in `CardButtons`, since that is mounted only while the card is lit or
  // the menu open. Without this flag the menu would vanish as soon as the pointer left the card.
  const [hasMenu, setMenu] = useState(false);
  // The same project can be renamed from another place; `as` makes sure that only a rename begun
  // for a tile turns this name into a field.
  const isRenamed = useRenaming((renaming) => renaming.path === path && renaming.as === 'tile');
  const isPicked = usePicks(({ picked }) => picked.includes(path));
  const isRow = layout === 'list';
  const { note, spoken } = useProjectState(project, !isRow);
  const synced = useSyncedLabel(path);
  // A card can be removed under a resting pointer, and then no `pointerleave` comes. The cleanup
  // takes the tile out of the hover store in that case.
  useEffect(() => () => leaveTile(tile), [tile]);

  // Built once and placed in one of two spots below: inside the card's button as a rule, beside it
  // while renaming. A text field may not stand inside a button, where its clicks and keys would
  // also press the button.
  const nameLine = (
    <span
      className={classNames(
        'flex min-w-0 items-center gap-2',
        isRow ? 'flex-1' : isRenamed ? 'mt-1 -mb-1.5' : 'mx-0.5 mt-1.5',
      )}
    >
      {isRenamed ? (
        <ProjectRenameField as="tile" project={project} />
      ) : (
        <>
          <span className="min-w-0 flex-1 truncate text-ink-2 group-hover/card:text-ink">{name}</span>
          <LocalSyncIdentity path={path} name={name} />
          <SyncedMark path={path} tagged={!isRow} />
          {/* The list has a column for the age. */}
          {(!isRow || spoken) && <span className="figures flex-none text-micro text-ink-3">{note}</span>}
        </>
      )}
    </span>
  );
  // The tick, the actions and the sound button are siblings of the large button, not children,
  // because buttons may not be nested. They are laid over it by position instead, which is why
  // this element is `relative`.
  return (
    <div
      {...row}
      data-session-grid-card={path}
      draggable={!isRenamed && !onPick && !isExample(project)}
      onDragStart={({ dataTransfer }) => {
        // The drag carries the path under the app's own type, so a target can tell a project from
        // files or text.
        dataTransfer.setData(PROJECT_DRAG, path);
        dataTransfer.effectAllowed = 'copyMove';
        // The browser sends no ordinary pointer events during a drag, so the tile is left here and
        // not on `pointerleave`.
        leaveTile(tile);
      }}
      onPointerEnter={(event) => {
        // `row` is spread above with a handler of the same name, which this one replaces; it must
        // be called by hand or the card would no longer light up. The same holds for leaving.
        row.onPointerEnter();
        // A touch has no hovering, so it does not enter the tile.
        if (event.pointerType !== 'touch') enterTile(tile);
      }}
      onPointerLeave={() => {
        row.onPointerLeave();
        leaveTile(tile);
      }}
      onContextMenu={(event) => {
        // While a name is being typed, the system's own menu is let through for the text field.
        // Otherwise it is suppressed, even when somebody waits for a pick and no menu opens in its
        // place.
        if (isRenamed) return;
        event.preventDefault();
        if (!onPick) setMenu(true);
      }}
      className={classNames(
        'group/card relative text-tool',
        isRow && 'flex h-12 items-center rounded-[7px] transition-colors hover:bg-hover',
      )}
    >
      <button
        type="button"
        data-rove
        data-session-tile={path}
        aria-label={[name, spoken, synced].filter(Boolean).join(', ')}
        onClick={() => (onPick ? onPick(project) : void navigateTo({ kind: 'project', path }))}
        className={
          isRow
            ? 'flex h-full min-w-0 flex-1 items-center gap-3 rounded-[7px] px-1.5 text-left'
            : 'block w-full rounded-panel text-left'
        }
      >
        <span
          className={classNames(
            'relative block flex-none',
            isRow ? 'h-9 w-16 rounded-clip' : 'aspect-video rounded-panel',
            isPicked && 'outline-2 outline-offset-2 outline-ink',
          )}
        >
          <TileCover project={project} tile={tile} />
          {!isRow && <Length project={project} />}
        </span>
        {!isRenamed && nameLine}
        {isRow && !isRenamed && <Facts project={project} />}
      </button>
      {isRenamed && nameLine}
      <CardMarks project={project} onTick={onTick} isRow={isRow} isLit={isLit} isPicked={isPicked} canTick={!onPick} />
      {!isRow && !isLit && !hasMenu && (
        <span className="pointer-events-none absolute top-1.5 right-1.5">
          <AwayTag path={path} />
        </span>
      )}
      {(isLit || hasMenu) && !isRenamed && !onPick && (
        <CardButtons project={project} isRow={isRow} hasMenu={hasMenu} setMenu={setMenu} actByKey={actByKey} />
      )}
      {!isRow && <TileSoundButton tile={tile} />}
    </div>
  );
});

function Length({ project }: { project: RecentProject }) {
  // A project without a known length gives a falsy value, and no badge is drawn.
  const length = clockDuration(project.durationSeconds);
  return (
    length && (
      <Badge tone="picture" className="absolute right-1.5 bottom-1.5">
        {length}
      </Badge>
    )
  );
}

/** The columns of the list, under its head. */
function Facts({ project }: { project: RecentProject }) {
  // Three columns in a fixed order: format, age since creation, age since the last edit. A project
  // without a known format still gets its span of the same width, so the two ages stay under their
  // heads. The order never changes, which makes the position a sound key.
  return [formatOf(project)?.label, relativeTime(createdAt(project)), relativeTime(editedAt(project))].map(
    (fact, place) => (
      <span key={place} className="figures w-24 flex-none truncate text-ink-3">
        {fact}
      </span>
    ),
  );
}

interface CardMarksProps {
  project: RecentProject;
  /**
   * Taken from the card's props, so the two signatures cannot drift apart.
   */
  onTick: ProjectCardProps['onTick'];
  isRow: boolean;
  isLit: boolean;
  isPicked: boolean;
  /**
   * False while somebody waits for a pick; then there is no tick, even on a lit card.
   */
  canTick: boolean;
}

/** At the picture's corner: the tick, and whether an agent is at work. */
function CardMarks({ canTick, isLit, isPicked, isRow, onTick, project }: CardMarksProps) {
  // One picked project is enough to show the tick on all cards that allow it, so picking more
  // needs no hovering first. With none picked, only the lit card has one.
  const isPicking = usePicks(({ picked }) => picked.length > 0);
  // Shown as a badge in the grid only; a row draws none here.
  const isWorking = useRollUp(project) === 'working';
  return (
    <span className={classNames('absolute flex items-center gap-1.5', isRow ? 'top-3.5 left-3' : 'top-1.5 left-1.5')}>
      {canTick && (isLit || isPicking) && (
        <button
          type="button"
          data-project-tick
          aria-label={`Select ${project.name}`}
          aria-pressed={isPicked}
          onClick={(event) => onTick(project.path, event.shiftKey)}
          className="grid size-5 place-items-center rounded-[6px] bg-scrim-film text-film outline-1 -outline-offset-1 outline-film transition-colors aria-pressed:bg-film aria-pressed:text-on-film"
        >
          {isPicked && <Icon name="check" size={13} />}
        </button>
      )}
      {isWorking && !isRow && (
        <Badge tone="picture">
          <LiveDiamond /> Working
        </Badge>
      )}
    </span>
  );
}
