/*
 * Shows a note when the selected file's metadata reports a high dynamic range, and renders nothing
 * otherwise. The shown file's path starts a fetch, and the answer is stored together with that
 * path, so that it can be matched against the file shown at render time.
 */
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { projectAddress, type ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { useEffect, useState } from 'react';
import { useShownFile } from '../../stage/useShownFile.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';

/**
 * The metadata and its colour can both be absent in an answer; this is the shape once both are
 * there.
 */
type Colour = NonNullable<NonNullable<ProjectAnswer<'media/metadata'>['metadata']>['color']>;

/** Above the colours of a file that is lighter than the screen shows it. */
export function HdrNote() {
  const { id } = useFilm();
  const path = useShownFile(useChosen().selection)?.path;
  // The path is kept beside the colour because the state outlives a change of selection.
  const [read, setRead] = useState<{ path: string; color?: Colour | undefined }>();
  useEffect(() => {
    if (!path) return;
    const stop = new AbortController();
    fetch(projectAddress(id, 'media/metadata', undefined, { path }), { signal: stop.signal })
      .then((answer) => answer.json() as Promise<ProjectAnswer<'media/metadata'>>)
      .then(
        ({ metadata }) => setRead({ path, color: metadata?.color }),
        () => {}, // the grade is the same without the note
      );
    // A change of film or file aborts the running request. The abort rejects the fetch, and the
    // empty handler above takes that like any other failure: no note.
    return () => stop.abort();
  }, [id, path]);
  // After a switch from one file to another the old answer no longer matches, so its note
  // disappears at once and does not wait for the new answer.
  const color = read?.path === path ? read?.color : undefined;
  if (color?.dynamicRange !== 'hdr') return null;
  const { codecName, profile, pixelFormat, colorPrimaries, colorTransfer } = color;
  // Drops the fields the file does not state, so the joined text has no empty places between its
  // dots.
  const details = [codecName, profile, pixelFormat, colorPrimaries, colorTransfer].filter(Boolean);
  return (
    <div role="note" className="my-2 rounded-[6px] bg-waiting-soft px-2.5 py-2">
      <p className="flex items-center justify-between gap-2 font-strong text-waiting">
        {color.label} source <Badge tone="waiting">SDR preview</Badge>
      </p>
      <p className="mt-1 text-ink-2">
        These controls use the current SDR shader preview path. Render may stay HDR-tagged, but this is not true HDR
        color grading yet.
      </p>
      {details.length > 0 && <p className="mt-1 truncate text-micro text-ink-3">{details.join(' · ')}</p>}
    </div>
  );
}
