/*
 * Draws the panel for a project that has no finished link yet. The hook gives the project's
 * standing and the press, and the step list, the button's label and the hint are all worked out
 * from that one standing. While a run works, the choices and the button go away and a line about
 * going on with the work appears. When the sync stands at `both`, the sync door takes the place of
 * the button.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { relativeTime } from '../../frame/relativeTime.ts';
import { Note } from '../Note.tsx';
import { ChangePlace, PlaceChooser, useRenderPlace } from '../renderPlace.tsx';
import { conflictSteps, firstShareHint, firstSharePress, firstShareSteps } from '../shareSteps.ts';
import { useBusy, useShare, useSharing, useUpdater } from '../SharingContext.ts';
import { StepList } from '../StepList.tsx';
import { SyncDoor } from '../SyncDoor.tsx';
import { SyncLine } from '../SyncLine.tsx';
import { ReviewIntro } from './ReviewIntro.tsx';
import { useFirstShare } from './useFirstShare.ts';
import { WhoFirst } from './WhoFirst.tsx';

/** From a film on this computer to a link that people can open, with one press. */
export function FirstShare() {
  const { sync } = useSharing();
  const failure = useShare((state) => state.failure);
  const { conflict } = useUpdater();
  const isBusy = useBusy();
  const place = useRenderPlace();
  const { access, entitlements, invalid, isWorking, press, stands, status } = useFirstShare(place);
  const next = firstSharePress(stands, access === 'public');
  const steps = firstShareSteps(stands);
  // Null unless the sync view is at `both`; the narrowed view is kept because the conflict step
  // needs its fields.
  const both = sync?.view.at === 'both' ? sync.view : null;
  if (both) {
    const sentAgo = both.sentAt ? relativeTime(Date.parse(both.sentAt)) : '';
    // Swaps only the first step, so [a, b, c] becomes [conflict, b, c]. This changes the array in
    // place, which is why `firstShareSteps` has to give a new one on each call.
    steps.splice(0, 1, conflictSteps({ ...both, sentAgo, duringUpdate: conflict })[0]!);
  }

  return (
    <div className="pb-1">
      <SyncLine />
      {!isWorking && !status && (
        <WhoFirst access={access} workspace={stands.workspace} entitlements={entitlements} invalid={invalid} />
      )}
      <StepList label="Sharing steps" steps={steps} place={!isWorking && <ChangePlace place={place} />} />
      {failure && (
        <div className="mb-3">
          <Note tone="failed">{failure}</Note>
        </div>
      )}
      {isWorking && <p className="pb-1 text-ink-2">Keep cutting. The link is copied when it’s ready.</p>}
      {!isWorking && both && <SyncDoor leads />}
      {!isWorking && !both && (
        <>
          <PlaceChooser place={place} />
          <Button
            kind="go"
            size="home"
            data-share-first
            disabled={isBusy || place.ask !== undefined}
            icon={<Icon name={next.icon} />}
            className="w-full"
            onClick={() => void press()}
          >
            {next.label}
          </Button>
          <p className="pt-2 text-center text-tool text-balance text-ink-3">{firstShareHint(stands)}</p>
          <ReviewIntro />
        </>
      )}
    </div>
  );
}
