/*
 * Shows the clips of one project and lets the person plan them, add one by hand or turn them all
 * into versions. The body follows the `planning` state first and the number of clips second, so
 * clips that are already there give way to the notice while a new plan runs. Buttons call the clip
 * store, which writes to the same project entry that `useClips` reads, and that is how a press
 * comes back as a new render. `MarkedClip` and the store's problem stand below whichever body is
 * shown.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { countOf } from '../../chat/model/fileEditWords.ts';
import { Fold } from '../made/Fold.tsx';
import type { DoneStatus } from '../podcastStore.ts';
import { Problem, Told } from '../Told.tsx';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useAct } from '../useAct.ts';
import { ClipRow, ClipTile } from './ClipTile.tsx';
import {
  makeClipOf,
  makeClipVersions,
  planClips,
  readClips,
  stopPlanning,
  stopWaiting,
  useClips,
} from './clipStore.ts';
import { pickedFromWords, planningConsentLine } from './consentLine.ts';

/** Offered while the person has marked a stretch of the film. */
function MarkedClip({ project }: { project: Folder }) {
  // Null or undefined while nothing is marked, and then the button is not offered at all. The same
  // range labels the button and is handed to `makeClipOf` as the stretch to cut.
  const range = usePlayer((player) => player.range);
  // `makeClipOf` writes no problem to the clip store, unlike `planClips`; it returns its answer to
  // `act`. The problem shown under this button is therefore separate from the one at the foot of
  // the section.
  const { act, busy, problem } = useAct();
  // Leaves only after both hooks have run, because React needs the same hooks in the same order on
  // every render, marked range or not.
  if (!range) return null;
  return (
    <>
      <Button
        size="tool"
        className="mt-1.5 -ml-2.5"
        busy={busy !== null}
        icon={<Icon name="plus" size={14} />}
        onClick={() => void act('clip', () => makeClipOf(project, range))}
      >
        Clip from {filmTime(range.start, 0)} to {filmTime(range.end, 0)}
      </Button>
      <Problem>{problem}</Problem>
    </>
  );
}

/** Short upright films out of the episode. As a list once there is something to read about them. */
export function ClipsSection({ project, status }: { project: Folder; status: DoneStatus }) {
  // `all` still holds clips that are not shown, so the code below counts and lists the filtered
  // `clips` instead. `byModel` has three states: undefined before an answer from planning, false
  // when the clips were picked without a model, true when a model picked them. The empty body and
  // its button word themselves by undefined, and the line about picking from the words needs
  // exactly false.
  const { byModel, clips: all, making, planning, problem } = useClips(project);
  // Undefined when no engine is in use, which both sentences from `consentLine.ts` handle as a
  // case of their own.
  const engine = useAgentChoice((choice) => engineInUse(choice, project)?.id);
  // Used only as a dependency of the effect below: when it changes, the clips are read again. It
  // is undefined without an episode, and the first render still reads them then.
  const made = status.episode?.undo;
  // A new cut has other clips.
  useEffect(() => void readClips(project), [project, made]);
  // Drops only clips whose `page` is exactly false; one with no `page` set stays. The fold's key
  // is built from whether this list is empty, so going from no clips to some, or back, mounts the
  // fold anew and `defaultCollapsed` is applied again. Going from 2 clips to 5 keeps the key, and
  // with it whatever the person had folded or opened.
  const clips = all.filter(({ page }) => page !== false);
  // Clips with the reason 'selection' are left out of the count: of 5 clips with 2 such, the fold
  // says 3 picked. At 0 the note is not shown.
  const picked = clips.filter(({ reason }) => reason !== 'selection').length;
  // One clip with a description is enough to turn the whole set into rows; tiles are used only
  // while none has one.
  const isList = clips.some(({ description }) => description);
  // The same sentence appears while planning runs, before the first plan, and as the tooltip of
  // the button that plans again, so the person can read where the words go before each press.
  const consent = planningConsentLine(engine);

  return (
    <Fold
      title="Clips for socials"
      defaultCollapsed={clips.length === 0 && planning === 'none'}
      key={String(clips.length > 0)}
      summary={clips.length > 0 ? String(clips.length) : 'None yet'}
      accessory={picked > 0 && <span className="text-ink-3">{picked} picked by Zibbo</span>}
    >
      <div data-podcast-clips={planning} className="pb-1">
        {planning === 'planning' || planning === 'stopping' ? (
          <Told
            data-footage-clips-planning
            title={
              <span className="flex items-center gap-2">
                <LiveDiamond />
                {planning === 'stopping' ? 'Stopping…' : 'Planning clips…'}
              </span>
            }
            actions={
              <Button
                size="tool"
                kind="line"
                data-footage-clips-stop
                disabled={planning === 'stopping'}
                onClick={() => stopPlanning(project)}
              >
                Stop
              </Button>
            }
          >
            <p className="text-ink-2">
              The cut is being read for moments that stand on their own, after any blending cut finishes.
            </p>
            <p className="text-ink-3">{consent}</p>
          </Told>
        ) : planning === 'waiting' ? (
          <Told
            data-footage-clips-wait
            title="Reading the clips for this cut."
            actions={
              <Button size="tool" kind="line" onClick={() => stopWaiting(project)}>
                Continue
              </Button>
            }
          />
        ) : clips.length > 0 ? (
          <>
            {isList ? (
              <ul aria-label="Clips" className="-mx-2">
                {clips.map((clip) => (
                  <ClipRow key={clip.id} project={project} clip={clip} />
                ))}
              </ul>
            ) : (
              <ul aria-label="Clips" className="grid grid-cols-4 gap-1.5 pt-0.5">
                {clips.map((clip) => (
                  <ClipTile key={clip.id} project={project} clip={clip} />
                ))}
              </ul>
            )}
            {byModel === false && <p className="mt-1.5 text-ink-3">{pickedFromWords(engine)}</p>}
            <Button size="tool" className="mt-1.5 -ml-2.5" title={consent} onClick={() => void planClips(project)}>
              Plan again
            </Button>
            {clips.length > 1 && (
              <Button
                size="tool"
                busy={making > 0}
                title="Each clip becomes a new upright version. Main keeps this cut."
                onClick={() =>
                  void makeClipVersions(
                    project,
                    clips.map(({ id }) => id),
                  )
                }
              >
                Make them all versions
              </Button>
            )}
          </>
        ) : (
          <div data-footage-clips-ask>
            <p className="mb-1 text-ink-2">
              {byModel === undefined
                ? 'Planning proposes the clips worth making in this cut.'
                : 'No clips worth making in this cut.'}
            </p>
            <p data-footage-clips-route className="mb-2 text-ink-3">
              {consent}
            </p>
            <Button size="tool" kind="line" data-footage-clips-plan onClick={() => void planClips(project)}>
              {byModel === undefined ? 'Plan clips' : 'Plan again'}
            </Button>
          </div>
        )}
        <MarkedClip project={project} />
        {making > 0 && (
          <p role="status" className="mt-1.5 flex items-center gap-2 text-ink-2">
            <LiveDiamond /> Making {countOf(making, 'clip')}…
          </p>
        )}
        <Problem>{problem}</Problem>
      </div>
    </Fold>
  );
}
