import { useEffect, useState } from 'react';
import type { ProjectScreenProps } from '../frame/screens/projectScreen.ts';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { PreviewStage } from '../stage/PreviewStage.tsx';
import { createFilm } from '../studio/film.ts';
import { FilmContext } from '../studio/FilmContext.ts';
import { TimelineDock } from '../timeline/view/TimelineDock.tsx';
import { ConflictBanner } from './ConflictBanner.tsx';
import { DockEdge } from './DockEdge.tsx';
import { followFilm } from './followFilm.ts';
import { GoneStrip } from './GoneStrip.tsx';
import { ProjectHeader } from './ProjectHeader.tsx';
import { projectParts } from './projectParts.tsx';
import { ShelfSlot } from './shelf/ShelfSlot.tsx';
import { closeSideColumn, useSideColumn } from './sideColumn.ts';
import { StageTop } from './StageTop.tsx';
import { dockHeight, useTimelineDock } from './timelineDock.ts';
import { useScreenKeys } from './useScreenKeys.ts';
import { useWindowHeight } from './windowSize.ts';

/** One open project: its chat, the film in its dark room, what it is made of, and its timeline. */
export function ProjectScreen({ project, onBack }: ProjectScreenProps) {
  const [film] = useState(() => createFilm(project));
  useEffect(() => followFilm(film), [film]);
  useScreenKeys(film);
  const dock = useTimelineDock();
  const height = dockHeight(dock, useWindowHeight());
  const { chat: ChatColumn, columns } = projectParts;
  const side = useSideColumn(({ open }) => open);
  const SideColumn = side === null ? undefined : columns[side];
  useEffect(() => closeSideColumn, []);
  return (
    <FilmContext value={film}>
      <div className="flex h-full flex-col">
        <ProjectHeader project={project} onBack={onBack} />
        <GoneStrip onBack={onBack} />
        <ConflictBanner />
        <main className="flex min-h-0 flex-1">
          {ChatColumn && (
            <section aria-label="Chat" className="flex w-[348px] min-h-0 flex-none flex-col narrow:w-[316px]">
              <PanelBoundary name="chat">
                <ChatColumn project={project} />
              </PanelBoundary>
            </section>
          )}
          <div className={`flex min-w-0 flex-1 flex-col ${ChatColumn ? '' : 'pl-1'}`}>
            <div className="relative flex min-h-0 flex-1 gap-1">
              <PanelBoundary name="stage">
                <PreviewStage top={<StageTop />} />
              </PanelBoundary>
              {SideColumn ? (
                <div className="flex w-[324px] min-h-0 flex-none flex-col narrow:w-[292px]">
                  <PanelBoundary name={side!}>
                    <SideColumn project={project} onClose={closeSideColumn} />
                  </PanelBoundary>
                </div>
              ) : (
                <PanelBoundary name="media">
                  <ShelfSlot project={project} />
                </PanelBoundary>
              )}
            </div>
            {dock.open && <DockEdge />}
            <PanelBoundary name="timeline" height={height}>
              <TimelineDock open={dock.open} height={height} onOpen={(open) => useTimelineDock.setState({ open })} />
            </PanelBoundary>
          </div>
        </main>
      </div>
    </FilmContext>
  );
}
