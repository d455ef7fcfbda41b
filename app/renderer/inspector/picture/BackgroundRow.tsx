/*
 * Offers to take the background out of the chosen picture or video, and shows how far a removal
 * is. The outer component decides whether there is a fitting file at all; the inner one reads the
 * state of the removal and, for a video, a plan of what can be done. A picture goes on to the
 * picture editor, a video to offerRemoval.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { cancelRemoval, offerRemoval, removalChoices, useRemoval } from '../../pictures/background/removeBackground.ts';
import { useCanRemoveBackground } from '../../pictures/models/pictureTools.ts';
import { isDrawing, openPictureEditor } from '../../pictures/pictureEdit.ts';
import { useShownFile } from '../../stage/useShownFile.ts';
import { fileOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { trackPanelControl } from '../trackPanelControl.ts';

/** Takes the background out of the chosen picture or video, where this computer can. */
export function BackgroundRow() {
  const { selection } = useChosen();
  const shown = useShownFile(selection);
  const canRemove = useCanRemoveBackground(shown?.kind);
  // The hooks of Row, and with them the request for a plan, run only once there is a file and an
  // id to ask about.
  return canRemove && shown && !isDrawing(shown.path) && selection.vnaId ? (
    <Row {...shown} vnaId={selection.vnaId} />
  ) : null;
}

type Plan = Awaited<ReturnType<typeof desktop.media.removeBackgroundPlan>>;

function Row({ kind, path, vnaId }: { kind: 'image' | 'video'; path: ProjectPath; vnaId: string }) {
  const film = useFilm();
  const { selection, refused } = useChosen();
  const { failure, percent, running } = useRemoval(film.path, path);
  const [isAsking, setAsking] = useState(false);
  // Undefined means that no answer has come yet, and keeps the button in view meanwhile. Null
  // means that the request failed.
  const [plan, setPlan] = useState<Plan | null>();
  const { selector } = selection;
  const file = fileOf(selection);
  // Without a selector the key is left out altogether.
  const target = { vnaId, ...(selector && { selector }), file };
  useEffect(() => {
    // A picture needs no plan. For a video none is read while a removal runs; as running is a
    // dependency, the plan is read again when it falls back to 0, and can then say that the
    // background is gone.
    if (kind === 'image' || running > 0) return;
    let late = false;
    desktop.media.removeBackgroundPlan(film.path, path, { vnaId, file }).then(
      (read) => late || setPlan(read),
      () => late || setPlan(null), // this computer can try all the same
    );
    // An answer for an earlier file or thing may come after the next request has begun. It is
    // dropped, or it would overwrite the newer plan.
    return () => {
      late = true;
    };
  }, [film, kind, path, vnaId, file, running]);
  const canRemove = kind === 'image' || plan === undefined || removalChoices(plan).length > 0;
  // This return stands below all hooks, as React needs them in the same order each time. A running
  // removal keeps the row even without choices, so that Stop stays within reach.
  if (!canRemove && running === 0) return null;

  async function remove() {
    trackPanelControl('button', 'Remove background');
    if (kind === 'image')
      return openPictureEditor({ verb: 'removeBackground', project: film, assetPath: path, target });
    // The button is busy only while the offer is awaited. The progress shown afterwards hangs on
    // running, not on this state.
    setAsking(true);
    await offerRemoval({ project: film.path, file: path, target });
    setAsking(false);
  }
  return (
    <>
      <PropertyRow name="Background">
        {running > 0 ? (
          <>
            <span role="status" className="figures min-w-0 flex-1 truncate text-ink-2">
              {percent > 0 ? `Removing it, ${Math.round(percent)}%` : 'Preparing'}
            </span>
            <Button size="tool" onClick={() => cancelRemoval(film.path, path)}>
              Stop
            </Button>
          </>
        ) : plan?.cutOut ? (
          <span className="text-ink-2">Taken off</span>
        ) : (
          <Button kind="line" size="tool" blocked={refused} busy={isAsking} onClick={() => void remove()}>
            Remove background
          </Button>
        )}
      </PropertyRow>
      {failure && running === 0 && <p className="mb-1 ml-[84px] text-failed">{failure}</p>}
    </>
  );
}
