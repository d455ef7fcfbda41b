/*
 * Decides which box stands over the picture: a prompt, a notice, an answer, a note or a field for
 * steering. The prompt store holds the current step and the studio store the chosen thing, and the
 * two together pick what is drawn. Effects keep the stores in step, moving on when a run ends and
 * closing the prompt when the choice becomes a different one. The layer itself lets the pointer
 * through; the boxes take it back for themselves.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, useMemo, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { chosenThing, thingsOf, type ChosenThing } from '../../composer/staged/chosenThing.ts';
import { useWidth } from '../../frame/useWidth.ts';
import { useRuns } from '../../runs/runList.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useThingBoxes } from '../useThingBoxes.ts';
import { ArrowGlyph } from './ArrowGlyph.tsx';
import { EditPrompt } from './EditPrompt.tsx';
import { BesideBox } from './BesideBox.tsx';
import { PickNote } from './PickNote.tsx';
import { StageAnswer } from './StageAnswer.tsx';
import { SteerPrompt } from './SteerPrompt.tsx';
import { closePrompt, leaveToAgent, promptToEdit, resetPrompt, useStagePrompt } from './stagePrompt.ts';

const namesOf = (thing: ChosenThing | undefined) => (thing ? thingsOf(thing).map(({ selector }) => selector) : []);

/** Words to the agent beside the things of the picture. `covered`: something else stands in the film's place. */
export function StagePrompts({ covered }: { covered: boolean }) {
  const area = useRef<HTMLDivElement>(null);
  const width = useWidth(area);
  // Screen pixels to one film pixel: a layer 960 wide over a film 1920 wide gives 0.5. Nothing is
  // drawn until the width is known, as a scale of 0 would put everything in the corner.
  const scale = width / usePlayer((player) => player.size).width;
  const open = useStagePrompt((state) => state.open);
  const drawn = useStagePrompt((state) => state.drawn);
  // An arrow in `drawn` goes before the one the open prompt carries.
  const arrow = drawn ?? (open.at === 'asking' ? open.arrow : undefined);
  // Compared field by field, so a new object with the same content causes no new render.
  const thing = useStudio(useShallow(chosenThing));
  const job = useRuns(({ runs }) =>
    'jobId' in open ? [...runs.values()].find(({ id }) => id === open.jobId) : undefined,
  );

  // Handed over as the cleanup: it runs when the layer goes, not when it appears.
  useEffect(() => resetPrompt, []);
  // An agent that has finished meanwhile holds nothing any more.
  const isFree = open.at === 'taken' && !(job && isActive(job));
  useEffect(() => {
    if (isFree) promptToEdit();
  }, [isFree]);

  // It is about what was chosen: another choice ends it, one thing more or less does not.
  const isAboutChoice = open.at === 'asking' || open.at === 'taken';
  useEffect(() => {
    if (!isAboutChoice) return;
    // The names the prompt is about. The effect depends on a flag that is the same for asking and
    // taken, so a step from one to the other keeps them.
    let about = namesOf(chosenThing(useStudio.getState()));
    return useStudio.subscribe((studio, before) => {
      if (studio.stageSelection === before.stageSelection && studio.selectedElementIds === before.selectedElementIds)
        return;
      // From a and b to b and c the prompt stays, as b is shared, and `about` moves along. From
      // there to d alone, or to nothing, it closes.
      const now = namesOf(chosenThing(studio));
      // Read anew, because the prompt may have moved on since this effect was set up.
      const { at } = useStagePrompt.getState().open;
      if (now.some((selector) => about.includes(selector))) about = now;
      else if (at === 'asking' || at === 'taken') closePrompt();
    });
  }, [isAboutChoice]);

  return (
    <div ref={area} data-stage-prompts className="pointer-events-none absolute inset-0 z-2">
      {width > 0 && (
        <>
          {arrow && <ArrowGlyph arrow={arrow} scale={scale} />}
          {open.at === 'asking' && thing && !('end' in thing) && (
            <EditPrompt thing={thing} scale={scale} arrow={open.arrow} />
          )}
          {open.at === 'taken' && thing && <TakenNotice jobId={open.jobId} thing={thing} scale={scale} />}
          {!covered && <PickNote scale={scale} />}
          {open.at === 'rest' && thing && <StageAnswer thing={thing} scale={scale} />}
          {open.at === 'steering' && job && <SteerPrompt key={job.id} job={job} scale={scale} />}
        </>
      )}
    </div>
  );
}

/** An agent has what the person would speak about. */
function TakenNotice({ jobId, scale, thing }: { jobId: string; scale: number; thing: ChosenThing }) {
  const boxes = useThingBoxes(namesOf(thing));
  const things = useMemo(() => Object.values(boxes), [boxes]);
  return (
    <BesideBox
      label="Zibbo is on this one"
      scale={scale}
      things={things}
      onClose={closePrompt}
      head={<span className="min-w-0 flex-1">Zibbo is on this one</span>}
    >
      {() => (
        <div data-nib-reserved-notice className="flex justify-end gap-1.5 p-1">
          <Button size="tool" onClick={() => leaveToAgent()}>
            Wait
          </Button>
          <Button size="tool" kind="solid" autoFocus onClick={() => leaveToAgent(jobId)}>
            Steer
          </Button>
        </div>
      )}
    </BesideBox>
  );
}
