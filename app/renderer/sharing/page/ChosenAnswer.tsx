import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ConflictChoice } from '@vantora/studio-contracts/sync/projectSync.ts';
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { Note } from '../Note.tsx';
import { ChangePlace, PlaceChooser, useRenderPlace } from '../renderPlace.tsx';
import { rendersOn } from '../shareSteps.ts';
import { useUpdateBusy, useSharing } from '../SharingContext.ts';
import { useUpdatePress } from './useUpdatePress.ts';

const words: Record<ConflictChoice['keep'], { title: string; detail: string }> = {
  mine: { title: 'You kept your version', detail: 'Update your share page to show it.' },
  theirs: { title: 'You took the other version', detail: 'Update your share page to show it.' },
  combine: { title: 'Both versions are being combined', detail: 'Play the film through, then update your share page.' },
  copy: {
    title: 'Your version is a copy now',
    detail: 'This project has the other one. Update your share page to show it.',
  },
};

/** After both sides changed and the person has chosen: what is left to do for those who watch. */
export function ChosenAnswer({ leads }: { leads: boolean }) {
  const { close, sync } = useSharing();
  const isBusy = useUpdateBusy();
  const place = useRenderPlace();
  const press = useUpdatePress(place);
  const [failure, setFailure] = useState<string | null>(null);
  const choice = sync?.choice;
  if (!choice) return null;
  const { detail, title } = words[choice.keep];

  async function openCopy() {
    setFailure(null);
    try {
      await sync!.openCopy();
      close();
    } catch (problem) {
      setFailure(failureSentence(problem));
    }
  }

  return (
    <div className="mb-3 grid gap-2">
      <span>
        <b className="block font-strong">{title}</b>
        <span className="block text-tool text-ink-3">
          {detail} {rendersOn(place.where)}
          <ChangePlace place={place} />
        </span>
      </span>
      {failure && <Note tone="failed">{failure}</Note>}
      <PlaceChooser place={place} />
      <span className="flex gap-2">
        <Button kind={leads ? 'go' : 'line'} disabled={isBusy} onClick={press}>
          Update share page
        </Button>
        {choice.keep === 'copy' && (
          <Button kind="line" onClick={() => void openCopy()}>
            Open the copy
          </Button>
        )}
      </span>
    </div>
  );
}
