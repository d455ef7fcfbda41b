/*
 * Tells that a file is missing, where the film uses it, and offers to find it. The times come from
 * the studio's elements, while `usedCount` comes from the caller and covers uses that are no
 * element. What `FindMissing` finds goes to `replaceInViewer`, which puts the new path in the
 * viewer's current place.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { FindMissing } from '../../media/FindMissing.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { replaceInViewer } from '../viewerStore.ts';
import { Sheet } from './Room.tsx';

/** Says what the film loses with a file, and lets the person find it. */
export function GoneFile({ name, path, usedCount }: { name: string; path: ProjectPath; usedCount: number }) {
  const project = useFilm();
  const elements = useStudio((state) => state.elements);
  // An element's `src` is an address, so it is turned back into a project path before comparing.
  // Elements without one are left out.
  const uses = elements.filter(({ src }) => src && pathOfFile(src) === path).map(({ start }) => start);
  return (
    <Sheet>
      <div data-viewer-gone className="m-auto flex max-w-sm flex-col items-center gap-1 p-4 text-center text-read">
        <Icon name="imageMissing" size={26} className="mb-1 text-waiting" />
        <b className="font-strong wrap-anywhere">{name} is not where it was</b>
        <p className="figures text-ink-2">{wordsOfUse(uses, usedCount)}</p>
        <FindMissing item={{ path, name, kind: kindOf(path) }} project={project} onFound={replaceInViewer}>
          <Button kind="solid" className="mt-2">
            Find it
          </Button>
        </FindMissing>
      </div>
    </Sheet>
  );
}

const MOST = 3;

/** `usedCount`: also where it is no clip of its own, as a background is. */
function wordsOfUse(starts: readonly Seconds[], usedCount: number): string {
  // No element has the file, so there are no times to name; the count alone decides the sentence.
  if (starts.length === 0) return usedCount > 0 ? 'The film uses it.' : 'The film does not use it.';
  // The list ends at index 2, so three uses and more fall through to the number: "3 times".
  const often = ['', 'once', 'twice'][starts.length] ?? `${starts.length} times`;
  const named = starts.slice(0, MOST).map((start) => filmTime(start));
  // Five uses read "5 times, at", then the first three times and "and later".
  return `The film uses it ${often}, at ${named.join(', ')}${starts.length > MOST ? ' and later' : ''}.`;
}
