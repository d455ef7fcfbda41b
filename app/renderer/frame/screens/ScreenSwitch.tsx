/*
 * Chooses what fills the window from the open project, the state of the project screen's loader,
 * an awaited arrival and the view's target. The branches run in that order, so a project with its
 * code ready wins over an awaited one, and Home or one of its pages is what remains. Each screen
 * stands in its own boundary.
 */
import { useEffect, useLayoutEffect, useSyncExternalStore, type ComponentType } from 'react';
import { useView } from '../navigation/viewStore.ts';
import { useArrival } from '../project/linkedProject.ts';
import { setProject, useProject } from '../project/projectSession.ts';
import { track } from '../reports.ts';
import type { AppParts } from './appParts.ts';
import { PanelBoundary } from './PanelBoundary.tsx';
import type { ProjectScreenProps, ProjectScreenView } from './projectScreen.ts';

/** Home, or the open project's screen. Until its code is here, Home stays. */
export function ScreenSwitch({ parts }: { parts: Pick<AppParts, 'home' | 'homePages' | 'project'> }) {
  const project = useProject();
  const target = useView(({ home }) => home);
  const awaited = useArrival((arrival) => arrival.awaited);
  const { view, failure } = useSyncExternalStore(parts.project.subscribe, parts.project.get);

  if (project && failure) {
    // Reloads the whole page because the loader keeps its one settled promise: drawing again would
    // throw the same failure.
    return (
      <PanelBoundary name="project" layout="window" onReload={() => location.reload()}>
        <Raise failure={failure} />
      </PanelBoundary>
    );
  }
  if (project && view) {
    // The key gives another path a new boundary and a new screen, so neither a fault nor local
    // state carries over.
    return (
      <PanelBoundary key={project.path} name="project" layout="window">
        <ProjectRegion
          view={view}
          project={project}
          onBack={() => setProject(null)}
          onSwitch={(other) => setProject(other)}
        />
      </PanelBoundary>
    );
  }
  if (awaited) return <DarkRoom />;
  const page = target.kind === 'home' ? undefined : parts.homePages[target.kind];
  const Screen = (page?.screen ?? parts.home) as ComponentType<{ target: typeof target }>;
  return (
    <PanelBoundary key={target.kind} name={target.kind} layout="window">
      <Screen target={target} />
    </PanelBoundary>
  );
}

function ProjectRegion({ view: View, ...props }: ProjectScreenProps & { view: ProjectScreenView }) {
  useEffect(() => track('screen_viewed:project'), []);
  return (
    <>
      <DarkRoom />
      <View {...props} />
    </>
  );
}

/** The lamp goes down, and the film lights the room. */
function DarkRoom() {
  // A layout effect, so the mark is set before the browser paints. Passing from the awaited room
  // to the project's removes and sets it within one commit.
  useLayoutEffect(() => {
    const { dataset } = document.documentElement;
    dataset.lamp = 'low';
    return () => {
      delete dataset.lamp;
    };
  }, []);
  return null;
}

/**
 * A boundary catches what its children throw while rendering, so the loader's failure is thrown
 * from a child.
 */
function Raise({ failure }: { failure: Error }): never {
  throw failure;
}
