import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { TransitionName } from '@vantora/core/transitions/transitions.data.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { editOfClips, setAttributes, showOnTimeline } from './clipSteps.ts';
import type { EditParts } from './editParts.ts';

export interface TransitionWish {
  name: TransitionName;
  seconds: Seconds;
}

/** How one clip gives way to the next. It is written on the second, and so moves with it. */
export function createTransitionEdits({ edit }: Pick<EditParts, 'edit'>) {
  return {
    /** Null: a plain cut. */
    onSetTransition(incoming: TimelineElement, wish: TransitionWish | null): Saved {
      const writes = {
        [names.transition]: wish?.name ?? null,
        [names.transitionSeconds]: wish && String(roundForSource(wish.seconds)),
      };
      const verb = wish === null ? 'Remove' : incoming.transition ? 'Change' : 'Add';
      return edit({
        ...editOfClips(`${verb} transition to ${incoming.label}`, [incoming], (html, own) =>
          setAttributes(html, own, () => writes),
        ),
        // The film's own word leaves a field out where nothing is written.
        clips: showOnTimeline([incoming], () => ({
          transition: wish?.name as string,
          transitionSeconds: wish?.seconds as number,
        })),
        about: { kind: 'fx' },
      });
    },
  };
}
