import type { Inspiration, NewInspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { NoticeAction } from '@vantora/studio-contracts/notices.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence, track } from '../frame/reports.ts';

const notices = noticeChannel('inspirations');

export const tellFailure = (failure: unknown, otherwise: string) =>
  notices.showNotice(failureSentence(failure, otherwise), 'error');

interface HowTold {
  /** By a key: the notice then takes the focus, so that it can be taken back with the next press. */
  byKey?: boolean;
  /** What is said when it cannot be taken back. */
  failed?: string;
}

/** Says what was done, with a way back. */
export function tellWithUndo(words: string, undo: () => Promise<unknown>, { byKey, failed }: HowTold = {}): void {
  const action: NoticeAction = {
    label: 'Undo',
    run(dismiss) {
      dismiss();
      undo().catch((failure: unknown) => tellFailure(failure, failed ?? "Couldn't undo that"));
    },
  };
  notices.showNotice(words, 'info', action, {
    distinct: true,
    untilDismissed: false,
    ...(byKey !== undefined && { leavesFocus: !byKey }),
  });
}

/** `from`: where the person is. */
export async function unsave({ id }: Pick<Inspiration, 'id'>, from: string, byKey: boolean): Promise<void> {
  try {
    const removed = await desktop.inspirations.remove(id);
    track(`inspiration_unsaved:${from}`);
    tellWithUndo('Removed from Inspirations', () => desktop.inspirations.putBack(removed), { byKey });
  } catch (failure) {
    tellFailure(failure, "Couldn't remove that inspiration");
  }
}

/** An idea of the library, with all that is needed to show it when the library is out of reach. */
export function savingOf(idea: { moment?: Moment; template?: PromptTemplate }): NewInspiration {
  const { moment, template } = idea;
  const shown = moment ? (moment.tile ?? moment.still) : template?.poster;
  const clip = moment ? moment.clip : template?.video;
  return {
    source: moment ? 'moment' : 'template',
    title: moment ? (moment.name ?? moment.id) : (template?.title ?? ''),
    ...(shown && { poster: shown }),
    ...(clip && { clip }),
    ...(moment ? { moment } : template && { template }),
  };
}
