import { noticeChannel } from '../notices/noticeStore.ts';

const { showNotice } = noticeChannel('launch');

/** What the last run and this computer owe the person; of the two about trouble last time, the more exact one. */
export async function showLaunchNotices(): Promise<void> {
  const warn = (failure: unknown) => console.warn('[launch notices]', failure);
  // One that cannot be read does not keep the others back.
  const recovery = await desktop.projects.hangRecovery().catch(warn);
  const name = recovery?.notice?.name;
  if (name) tellStopped(name);
  // Only a window can tell about these.
  const launch = 'notices' in desktop.launch ? await desktop.launch.notices().catch(warn) : undefined;
  if (launch?.closedUnexpectedly && !name) {
    showNotice('Vantora closed unexpectedly last time. Your projects are as they were last saved.');
  }
  if (launch?.graphicsOff) showNotice('Graphics acceleration is off, so previews may play slowly.');
  if (launch?.runtimeMissing) {
    showNotice('Vantora is getting the tools it needs to make videos. You can start already.');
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
