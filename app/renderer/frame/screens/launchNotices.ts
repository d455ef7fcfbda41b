import { noticeChannel } from '../notices/noticeStore.ts';

const { showNotice } = noticeChannel('launch');

/** What the last run and this computer owe the person; of the two about trouble last time, the more exact one. */
export async function showLaunchNotices(): Promise<void> {
  try {
    const name = (await desktop.projects.hangRecovery()).notice?.name;
    if (name) tellStopped(name);
    // Only a window can tell about these.
    if (!('notices' in desktop.launch)) return;
    const { closedUnexpectedly, graphicsOff, runtimeMissing } = await desktop.launch.notices();
    if (closedUnexpectedly && !name) {
      showNotice('Vantora closed unexpectedly last time. Your projects are as they were last saved.');
    }
    if (graphicsOff) {
      showNotice('Graphics acceleration is off, so previews may play slowly.', 'info', null, { untilDismissed: true });
    }
    if (runtimeMissing) showNotice('Vantora is getting the tools it needs to make videos. You can start already.');
  } catch (failure) {
    console.warn('[launch notices]', failure);
  }
}

/** Files of the app that were damaged, now or while it runs. */
export function tellMended(): () => void {
  const tell = () =>
    desktop.launch.mended().then(
      (sentences) => sentences.forEach((each) => showNotice(each, 'info', null, { untilDismissed: true })),
      (failure: unknown) => console.warn('[launch notices]', failure),
    );
  void tell();
  return desktop.launch.onMendedChanged(() => void tell());
}

function tellStopped(name: string) {
  showNotice(`${name}: This project's preview got stuck and was stopped.`, 'info', null, {
    untilDismissed: true,
    onDismiss: () =>
      void desktop.projects
        .dismissHangNotice()
        .catch((failure: unknown) => console.warn('[preview recovery] could not dismiss notice', failure)),
  });
}
