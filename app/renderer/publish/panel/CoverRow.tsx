/*
 * Lets the user choose the frame that becomes the cover, or leave the choice to the platform. The
 * dialog works on a moment of its own, and the parent's value changes only through "Use this
 * frame" or "Clear"; cancelling or closing throws the moment away. Both pictures are stills asked
 * for by time and width from the project's address.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useDeferredValue, useState } from 'react';

/**
 * The film's seconds put the end of the slider 0.1 before the end of the film: 12 gives 11.9.
 * While they are undefined or 0, the button that opens the dialog is blocked.
 */
interface CoverProps {
  project: RecentProject;
  /** Of the film that goes out. */
  seconds: Seconds | undefined;
  /**
   * Undefined leaves the cover to the platform, while 0 is a real choice: the very start of the
   * film.
   */
  value: Seconds | undefined;
  onChange: (value: Seconds | undefined) => void;
}

const stillAt = ({ id }: RecentProject, time: Seconds, width: number) =>
  projectAddress(id, 'thumbnail', FILM_PAGE, { t: time, w: width });

/** The frame by which the film is known where it is posted. */
export function CoverRow({ onChange, project, seconds, value }: CoverProps) {
  // Doubles as the open state: null is closed, a number is the moment on the slider. Opening
  // starts from the cover already chosen, or from 0.
  const [choosing, setChoosing] = useState<Seconds | null>(null);
  // May lag behind the slider while React is busy, so that dragging doesn't wait for the large
  // still. It is rounded to tenths for the address: 3.3000000000000003 asks for 3.3.
  const shown = useDeferredValue(choosing ?? 0);
  return (
    <div className="flex items-center gap-2.5">
      {value !== undefined && (
        <PictureTile src={stillAt(project, value, 120)} className="aspect-video w-[60px] flex-none" />
      )}
      <span className="min-w-0 flex-1">
        <span className="block">Cover</span>
        <span className="block text-ink-2">
          {value === undefined ? 'The platform picks the cover' : `Frame at ${filmTime(value)}`}
        </span>
      </span>
      {value !== undefined && <Button onClick={() => onChange(undefined)}>Clear</Button>}
      <Button blocked={seconds ? null : 'Export the film first.'} onClick={() => setChoosing(value ?? 0)}>
        {value === undefined ? 'Choose a frame' : 'Change'}
      </Button>
      <Dialog
        open={choosing !== null}
        onOpenChange={(isOpen) => isOpen || setChoosing(null)}
        title="Choose the cover"
        className="w-[560px]"
        actions={
          <>
            <Button size="home" onClick={() => setChoosing(null)}>
              Cancel
            </Button>
            <Button
              kind="go"
              size="home"
              onClick={() => {
                // Turns null into undefined but keeps a moment of 0, which || would have lost.
                onChange(choosing ?? undefined);
                setChoosing(null);
              }}
            >
              Use this frame
            </Button>
          </>
        }
      >
        <PictureTile src={stillAt(project, Math.round(shown * 10) / 10, 1040)} className="mt-3 aspect-video" />
        <span className="mt-3 flex items-center gap-3 text-tool">
          <Slider
            label="Moment"
            value={choosing ?? 0}
            min={0}
            max={Math.max(0.1, (seconds ?? 0) - 0.1)}
            step={0.1}
            onPreview={setChoosing}
            onCommit={setChoosing}
            valueText={(time) => filmTime(time)}
          />
          <span className="figures flex-none text-ink-2">{filmTime(choosing ?? 0)}</span>
        </span>
      </Dialog>
    </div>
  );
}
