/*
 * Lays the poster of the result over that of the reference and clips it, so that both are seen in
 * one frame.
 */
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import type { ReferenceOffer } from '@vantora/studio-contracts/making/references.ts';

/** What somebody made, and what was made like it: one picture, cut on the slant. */
export function SideBySide({ example }: { example: ReferenceOffer }) {
  // The cut runs from 56% of the width at the top to 38% at the bottom, with the result on its
  // right. Without a result poster the reference fills the frame and the second badge is left out.
  const { ratio, referencePoster, resultPoster } = example;
  return (
    <span className="relative block w-full overflow-hidden rounded-panel bg-sunk" style={{ aspectRatio: ratio }}>
      {referencePoster && <img src={referencePoster} alt="" className="absolute inset-0 size-full object-cover" />}
      {resultPoster && (
        <img
          src={resultPoster}
          alt=""
          className="absolute inset-0 size-full object-cover [clip-path:polygon(56%_0,100%_0,100%_100%,38%_100%)]"
        />
      )}
      <span className="absolute bottom-2 left-2 flex">
        <Badge tone="picture">Theirs</Badge>
      </span>
      {resultPoster && (
        <span className="absolute right-2 bottom-2 flex">
          <Badge tone="picture">Made like it</Badge>
        </span>
      )}
    </span>
  );
}
