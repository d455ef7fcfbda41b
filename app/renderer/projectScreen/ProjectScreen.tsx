/*
 * Lays out an open project around one film object, which the parts below reach through
 * FilmContext. The film's address is asked for first; chat, side column and timeline are filled in
 * a later render, and slots hold their places until then. The stage does not wait for that. Which
 * chat, columns and overlays there are is read from projectParts. Sizes and the open column are
 * kept outside these components, so dragging an Edge writes there and the new size returns through
 * a hook.
 */
import { placeNotices } from '@vantora/kit/panels/placeNotices.ts';
import { useDeferredValue, useEffect, useLayoutEffect, useState } from 'react';
import { opensOneProject } from '../frame/project/linkedProject.ts';
import type { ProjectScreenProps } from '../frame/screens/projectScreen.ts';
import { PanelBoundary } from '../frame/screens/PanelBoundary.tsx';
import { PreviewStage } from '../stage/PreviewStage.tsx';
import { LessonCanvas, useIsLearning } from '../lessons/LessonCanvas.tsx';
import { createFilm } from '../studio/film.ts';
import { FilmContext } from '../studio/FilmContext.ts';
import { useFilmAddress } from '../studio/frameToken.ts';
import { TimelineDock } from '../timeline/view/TimelineDock.tsx';
import { SavePausedBanner } from './SavePausedBanner.tsx';
import { ChatSlot } from './ChatSlot.tsx';
import { Edge } from './Edge.tsx';
import { BuildStrip } from './firstVideo/BuildStrip.tsx';
import { useFirstVideo } from '../studio/buildState.ts';
import { followFilm } from './followFilm.ts';
import { GoneStrip } from './GoneStrip.tsx';
import { handOnFocus } from '../studio/layout/handOnFocus.ts';
import { useColumns, useLayout } from '../studio/layout/layout.ts';
import { ProjectHeader } from './ProjectHeader.tsx';
import { projectParts } from './projectParts.tsx';
import { PieceOnStage } from './shelf/catalogue/PieceOnStage.tsx';
import { ShelfSlot } from './shelf/ShelfSlot.tsx';
import { useLookedAt } from '../studio/store/lookedAt.ts';
import { closeSideColumn, useShownColumn } from '../studio/layout/sideColumn.ts';
import { StageTop } from './StageTop.tsx';
import { CoveringTab } from './tabs/CoveringTab.tsx';
import { useChosenTabs } from './tabs/useChosenTabs.ts';
import { VideoTabCover } from './tabs/VideoTabCover.tsx';
import { dockHeight, dockLimits, setDockHeight, useTimelineDock } from '../studio/layout/timelineDock.ts';
import { useScreenKeys } from './useScreenKeys.ts';
import { useWindowHeight } from '../studio/layout/windowSize.ts';

/** One open project: its chat, the film in its dark room, what it is made of, and its timeline. */
export function ProjectScreen({ project, onBack }: ProjectScreenProps) {
  // Made once per mount: a later change of the project prop does not make another film. To show
  // another project, the screen has to be mounted anew.
  const [film] = useState(() => createFilm(project));
  // What followFilm returns is handed to React as the cleanup, so the following ends with the
  // screen. As a layout effect it starts before the first paint.
  useLayoutEffect(() => followFilm(film, projectParts.pressPlay), [film]);
  // The film's frame is on its way before the panels around it are drawn.
  const { src, failed } = useFilmAddress(film.id);
  // A failed address counts as well, or the panels would stay empty for good. The initial false
  // keeps them out of the first render even when the address is known at once; they follow in a
  // render of lower priority.
  const hasPanels = useDeferredValue(src !== undefined || failed === true, false);
  const leave = opensOneProject() ? undefined : onBack;
  useScreenKeys(film, leave);
  const { chat: ChatColumn } = projectParts;
  // Nothing closes on mount: the function is returned as the cleanup and runs when the screen
  // goes. Without it the column would still be open for the next project.
  useEffect(() => closeSideColumn, []);
  return (
    <FilmContext value={film}>
      <div className="flex h-full flex-col">
        <ProjectHeader project={project} onBack={leave} />
        <GoneStrip onBack={leave} />
        <SavePausedBanner />
        <BuildStrip />
        <main className="flex min-h-0 flex-1">
          {ChatColumn && <ChatSlot>{hasPanels && <ChatColumn project={project} />}</ChatSlot>}
          <div className={`flex min-w-0 flex-1 flex-col ${ChatColumn ? '' : 'pl-1'}`}>
            <div className="relative flex min-h-0 flex-1 gap-1">
              <PanelBoundary name="stage">
                <Stage />
              </PanelBoundary>
              <SideSlot project={project} filled={hasPanels} />
            </div>
            <Dock filled={hasPanels} />
          </div>
        </main>
        {Object.entries(projectParts.overlays).map(([name, Overlay]) => (
          <Overlay key={name} />
        ))}
      </div>
    </FilmContext>
  );
}

