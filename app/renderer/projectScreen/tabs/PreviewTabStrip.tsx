/*
 * Draws the row of preview tabs, a menu for the tabs that find no room, and two arrows that walk
 * back through the tabs shown before. Ids flow from useChosenTabs through describe, which turns
 * each into plain props, and fitTabs splits those between the row and the menu. The shown tab is
 * held outside this component and changed through showTab and closeTab; the walk is local state
 * that follows it. StageTab draws one tab and handles its closing and the drops onto it.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { projectParts } from '../projectParts.tsx';
import { fitTabs } from './fitTabs.ts';
import { closeTab, FILM_TAB, ORIGINAL_TAB, showTab, type StageTabs } from '../../studio/tabs/stageTabs.ts';
import { noteStep, takeStep, type TabSteps } from './tabSteps.ts';
import { useChosenTabs } from './useChosenTabs.ts';
import { useClipDrop } from './useClipDrop.ts';
import { labelOfVideos } from '../../studio/tabs/videoTabs.ts';

/** Screen pixels of the two arrows. */
const STEPS = 60;

/** The film and all that is open beside it. `room`: screen pixels. */
export function PreviewTabStrip({ room }: { room: number }) {
  const film = useFilm();
  const { tabs, visible, shownTab } = useChosenTabs();
  // The arrows' 60 pixels are set aside even while no arrow is drawn, so the tabs don't shift when
  // one appears. With a room of 400 the tabs get 340; if they are wider than that together,
  // fitTabs takes another 72 for the menu button.
  const [inSight, rest] = fitTabs(
    visible.map((id) => describe(id, tabs)),
    room - STEPS,
    shownTab,
  );
  const [walk, setWalk] = useState<TabSteps>({ steps: [shownTab], at: 0 });
  // Setting state while rendering makes React render again at once. This ends after one round,
  // because noteStep returns a walk whose current step is shownTab; without the condition it would
  // loop. Tabs shown from elsewhere get into the walk this way too.
  if (walk.steps[walk.at] !== shownTab) setWalk(noteStep(walk, shownTab));
  // Index 0 is the step back and index 1 the step forward, each null where no other open tab lies
  // that way. The labels and icons of the arrows rely on this order.
  const steps = ([-1, 1] as const).map((way) => takeStep(walk, way, visible));

  return (
    <>
      <TabList label="Preview" value={shownTab} onChange={(id) => showTab(film, id)}>
        {inSight.map((tab) => (
          <StageTab key={tab.id} {...tab} />
        ))}
      </TabList>
      {rest.length > 0 && (
        <DropdownMenu
          sideOffset={4}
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
          {rest.map(({ id, label }) => (
            <MenuItem key={id} data-preview-tab-item={id} onClick={() => showTab(film, id)}>
              {label}
            </MenuItem>
          ))}
        </DropdownMenu>
      )}
      {steps.some(Boolean) && (
        <span className="flex flex-none">
          {steps.map((step, at) => (
            <IconButton
              key={at}
              size="tool"
              label={at === 0 ? 'Tab before' : 'Tab after'}
              disabled={!step}
              onClick={() => {
                // The walk moves along with the tab, so the comparison above finds them equal once
                // shownTab follows. Without this a step back from c in a, b, c would be noted as a
                // new step, giving a, b, c, b, and the way forward would be gone.
                setWalk(step!);
                showTab(film, step!.steps[step!.at]!);
              }}
            >
              <Icon name={at === 0 ? 'chevronLeft' : 'chevronRight'} size={14} />
            </IconButton>
          ))}
        </span>
      )}
    </>
  );
}

/**
 * Looks an id up as a video tab first, then as the original, a kind from projectParts, and last a
 * scene's path. An id found nowhere is labelled 'Film'. The film, the original and kinds marked
 * `stays` can't be closed.
 */
function describe(id: string, { scenes, videos, original, dotted }: StageTabs) {
  const video = videos.tabs.find((tab) => tab.id === id);
  const kind = projectParts.tabs[id];
  const named = id === ORIGINAL_TAB ? original : (kind ?? scenes.find(({ path }) => path === id));
  return {
    id,
    label: video ? labelOfVideos(video) : (named?.label ?? 'Film'),
    isVideo: video !== undefined,
    isDotted: dotted.includes(id),
    closes: id !== FILM_TAB && id !== ORIGINAL_TAB && !kind?.stays,
  };
}

function StageTab({ id, label, isVideo, isDotted, closes }: ReturnType<typeof describe>) {
  const film = useFilm();
  // Hooks must run on every render, so a tab without videos passes undefined, which makes
  // useClipDrop refuse the drag, instead of skipping the call.
  const { over, ...drop } = useClipDrop(isVideo ? id : undefined);
  function close(tab: Element) {
    // `tab` is the tab itself or the cross inside it. The list has to be found before closing,
    // since an element taken out of the page has no tab list above it any more.
    const list = tab.closest('[role="tablist"]')!;
    closeTab(film, id);
    // Waits a frame so that React can draw the row without the closed tab, then focuses the
    // selected one. Otherwise the focus would be lost with the removed element, and keyboard users
    // with it.
    requestAnimationFrame(() => list.querySelector<HTMLElement>('[aria-selected="true"]')?.focus());
  }
  return (
    <Tab
      value={id}
      title={label}
      {...drop}
      onKeyDown={(event) => {
        if (!closes || event.key !== 'Delete') return;
        // useScreenKeys ignores events whose default is prevented. Without this the same Delete
        // would go on to the window and could delete the chosen clip too.
        event.preventDefault();
        close(event.currentTarget);
      }}
      className={`group/tab max-w-48 ${closes ? 'pr-1' : ''} ${over ? 'ring-1 ring-accent' : ''}`}
    >
      {(isVideo || id === ORIGINAL_TAB) && <Icon name="film" size={13} className="flex-none" />}
      <span className="truncate">{label}</span>
      {isDotted && <i role="img" aria-label="New" className="size-[5px] flex-none rounded-full bg-current" />}
      {closes && (
        <span
          role="presentation"
          title="Close (Delete)"
          onPointerDown={(event) => event.stopPropagation()}
          onClick={(event) => {
            // Keeps the click from bubbling to the Tab around the cross, which would otherwise
            // take it as a click on the tab being closed.
            event.stopPropagation();
            close(event.currentTarget);
          }}
          className="grid size-4 flex-none place-items-center rounded-[4px] opacity-0 transition-opacity group-hover/tab:opacity-100 group-aria-selected/tab:opacity-100 hover:bg-hover"
        >
          <Icon name="close" size={11} />
        </span>
      )}
    </Tab>
  );
}
