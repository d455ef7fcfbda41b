/*
 * Chooses what Home's wall shows from the state of the recent projects: cards, a failure with a
 * retry, the shipped films, or nothing while loading. The projects are sorted as the list view
 * says and stripped of the archived ones. Whichever element is drawn receives `visit`, so the
 * visit to this surface is reported with its outcome.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useSurfaceVisit } from '@vantora/kit/surfaces/useSurfaceVisit.ts';
import { useMemo } from 'react';
import { useNotices } from '../../frame/notices/noticeStore.ts';
import { importFolder, startProject } from '../../frame/project/newProject.ts';
import { refreshProjects, useRecentProjects } from '../../frame/project/recentProjects.ts';
import { openVisit } from '../../frame/surfaceVisits.ts';
import { shippedFilms } from '../shippedFilms.data.ts';
import { PicksBar } from '../picks/PicksBar.tsx';
import { useListView } from '../projects/listView.ts';
import { sortProjects } from '../projects/sortProjects.ts';
import { CardList } from './CardList.tsx';
import { FilmTile } from './FilmTile.tsx';

/** The person's films, latest first; one that ships with the app where there is none yet. */
export function ProjectsWall({ live }: { live: boolean }) {
  const recents = useRecentProjects();
  const sort = useListView((view) => view.sort);
  // Memoised because `CardList` derives its flat list of projects from the identity of `sections`.
  const sections = useMemo(() => {
    const list = sortProjects(recents.projects, sort).filter(({ archived }) => !archived);
    // An empty list gives no section at all, so the length of `sections` tells below whether there
    // is anything to show. The section has no label, and so no heading. Someone whose projects are
    // all archived gets the empty wall.
    return list.length > 0 ? [{ key: 'projects', list }] : [];
  }, [recents.projects, sort]);
  const outcome = recents.at === 'failed' ? 'error' : sections.length > 0 ? 'content' : 'empty';
  // Until loading ends the outcome reads `empty`, which is not yet true; `ready` marks it as not
  // final.
  const visit = useSurfaceVisit({
    ...{ open: openVisit, surface: 'your_projects', active: live },
    ...{ ready: recents.at !== 'loading', outcome },
  });
  // Asked before the failure, so projects at hand stay visible even when the state is `failed`.
  // The bar of picks gets the same order as the cards.
  if (sections.length > 0) {
    return (
      <>
        <CardList sections={sections} layout="grid" columns="grid-cols-3 narrow:grid-cols-2" visit={visit} />
        <PicksBar order={sections[0]!.list} />
      </>
    );
  }
  if (recents.at === 'failed') {
    return (
      <div ref={visit} role="alert" className="grid justify-items-start gap-3 pt-4 text-body text-failed">
        {recents.message}
        <Button kind="line" onClick={() => void refreshProjects()}>
          Try again
        </Button>
      </div>
    );
  }
  // While loading this is false and React draws nothing, so the invitation does not flash up
  // before the projects arrive.
  return recents.at === 'ready' && <EmptyWall visit={visit} />;
}

function EmptyWall({ visit }: { visit: (wall: HTMLElement | null) => void }) {
  const { showNotice } = useNotices('home');
  // Both ways to begin from here, a shipped film and a folder, report their failures as a notice
  // on Home.
  const tellError = (sentence: string) => showNotice(sentence, 'error');
  return (
    <div ref={visit} className="grid justify-items-start gap-5 pt-1 text-body">
      <p className="max-w-[52ch] text-ink-2">
        Your films will stand here, the latest first. Here is one to begin with: change whatever you like in it.
      </p>
      <div className="grid w-full grid-cols-3 gap-x-3 gap-y-4 narrow:grid-cols-2">
        {shippedFilms.map((film) => (
          <FilmTile key={film.film} {...film} onClick={() => void startProject(tellError, film)} />
        ))}
      </div>
      {/* A browser tab has no folder picker. */}
      {'chooseFolder' in desktop.projects && (
        <Button kind="line" size="home" onClick={() => void importFolder(tellError)}>
          Open a folder…
        </Button>
      )}
    </div>
  );
}
