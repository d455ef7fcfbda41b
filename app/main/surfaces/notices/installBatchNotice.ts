/*
 * Sums up a batch of exports in one system notice. Each ended render from Home leaves its path
 * here, and the page's later `renders:batchEnded` call brings the counts that decide the words and
 * what a click does.
 */
import type { rendersBridge } from '@vantora/studio-contracts/bridge/areas/renders.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../../host.ts';
import { rendersOf } from '../../exports/renderService.ts';
import type { SystemNotices } from './systemNotices.ts';

const films = (count: number) => (count === 1 ? '1 film' : `${count} films`);

/** Films that were exported together are one notice, for a person who does not see Home. */
export function installBatchNotice(host: Host, notices: SystemNotices): void {
  const { handlers, mainWindow, shell } = host;
  let newest: string | undefined;
  rendersOf(host).onEnd(({ job, path }) => {
    // A job that ends without a path keeps the earlier film, so one failure does not take away the
    // film to show.
    if (job.options.entry === 'home') newest = path ?? newest;
  });

  async function tell(made: number, failed: number) {
    // A focused window with no project shown means that the person has Home before them.
    const isSeen = mainWindow.current?.focused && (await mainWindow.shown.get()) === undefined;
    // The counts come from the page; a missing or fractional one makes the sum no integer, and no
    // notice is sent.
    if (isSeen || !Number.isInteger(made + failed)) return;
    // If nothing was made, a click opens the app and no film. Two made and one failed read '2
    // films exported', with '1 film could not be exported.' below.
    const film = made > 0 ? newest : undefined;
    const notice = {
      title: made > 0 ? `${films(made)} exported` : `${films(failed)} could not be exported`,
      body: made > 0 && failed > 0 ? `${films(failed)} could not be exported.` : 'Home tells more.',
    };
    await notices.show(
      notice,
      () => (film ? shell.desktop.reveal(film) : mainWindow.show()),
      made > 0 ? 'export_ready' : 'export_failed',
    );
  }
  handlers.add({
    'renders:batchEnded': (_event, made, failed) =>
      void tell(made, failed).catch((failure: unknown) => noteError(failure, 'batchNotice')),
  } satisfies Partial<Handlers<typeof rendersBridge>>);
}
