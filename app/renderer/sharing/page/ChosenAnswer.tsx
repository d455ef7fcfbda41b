/*
 * Shows what remains to be done once the person has picked a side, with a button that updates the
 * share page. When the choice kept a copy, a second button opens it through the sync state and
 * then closes the panel. One render place feeds the step list, the chooser and the update press,
 * so all three speak of the same place.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useState } from 'react';
import { useProjectExports } from '../../exports/projectExports.ts';
import { failureSentence } from '../../frame/reports.ts';
import { Note } from '../Note.tsx';
import { ChangePlace, PlaceChooser, useRenderPlace } from '../renderPlace.tsx';
import { isCurrentVideo } from '../exportCheck.ts';
import { choiceSteps } from '../shareSteps.ts';
import { useUpdateBusy, useSharing } from '../SharingContext.ts';
import { StepList } from '../StepList.tsx';
import { useUpdatePress } from './useUpdatePress.ts';

/** After both sides changed and the person has chosen: what is left to do for those who watch. */
export function ChosenAnswer({ leads }: { leads: boolean }) {
  const { close, project, sync } = useSharing();
  const isBusy = useUpdateBusy();
  const place = useRenderPlace();
  const press = useUpdatePress(place);
  const { last } = useProjectExports(project.path);
  const [failure, setFailure] = useState<string | null>(null);
  const choice = sync?.choice;
  // The hooks above must run on every render, so this return stays below them. Past it `sync` is
  // known to exist, which is what `sync!` in openCopy relies on.
  if (!choice) return null;

  async function openCopy() {
    setFailure(null);
    try {
      await sync!.openCopy();
      // Reached when the copy has opened. A rejection skips it, so the panel stays up and can show
      // the sentence set below.
      close();
    } catch (problem) {
      setFailure(failureSentence(problem));
    }
  }

  return (
    <div className="mb-3">
      <StepList
        label="Update's steps"
        steps={choiceSteps(choice.keep, isCurrentVideo(last), place.where)}
        place={<ChangePlace place={place} />}
      />
      {failure && (
        <div className="mb-2">
          <Note tone="failed">{failure}</Note>
        </div>
      )}
      <PlaceChooser place={place} />
      <span className="flex gap-2">
        <Button kind={leads ? 'go' : 'line'} size="home" className="flex-1" disabled={isBusy} onClick={press}>
          Update share page
        </Button>
        {choice.keep === 'copy' && (
          <Button kind="line" size="home" onClick={() => void openCopy()}>
            Open the copy
          </Button>
        )}
      </span>
    </div>
  );
}
