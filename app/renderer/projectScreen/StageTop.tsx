import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { isAtWork } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useRef } from 'react';
import { useRuns } from '../chat/runs/runList.ts';
import { CommentsFailure } from '../comments/CommentsFailure.tsx';
import { PointHint } from '../comments/PointHint.tsx';
import { FilmFaults } from '../stage/FilmFaults.tsx';
import { GuidesMenu } from '../stage/guides/GuidesMenu.tsx';
import { useWidth } from '../stage/useWidth.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { closeStageTab, fitTabs, useStageTabs } from './stageTabs.ts';

const FILM = 'film';
/** Screen pixels for what else stands in the row. */
const BESIDE = 300;

/** Above the picture: what is shown, what the tool in hand does, and what an agent is changing. */
export function StageTop() {
  const film = useFilm();
  const row = useRef<HTMLDivElement>(null);
  const width = useWidth(row);
  const scene = useFilmState((state) => state.scene);
  const tabs = useStageTabs(({ [film.path]: opened }) => opened) ?? [];
  const [inSight, rest] = fitTabs(tabs, width - BESIDE, scene?.path);

  function show(page: string) {
    film.show(tabs.find(({ path }) => path === page) ?? null);
  }

  return (
    <div ref={row} className="@container flex min-w-0 flex-1 items-center gap-2">
      {scene && (
        <IconButton size="tool" label="Back to the film" shortcut="Esc" onClick={() => film.show(null)}>
          <Icon name="arrowLeft" size={14} />
        </IconButton>
      )}
      <TabList label="Preview" value={scene?.path ?? FILM} onChange={show}>
        <Tab value={FILM}>Film</Tab>
        {inSight.map(({ label, path }) => (
          <Tab
            key={path}
            value={path}
            title={label}
            onKeyDown={({ key }) => key === 'Delete' && closeStageTab(film, path)}
            className="group/tab max-w-48 pr-1"
          >
            <span className="truncate">{label}</span>
            <span
              role="presentation"
              title="Close (Delete)"
              onPointerDown={(event) => event.stopPropagation()}
              onClick={(event) => {
                event.stopPropagation();
                closeStageTab(film, path);
              }}
              className="grid size-4 place-items-center rounded-[4px] opacity-0 transition-opacity group-hover/tab:opacity-100 group-aria-selected/tab:opacity-100 hover:bg-hover"
            >
              <Icon name="close" size={11} />
            </span>
          </Tab>
        ))}
      </TabList>
      {rest.length > 0 && (
        <DropdownMenu
          align="start"
          aria-label="More tabs"
          trigger={
            <button
              type="button"
              data-preview-tab-more
              className="flex h-tool flex-none items-center gap-1 rounded-control px-2 text-ink-3 transition-colors hover:bg-hover hover:text-ink"
            >
              {rest.length} more <Icon name="chevronDown" size={11} />
            </button>
          }
        >
          {rest.map(({ label, path }) => (
            <MenuItem key={path} onClick={() => show(path)}>
              {label}
            </MenuItem>
          ))}
        </DropdownMenu>
      )}
      <span className="flex-1" />
      <FilmFaults />
      <CommentsFailure />
      <PointHint />
      <RunLine />
      <GuidesMenu />
    </div>
  );
}

/** Whether an agent is changing the film, and what of it. */
function RunLine() {
  const locks = useFilmState((state) => state.locks);
  const path = useRuns(({ runs }) => {
    const write = [...runs.values()].find(isAtWork)?.log.findLast(({ kind }) => kind === 'write');
    return write?.kind === 'write' ? write.path : undefined;
  });
  const name = useStudio(({ elements }) => elements.find(({ compositionSrc }) => compositionSrc === path)?.label);
  if (!locks.runEditing) return null;
  return (
    <span
      role="status"
      data-run={locks.runWaiting ? 'waiting' : 'editing'}
      className="flex flex-none items-center gap-2 pr-1"
    >
      <LiveDiamond beats={!locks.runWaiting} />
      {locks.runWaiting ? 'Waiting for you' : 'Editing'}
      {path !== undefined && name && <span className="max-w-40 truncate text-ink-2 @max-[36rem]:hidden">{name}</span>}
    </span>
  );
}
