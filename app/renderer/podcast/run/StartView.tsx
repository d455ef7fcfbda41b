/*
 * Asks for the folder of a recording and starts the podcast from it, or shows why the last start
 * was refused. The problem is kept in the podcast store by project; as long as one stands there,
 * the note takes the place of the invitation. Both views run their work through `useAct`, so a
 * second click during a start does nothing and a failure comes back as a sentence.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isInBrowser } from '../../account/signInFor.ts';
import { startInNewProject } from '../act/startInNewProject.ts';
import { startPodcast } from '../act/startPodcast.ts';
import { usePodcast } from '../podcastStore.ts';
import { Problem, Told } from '../Told.tsx';
import { useAct } from '../useAct.ts';

/** Before there is a recording, and when one was refused. */
export function StartView({ project }: { project: Folder }) {
  const problem = usePodcast(project, (page) => page.startProblem);
  const { act, busy, problem: failed } = useAct();
  // In a browser tab the button gives way to a sentence that sends the person to the desktop
  // window.
  const isTab = isInBrowser();
  // Choosing and starting are one act, so the button stays busy from the open dialog until the
  // start has answered.
  const choose = async () => {
    const folder = await desktop.projects.chooseFolder({ session: true });
    // Leaving the dialog without a folder is no failure: `useAct` shows no problem for this
    // answer.
    if (!folder) return { ok: true, cancelled: true };
    return startPodcast(project, folder);
  };
  // Stands below the hooks, which must run in the same order on each render.
  if (problem) return <StartProblemNote project={project} />;
  return (
    <EmptyPlace
      title="Recordings become an episode"
      actions={
        !isTab && (
          <Button kind="solid" size="tool" busy={busy !== null} onClick={() => void act('choose', choose)}>
            Choose the folder
          </Button>
        )
      }
    >
      One folder with the files of all cameras and microphones.
      {isTab && ' Choose it in the window of Vantora: a browser tab cannot tell where a folder lies.'}
      <Problem>{failed}</Problem>
    </EmptyPlace>
  );
}

/** Why a recording did not come in, and the way on: a project of its own where this one is taken. */
export function StartProblemNote({ project }: { project: Folder }) {
  // Read here again and not passed in, so the note can be used alone and goes away when the store
  // clears the problem.
  const problem = usePodcast(project, (page) => page.startProblem);
  // A failure of the retry itself replaces the stored message in the title.
  const { act, busy, problem: failed } = useAct();
  if (!problem) return null;
  // `hasCut` decides the way on: with a cut, the same folder and footage go to a new project;
  // without one, they are tried again in this project.
  const { folder, footage, hasCut, message } = problem;
  return (
    <Told
      tone="failed"
      title={failed ?? message}
      actions={
        hasCut ? (
          <Button
            size="tool"
            kind="solid"
            busy={busy !== null}
            data-podcast-new-project
            onClick={() => void act('new', () => startInNewProject(folder, footage))}
          >
            New project
          </Button>
        ) : (
          <Button
            size="tool"
            kind="solid"
            busy={busy !== null}
            onClick={() => void act('again', () => startPodcast(project, folder, { footage }))}
          >
            Try again
          </Button>
        )
      }
    >
      {hasCut && <p className="text-ink-2">The cut in this project stays as it is.</p>}
    </Told>
  );
}
