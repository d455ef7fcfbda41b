/*
 * Shows the person's projects and, where the app supplies a feed, a second tab with what others
 * have made. A flag puts ProductColumn in place of all that. FilmsAndIdeas takes the feed's parts
 * and hooks from the app and the chosen tab from the useColumn store, and works out from the
 * projects whether the feed stands alone. `live` is handed down, narrowed to the open tab for the
 * two panels.
 */
import { Tabs } from '@base-ui/react/tabs';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useEffect } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { track } from '../../frame/reports.ts';
import type { HomeFeed } from '../../frame/screens/appParts.ts';
import { later } from '../../frame/screens/later.tsx';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { PanelBoundary } from '../../frame/screens/PanelBoundary.tsx';
import { startBarActions } from '../start/startBarActions.ts';
import { ProjectsWall } from '../wall/ProjectsWall.tsx';
import { useColumn, type ColumnTab } from './columnTab.ts';

const ProductColumn = later(async () => (await import('../products/ProductColumn.tsx')).ProductColumn);

/**
 * Used where the app brings no feed: its hooks can be called all the same, and useIsThere answers
 * false, so the projects are shown without tabs.
 */
const noFeed: HomeFeed = {
  useIsThere: () => false,
  useUnseen: () => ({ count: 0, markSeen() {} }),
  Feed: () => null,
  Banners: () => null,
  Tools: () => null,
};

const tabLook = 'h-[30px]! px-3! text-body!';

/** The films there are. `live`: the person sees the column. */
export function HomeColumn({ live }: { live: boolean }) {
  // Two components, so that the hooks of one do not run while the other is shown.
  return useFlag('desktop-new-home') ? <ProductColumn live={live} /> : <FilmsAndIdeas live={live} />;
}

/** The person's own films, and beside them what others have made. */
function FilmsAndIdeas({ live }: { live: boolean }) {
  const { homeFeed = noFeed } = useAppParts();
  const { Banners, Feed, Tools, useIsThere, useUnseen } = homeFeed;
  const isThere = useIsThere();
  const { count, markSeen } = useUnseen();
  const { at, projects } = useRecentProjects();
  const chosen = useColumn((column) => column.tab);
  // `every` is true for an empty list too, so having no projects counts like having only archived
  // ones. Until `at` is ready, an empty list proves nothing.
  const alone = isThere && at === 'ready' && projects.every(({ archived }) => archived);
  // Without a feed a stored choice of inspiration has no panel, so projects is shown; the stored
  // choice stays as it is.
  const tab = isThere ? chosen : 'projects';
  // The open Inspiration tab shows no count; the header offers to mark the new ones as seen there
  // instead.
  const hasNews = tab !== 'inspiration' && count > 0;
  const seen = alone ? 'inspiration:no_projects' : `${tab}:has_projects`;
  // Reports again when the tab changes or the column becomes live again, for example
  // home_column_shown:projects:has_projects. A new count alone reports nothing.
  useEffect(() => {
    if (isThere && live) track(`home_column_shown:${seen}`);
  }, [isThere, live, seen]);

  // Has to stay below the hooks, which React needs in the same order in each render.
  if (alone) {
    return (
      <PanelBoundary name="inspiration">
        <Feed live={live} alone prompt={startBarActions} />
      </PanelBoundary>
    );
  }
  // Both panels stay mounted while closed, so being mounted does not mean being seen; `live` tells
  // them that.
  return (
    <>
      <PanelBoundary name="banners" quiet>
        <Banners live={live} prompt={startBarActions} />
      </PanelBoundary>
      <Tabs.Root
        value={tab}
        onValueChange={(next: ColumnTab) => useColumn.setState({ tab: next })}
        className="flex min-h-0 flex-1 flex-col"
      >
        <div data-column-header className="mb-2.5 flex h-8 flex-none items-center justify-between">
          {isThere ? (
            <Tabs.List activateOnFocus aria-label="Home" data-menu-ceiling className="-ml-0.5 flex gap-0.5">
              <Tab value="projects" data-column-tab="projects" className={tabLook}>
                Projects
              </Tab>
              <Tab
                value="inspiration"
                data-column-tab="inspiration"
                aria-label={hasNews ? `Inspiration, ${count} new` : undefined}
                className={tabLook}
              >
                Inspiration
                {hasNews && <span className="figures text-micro text-ink-3">{count}</span>}
              </Tab>
            </Tabs.List>
          ) : (
            <h2 className="text-body font-strong">Projects</h2>
          )}
          {live && tab === 'inspiration' && (
            <span className="flex items-center gap-3">
              {count > 0 && (
                <TextButton className="text-tool" onClick={markSeen}>
                  Mark {count} as seen
                </TextButton>
              )}
              <Tools />
            </span>
          )}
        </div>
        {/* What is in the panels takes the Tab key. */}
        <Tabs.Panel
          keepMounted
          tabIndex={-1}
          value="projects"
          data-home-projects
          aria-label="Projects"
          className="relative flex min-h-0 flex-1 flex-col"
        >
          <ProjectsWall live={live && tab === 'projects'} />
        </Tabs.Panel>
        {isThere && (
          <Tabs.Panel keepMounted tabIndex={-1} value="inspiration" className="flex min-h-0 flex-1 flex-col">
            <PanelBoundary name="inspiration">
              <Feed live={live && tab === 'inspiration'} alone={false} prompt={startBarActions} />
            </PanelBoundary>
          </Tabs.Panel>
        )}
      </Tabs.Root>
    </>
  );
}
