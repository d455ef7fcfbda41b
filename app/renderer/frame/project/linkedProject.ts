import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { create } from 'zustand';
import { appHost } from '../hosts/hosts.ts';
import { noticeChannel } from '../notices/noticeStore.ts';
import type { ProjectScreenLoader } from '../screens/projectScreen.ts';
import { openRecent } from './openRecent.ts';
import { currentProject, projectSwitches, setProject, showProjectInUrl } from './projectSession.ts';

/** While the project that the page was opened with is on its way: Home is not shown before it. */
export const useArrival = create(() => ({ awaited: false }));

/** The run that a link is about, until the chat has shown it. */
export const useLinkedRun = create<{ run: string | null }>(() => ({ run: null }));

/** Whether a link for another program opened the page: it reaches this one project, and nothing leads out of it. */
export const opensOneProject = (): boolean => new URL(location.href).searchParams.get('host') === '1';

/** For a page that begins. */
export async function openAddressedProject(screen: ProjectScreenLoader): Promise<void> {
  if (!new URL(location.href).searchParams.has('project')) return;
  useArrival.setState({ awaited: true });
  await Promise.all([screen.start(), openLinkedProject()]);
  useArrival.setState({ awaited: false });
}

/** A link may name a project, and so does the address of a page that is loaded again. */
export async function openLinkedProject(address: string = location.href): Promise<void> {
  const asked = new URL(address, location.href).searchParams;
  const id = asked.get('project');
  if (!id) return;
  const begun = projectSwitches();
  const onError = (sentence: string) => {
    // A film that is open stays so, also when the page is loaded again.
    showProjectInUrl(currentProject()?.id);
    noticeChannel('nav').showNotice(sentence, 'error');
  };
  try {
    const path = await desktop.projects.pathOfId(id);
    if (!path) return onError('That link names a film that is not on this computer.');
    const isOpen = await openRecent(
      { id, path },
      { onError, onOpened: (project) => projectSwitches() === begun && setProject(project, 'navigate') },
    );
    const run = asked.get('run');
    if (!isOpen || run === null) return;
    // A page that is loaded again goes nowhere, and sends nothing again.
    const here = new URL(location.href);
    for (const name of ['retry', 'run']) here.searchParams.delete(name);
    history.replaceState(history.state, '', here);
    if (asked.get('retry') === '1') await tryAgain(path, run);
    else useLinkedRun.setState({ run });
  } catch (failure) {
    onError(failure instanceof Error ? failure.message : String(failure));
    if (opensOneProject()) openAfterSignIn(address);
  }
}

/** What such a page may do can hang on it, and it has no way to the sign-in itself. */
function openAfterSignIn(address: string) {
  const stop = desktop.account.onEvent(({ state }) => {
    if (state !== 'signed-in') return;
    stop();
    void openLinkedProject(address);
  });
}

/** The tray's "Try again". */
async function tryAgain(project: string, run: string) {
  const job = (await desktop.agent.jobs(project)).find(({ id }) => id === run);
  if (job && jobState(job) === 'failed') await appHost.resend(job);
}