/**
 * One cover at most lies on the film: a piece of the catalogue comes before a covering tab, and
 * that before a lesson. The key mounts the player of a piece anew when another is chosen.
 */
function Stage() {
  const { covered } = useChosenTabs();
  const piece = useLookedAt((looked) => looked.piece);
  const isLearning = useIsLearning();
  const cover = piece ? (
    <PieceOnStage key={piece.name} piece={piece} />
  ) : covered ? (
    <CoveringTab />
  ) : (
    isLearning && <LessonCanvas />
  );
  return <PreviewStage top={<StageTop covered={Boolean(cover)} />} cover={cover} />;
}

/**
 * The shelf stands here unless a column is open and projectParts has a panel for it; a side
 * without a panel falls back to the shelf too.
 */
function SideSlot({ project, filled }: Pick<ProjectScreenProps, 'project'> & { filled: boolean }) {
  const side = useShownColumn();
  // The width is taken out, as Edge wants it as size; what remains is spread onto Edge as its
  // limits.
  const { width, ...limits } = useColumns().panel;
  const Panel = side === null ? undefined : projectParts.columns[side];
  if (!Panel) {
    return (
      <PanelBoundary name="media">
        <ShelfSlot project={project} filled={filled} />
      </PanelBoundary>
    );
  }
  return (
    <>
      <div className="-mx-0.5 flex">
        <Edge
          label="Resize the panel"
          panel="right"
          size={width}
          {...limits}
          onSize={(panelWidth) => useLayout.setState({ panelWidth })}
        />
      </div>
      <div // Notices lie over the side column, and never on the film or the timeline.
        ref={placeNotices}
        className="flex min-h-0 flex-none flex-col"
        style={{ width }}
      >
        <PanelBoundary name={side!}>
          <Panel
            project={project}
            onClose={() => {
              // Focus moves on before the column closes, since closing takes the pressed button
              // out of the page and its focus with it.
              handOnFocus(side!);
              closeSideColumn();
            }}
          />
        </PanelBoundary>
      </div>
    </>
  );
}

/**
 * While a first video is building the dock counts as open, whatever dock.open says. The height is
 * worked out anew when the window's height changes.
 */
function Dock({ filled }: { filled: boolean }) {
  const dock = useTimelineDock();
  const windowHeight = useWindowHeight();
  const height = dockHeight(dock, windowHeight);
  // The scenes of a first video are seen landing there.
  const open = useFirstVideo(({ phase }) => phase === 'building') || dock.open;
  // Holds the timeline's room until it is drawn, so that the stage above does not change size
  // then. When open, the inline height wins over h-9.
  if (!filled) return <div className="h-9 flex-none" style={open ? { height } : undefined} />;
  return (
    <>
      {open && (
        <Edge
          label="Resize timeline"
          panel="below"
          size={height}
          {...dockLimits(windowHeight)}
          onSize={setDockHeight}
        />
      )}
      <PanelBoundary name="timeline" height={height}>
        <VideoTabCover open={open}>
          <TimelineDock open={open} height={height} onOpen={(wanted) => useTimelineDock.setState({ open: wanted })} />
        </VideoTabCover>
      </PanelBoundary>
    </>
  );
}
