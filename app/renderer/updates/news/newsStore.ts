/*
 * Waits for recentsShown, asks the desktop for news and offers what it finds as a notice. Only a
 * press on that notice puts the news into the useNews store, where null means that nothing is
 * shown; closeNews brings it back to null.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import { create } from 'zustand';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { recentsShown } from '../../frame/project/recentProjects.ts';
import { noteError } from '../../frame/reports.ts';

type News = NonNullable<Awaited<ReturnType<Desktop['whatsNew']['since']>>>;

export const useNews = create<{ shown: News | null }>(() => ({ shown: null }));

export const closeNews = (): void => useNews.setState({ shown: null });

/** Offers once what a new build has brought. The person may have opened the app for something else. */
export function offerNews(): () => void {
  // The returned function turns this off: who leaves during the wait for recentsShown is not asked
  // for, and `since` is not called.
  let isHere = true;
  async function ask() {
    await recentsShown();
    const news = isHere ? await desktop.whatsNew.since() : null;
    if (!news) return;
    const words = 'installed' in news ? `${news.installed} is installed.` : `New in ${news.build}: ${news.title}`;
    const show = (dismiss: () => void) => {
      dismiss();
      useNews.setState({ shown: news });
    };
    noticeChannel('launch').showNotice(
      words,
      'info',
      { label: 'Play the film', run: show },
      { untilDismissed: true, leavesFocus: true },
    );
  }
  // Nobody awaits `ask`, so a failure has to be caught here. A desktop without `since` is left
  // alone.
  if ('since' in desktop.whatsNew) ask().catch((failure: unknown) => noteError(failure, 'whatsNew'));
  return () => void (isHere = false);
}
