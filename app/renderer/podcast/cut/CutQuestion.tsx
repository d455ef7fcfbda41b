/*
 * Asks for the settings of a cut and starts it, with a running estimate of the length under the
 * button. `CutChoices` changes the shared settings, `useEstimate` reads the same ones and asks
 * again, and `makeEpisode` is given only the project. What is chosen here therefore has to be in
 * the stores before the press, not in this component.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { makeEpisode } from '../act/makeEpisode.ts';
import { countOf } from '../../chat/model/fileEditWords.ts';
import { useFlag } from '../../frame/flags.ts';
import { Foot } from '../Foot.tsx';
import { peopleLine } from '../lines/peopleLine.ts';
import { CameraProblems } from '../made/CameraProblems.tsx';
import { changePodcast, usePodcast, type DoneStatus } from '../podcastStore.ts';
import { seatsOf } from '../who/cameraPicks.ts';
import { SavedNote } from '../who/SavedNote.tsx';
import { CutChoices, SwitchRow } from './CutChoices.tsx';
import { CutFailure } from './CutFailure.tsx';
import { LastSettingsButton } from './LastSettingsButton.tsx';
import { useCutSettings } from './cutSettings.ts';

/** The last question before the episode. */
export function CutQuestion({ project, status }: { project: Folder; status: DoneStatus }) {
  const { people, rows, transcribeError, transcript, workflow } = status;
  const isFootage = workflow === 'edit-footage';
  const isMaking = usePodcast(project, ({ making }) => making);
  // Needs the flag, a project that is not footage, and more than one row, as there is nothing to
  // match a single camera with.
  const canGrade = useFlag('desktop-podcast-grade') && !isFootage && rows.length > 1;
  // Null means that no look is laid afterwards. `FootagePrep` writes the id of a look to this same
  // field, while the switch here writes 'matched'.
  const lookAfter = usePodcast(project, (page) => page.lookAfter);
  // `transcript` may be unset, so it is narrowed to a plain boolean for the effect's dependencies.
  const becomes = useEstimate(project, transcript === true);
  // A seat without a name gives an empty string, which keeps the names in step with the seats.
  const names = seatsOf(status).map((seat) => people?.[seat] ?? '');

  return (
    <div data-podcast-cut>
      <SavedNote project={project} hasEpisode={false} />
      <p className="mb-3 text-ink-2">
        {isFootage
          ? 'Change these any time and recut in seconds.'
          : `${peopleLine(names, rows.length)} Change these any time and restyle in seconds.`}
      </p>
      <CameraProblems rows={rows} />
      <CutChoices project={project} status={status}>
        {canGrade && (
          <SwitchRow
            label="Match the colours"
            note="Of all cameras"
            checked={lookAfter !== null}
            onCommit={(isOn) => changePodcast(project, { lookAfter: isOn ? 'matched' : null })}
          />
        )}
      </CutChoices>
      {!isFootage && <LastSettingsButton project={project} status={status} />}
      <CutFailure project={project} status={status} />
      <Foot>
        <Button
          kind="go"
          busy={isMaking}
          data-podcast-episode
          className="w-full"
          onClick={() => void makeEpisode(project)}
        >
          {isFootage ? 'Make the cut' : 'Make the episode'}
        </Button>
        <p role="status" className="figures mt-1 w-full text-center text-ink-3">
          {becomes ?? (transcript || transcribeError ? '' : 'Its words are written out first, which takes a while.')}
        </p>
      </Foot>
    </div>
  );
}

/** How long the episode would be; nothing before the words are known. */
function useEstimate(project: Folder, hasWords: boolean): string | undefined {
  // Only these two settings go into the estimate, so a change of camera or noise does not ask for
  // a new one.
  const { fillers, silence } = useCutSettings(project).settings;
  const [words, setWords] = useState<string>();
  // `hasWords` is not used in the body; it is a dependency so that the estimate is asked for again
  // when the transcript arrives.
  useEffect(() => {
    // Belongs to this one run of the effect. If the person changes the pauses twice quickly, the
    // answer to the first request finds its own flag set and cannot overwrite the second.
    let isGone = false;
    desktop.podcast.estimate(project, { fillers, silence }).then(
      (estimate) => {
        // Without an estimate the line stays as it was, and a rejected request is ignored in the
        // same way.
        if (isGone || !estimate) return;
        const { from, seconds } = estimate;
        // Below 90 the length is told in seconds, from there in whole minutes: 75 gives "75
        // seconds", while 100 is 1.67 minutes and rounds to 2. Since the switch comes at 90, the
        // minutes never round below 2.
        const length = seconds < 90 ? `${Math.round(seconds)} seconds` : countOf(Math.round(seconds / 60), 'minute');
        setWords(`${filmTime(from, 0)} becomes about ${length}`);
      },
      () => undefined,
    );
    return () => {
      isGone = true;
    };
  }, [project, fillers, silence, hasWords]);
  return words;
}
