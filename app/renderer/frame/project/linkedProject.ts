import { create } from 'zustand';
import { noticeChannel } from '../notices/noticeStore.ts';
import type { ProjectScreenLoader } from '../screens/projectScreen.ts';
import { openRecent } from './openRecent.ts';
import { projectSwitches, setProject, showProjectInUrl } from './projectSession.ts';

/** While the project that the page was opened with is on its way: Home is not shown before it. */
export const useArrival = create(() => ({ awaited: false }));

/** For a page that begins. */
export async function openAddressedProject(screen: ProjectScreenLoader): Promise<void> {
  if (!new URL(location.href).searchParams.has('project')) return;
  useArrival.setState({ awaited: true });
  await Promise.all([screen.start(), openLinkedProject()]);
  useArrival.setState({ awaited: false });
}

/** A link may name a project, and so does the address of a page that is loaded again. */
export async function openLinkedProject(address: string = location.href): Promise<void> {
  const id = new URL(address, location.href).searchParams.get('project');
  if (!id) return;
  const begun = projectSwitches();
  const onError = (sentence: string) => {
    showProjectInUrl(undefined);
    noticeChannel('nav').showNotice(sentence, 'error');
  };
  try {
    const path = await desktop.projects.pathOfId(id);
    if (!path) return showProjectInUrl(undefined);
    await openRecent(
      { path },
      { onError, onOpened: (project) => projectSwitches() === begun && setProject(project, 'navigate') },
    );
  } catch (failure) {
    onError(failure instanceof Error ? failure.message : String(failure));
  }
}
