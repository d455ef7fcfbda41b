/*
 * Puts up desktop notices through the shell and tracks whether they were shown and how they ended.
 * `show` settles once the system has taken or refused the notice; the click runs later, when
 * `ended` resolves. The latest outcome stays readable as `answer`, which is undefined until there
 * is one.
 */
import type { Notice, Shell } from '@vantora/shell/types.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { NoticeKind } from './runNotices.ts';

/** Shows notices of the system and notes what became of them. */
export function createSystemNotices({ can, desktop }: Pick<Shell, 'can' | 'desktop'>) {
  let answer: 'shown' | 'refused' | undefined;
  return {
    /** How the system took the last one. */
    get answer() {
      return answer;
    },
    async show(
      notice: Notice,
      click: () => unknown,
      kind: NoticeKind | 'avatar_ready' | 'stream_post' | 'update_ready' | 'zozirirud_added' | 'test',
    ): Promise<'shown' | 'refused'> {
      if (!can('notices')) return (answer = 'refused');
      const { shown, ended } = desktop.notify(notice);
      // Not awaited, so a caller isn't held until the person reacts. A click that fails is
      // reported here because its error has no caller to reach.
      void ended.then(async (how) => {
        track(`desktop_notice_${how}`, { kind });
        try {
          if (how === 'clicked') await click();
        } catch (failure) {
          noteError(failure, 'noticeClick');
        }
      });
      answer = await shown;
      if (answer === 'shown') track('desktop_notice_shown', { kind });
      return answer;
    },
  };
}

export type SystemNotices = ReturnType<typeof createSystemNotices>;
