/*
 * Asks one question about a footage project before its cut, either about the sound or about the
 * colour. Each button first stores the choice and then calls `goOn`, which marks the question as
 * answered for the current folder. `columnStep` reads those answers and moves from sound to colour
 * to the cut.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { noiseSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { GradeLookId } from '@vantora/studio-contracts/podcast/gradeLooks.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { Foot } from '../Foot.tsx';
import { Looks } from '../made/Looks.tsx';
import { answerQuestion, changePodcast, type DoneStatus } from '../podcastStore.ts';
import { pickSettings } from './cutSettings.ts';

interface FootagePrepProps {
  project: Folder;
  status: DoneStatus;
  /**
   * The name of the question, which is also the key its answer is stored under.
   */
  step: 'sound' | 'color';
}

/** What a single recording may need before it is cut. It is done as the cut is made. */
export function FootagePrep({ project, status, step }: FootagePrepProps) {
  // The look tried out so far, kept here until it is confirmed. Leaving the step without
  // confirming drops it and does not touch `lookAfter`.
  const [look, setLook] = useState<GradeLookId>();
  // The folder is passed along because `columnStep` compares it with the status: an answer given
  // for one folder does not count for another, and the question comes up again.
  const goOn = () => answerQuestion(project, step, status.folder);
  return (
    <div data-footage-prep={step}>
      {step === 'sound' ? (
        <>
          <p className="text-ink-2">{noiseSettings.clean.note}</p>
          <Foot>
            <Button
              kind="go"
              onClick={() => {
                pickSettings(project, { noise: 'clean' });
                goOn();
              }}
            >
              Clean it up
            </Button>
            <Button
              onClick={() => {
                // Skipping stores 'keep' instead of leaving the setting alone, so an earlier
                // 'clean' does not survive it.
                pickSettings(project, { noise: 'keep' });
                goOn();
              }}
            >
              Skip
            </Button>
          </Foot>
        </>
      ) : (
        <>
          <p className="mb-2.5 text-ink-2">Each look is shown on your footage. It is laid as the cut is made.</p>
          <Looks project={project} status={status} chosen={look} onPick={setLook} />
          <Foot>
            <Button
              kind="go"
              blocked={look === undefined ? 'Choose a look first.' : null}
              onClick={() => {
                // The `!` relies on `blocked`, which holds the button back while no look is
                // chosen.
                changePodcast(project, { lookAfter: look! });
                goOn();
              }}
            >
              Use this look
            </Button>
            <Button
              onClick={() => {
                // Clears a look stored earlier, even if one is picked in the list right now.
                changePodcast(project, { lookAfter: null });
                goOn();
              }}
            >
              Skip
            </Button>
          </Foot>
        </>
      )}
    </div>
  );
}
