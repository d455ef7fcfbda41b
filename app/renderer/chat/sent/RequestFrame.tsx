/*
 * Shows the still of a request as a small button with its marks and time on top. The same path and
 * marks go to the viewer on a press, so the large picture carries what the small one does.
 */
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Still, StillMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { stillAddress } from '../../composer/comments/pointedStill.ts';
import { StillMarks } from '../../composer/comments/StillMarks.tsx';
import { neighbour } from '../../composer/neighbours.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';

interface RequestFrameProps {
  still: Still;
  /**
   * Undefined leaves out the time; 0 is a real moment and is shown.
   */
  moment: Seconds | undefined;
  marks: readonly StillMark[];
}

/** The picture that a request was about, with what was drawn on it. A press shows it large. */
export function RequestFrame({ marks, moment, still: { height, path, width } }: RequestFrameProps) {
  const { fileAddress, project } = useChatPlace();
  // After a failed load the address is taken away, which leaves a plain box of the same shape. The
  // button still works.
  const [failed, setFailed] = useState(false);
  // Marks 1 and 3 are read out as "1, 3". Without marks this is an empty string, and the label
  // ends before that part.
  const numbers = marks.map(({ number }) => number).join(', ');
  return (
    <button
      type="button"
      data-request-crop="frame"
      aria-label={`Open request image${numbers && `, marks ${numbers}`}`}
      onClick={() => neighbour('viewer')?.open(project.path, [{ path, label: 'Request image', marks }], 0)}
      className="relative mt-1 block w-52 max-w-full rounded-clip"
    >
      <img
        alt=""
        src={failed ? undefined : (stillAddress(project.id, path) ?? fileAddress(path))}
        onError={() => setFailed(true)}
        className="w-full rounded-clip bg-sunk"
        // A comment of an earlier day does not tell how large its picture is.
        style={{ aspectRatio: width && height ? width / height : 16 / 9 }}
      />
      <StillMarks marks={marks} />
      {moment !== undefined && (
        <Badge tone="picture" className="absolute right-1 bottom-1">
          {filmTime(moment)}
        </Badge>
      )}
    </button>
  );
}
