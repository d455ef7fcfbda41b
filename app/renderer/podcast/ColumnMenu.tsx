/*
 * Offers the ways back from a finished recording: to the questions about cameras and voices, to
 * the view of all cameras, and to the state before the last step. The entries follow from the
 * status, the step that the column shows and the workflow. Going back only sets `back` in the
 * podcast store, while undoing and starting again call the desktop through their own acts.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '../frame/reports.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { undoEpisode } from './act/makeEpisode.ts';
import { startPodcast } from './act/startPodcast.ts';
import type { ColumnStep } from './lines/columnLine.ts';
import { changePodcast, usePodcast } from './podcastStore.ts';

interface ColumnMenuProps {
  project: Folder;
  status: PodcastStatus;
  step: ColumnStep;
}

/** Goes back to an earlier question, and to what the episode was made from. */
export function ColumnMenu({ project, status, step }: ColumnMenuProps) {
  const film = useFilm();
  const scene = useFilmState((state) => state.scene);
  const undoing = usePodcast(project, (page) => page.undoing);
  // The last result serves only if it made a step in the history; a refusal or a finished undo
  // gives undefined.
  const lastStep = usePodcast(project, ({ result }) =>
    result?.ok && 'entryId' in result ? result.entryId : undefined,
  );
  // Stays below the hooks, which have to run in the same order on every render.
  if (status.state !== 'done') return null;
  const { episode, folder, lanes, rows, voices, workflow } = status;
  const isFootage = workflow === 'edit-footage';
  // Null leaves the questions again and is tracked as `back_cut`; `who` is tracked as `back_who`.
  const goBack = (back: 'who' | 'voices' | null) => {
    track(`podcast_ui:back_${back ?? 'cut'}`);
    changePodcast(project, { back });
  };
  // The step named in the episode's own record comes before the one of the last result. Without an
  // episode, or with neither step known, this is not a string to undo by and the entry has to stay
  // away.
  const madeBy = episode && (episode.undo ?? lastStep);
  // Without the check for undefined, a missing `lanes` would equal the missing path of a null
  // scene and count as being shown.
  const isInLanes = lanes !== undefined && scene?.path === lanes;
  return (
    <DropdownMenu
      aria-label="More about the episode"
      align="end"
      trigger={
        <IconButton size="tool" label="More about the episode">
          <Icon name="more" size={16} />
        </IconButton>
      }
    >
      {step === 'who' || step === 'voices' ? (
        <MenuItem icon={<Icon name="chevronLeft" />} onClick={() => goBack(null)}>
          {episode ? 'Back to the episode' : 'Back'}
        </MenuItem>
      ) : (
        !isFootage && (
          <MenuItem icon={<Icon name="users" />} onClick={() => goBack('who')}>
            Who is on each camera?
          </MenuItem>
        )
      )}
      {voices && step !== 'voices' && (
        <MenuItem icon={<Icon name="microphone" />} onClick={() => goBack('voices')}>
          Whose voice is it?
        </MenuItem>
      )}
      {lanes !== undefined && rows.length > 0 && (
        <MenuItem
          icon={<Icon name="layers" />}
          onClick={() => film.show(isInLanes ? null : { path: lanes, label: 'Cameras', start: 0 })}
        >
          {isInLanes ? 'Show the episode' : 'Show all cameras whole'}
        </MenuItem>
      )}
      <MenuSeparator />
      {madeBy !== undefined && (
        <MenuItem icon={<Icon name="undo" />} disabled={undoing} onClick={() => void undoEpisode(project, madeBy)}>
          {isFootage ? 'Undo the cut' : 'Undo the episode'}
        </MenuItem>
      )}
      {!episode && (
        <MenuItem
          icon={<Icon name="rerun" />}
          onClick={() => void startPodcast(project, folder, { again: true }).catch(() => undefined)}
        >
          {isFootage ? 'Read the recording again' : 'Line up the cameras again'}
        </MenuItem>
      )}
    </DropdownMenu>
  );
}
