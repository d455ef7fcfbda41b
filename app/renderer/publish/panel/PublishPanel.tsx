/*
 * Lays out the publish column and decides which screen fills it. The project's state comes from
 * the shared publish states, publishView reduces it to one view, and Screen maps that view to a
 * component. Opening the panel starts the loading through openPublish; later changes arrive
 * through usePublish and choose the screen anew. The platform switch writes its choice to the same
 * store, so the screen below follows it.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect } from 'react';
import { useOpenedByKey } from '../../studio/layout/sideColumn.ts';
import { platformWords } from '../platforms.data.ts';
import { freshState, publishView } from '../publishState.ts';
import { usePublish } from '../publishStates.ts';
import { choosePlatform, openPublish } from '../publishStore.ts';
import { ConnectScreens } from './ConnectScreens.tsx';
import { FailureScreen } from './FailureScreen.tsx';
import { OtherForm } from './OtherForm.tsx';
import { PostSteps } from './PostSteps.tsx';
import { PostedScreen } from './PostedScreen.tsx';
import type { ScreenProps } from './screenProps.ts';
import { YoutubeForm } from './YoutubeForm.tsx';

/** Posts the project's finished film. The platforms are chosen above; below is what the chosen one asks, or how it went. */
export function PublishPanel({ project, onClose }: { project: RecentProject; onClose: () => void }) {
  const openedByKey = useOpenedByKey('publish');
  // Until the store has an entry for this path, a fresh state stands in, so the screens below get
  // a full state from the first render on.
  const state = usePublish((all) => all[project.path]) ?? freshState(project.name);
  // Runs on opening and again when the path or the name changes. The void keeps the promise from
  // being returned, since React would take a returned value for a cleanup function.
  useEffect(() => void openPublish(project.path, project.name), [project.path, project.name]);
  const view = publishView(state);
  // Before a status names the platforms, YouTube alone is assumed. One entry is not enough for the
  // switch, so it stays hidden until more are offered.
  const offered = state.status?.offered ?? ['youtube'];
  // The platform can be changed just where nothing is under way or waiting for an answer.
  // 'day_full' belongs here because another platform may still take the film.
  const isChoosing = ['form', 'connect', 'published', 'scheduled', 'day_full'].includes(view);
  return (
    <section aria-label="Publish" className="flex min-h-0 flex-1 flex-col text-tool">
      <header className="flex h-[38px] flex-none items-center gap-1 pr-2.5 pl-3.5">
        <h2 className="cut-wide flex-1 truncate text-title font-title">Publish</h2>
        <IconButton label="Close publish" autoFocus={openedByKey} onClick={onClose}>
          <Icon name="close" size={15} />
        </IconButton>
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-3.5 pt-1 pb-4">
        {offered.length > 1 && isChoosing && (
          <Segmented
            label="Where to"
            value={state.platform}
            options={offered.map((platform) => ({ value: platform, label: platformWords[platform].name }))}
            onChange={(platform) => choosePlatform(project.path, platform)}
          />
        )}
        <Screen project={project} state={state} view={view} />
      </div>
    </section>
  );
}

/**
 * The grouped cases also narrow the type of view, so PostSteps and PostedScreen get just the views
 * they accept.
 */
function Screen(props: ScreenProps) {
  const { state, view } = props;
  switch (view) {
    case 'loading':
      return <p className="sr-only">Reading your channels</p>;
    case 'connect':
    case 'connecting':
    case 'signin_timed_out':
    case 'reconnect':
    case 'no_channel':
      return <ConnectScreens {...props} />;
    case 'form':
      // Passing platform on its own hands OtherForm the narrowed type, without 'youtube'; inside
      // props.state it would still be the wide one.
      return state.platform === 'youtube' ? (
        <YoutubeForm {...props} />
      ) : (
        <OtherForm {...props} platform={state.platform} />
      );
    case 'uploading':
    case 'screening':
    case 'posting':
      return <PostSteps {...props} view={view} />;
    case 'published':
    case 'scheduled':
      return <PostedScreen {...props} view={view} />;
    // Takes the views not named above, such as 'offline', 'retry' or 'day_full'. A new view lands
    // here too unless it gets a case of its own.
    default:
      return <FailureScreen {...props} view={view} />;
  }
}
