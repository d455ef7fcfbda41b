import { Button } from '@vantora/kit/controls/Button.tsx';
import { useRenderPlace } from '../renderPlace.tsx';
import { useUpdateBusy } from '../SharingContext.ts';
import { useUpdatePress } from './useUpdatePress.ts';

/** For a video that was to take the project's files along, which are another state by now. */
export function VideoAlone() {
  const press = useUpdatePress(useRenderPlace(), { files: 'none' });
  return (
    <Button disabled={useUpdateBusy()} onClick={press}>
      Share the video only
    </Button>
  );
}

/** Brings the files up to date before the video goes up. */
export function TryWithFiles({ leads }: { leads: boolean }) {
  const press = useUpdatePress(useRenderPlace(), { files: 'required' });
  return (
    <Button kind={leads ? 'go' : 'line'} disabled={useUpdateBusy()} onClick={press}>
      Try again
    </Button>
  );
}
