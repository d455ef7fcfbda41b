/*
 * Collects the people's names and whom each camera shows, and saves both in one call. Names and
 * picks start from the status and stay local until `save`, so leaving by the skip button discards
 * them. The first camera on the wide is drawn large at the top, and the others follow as rows.
 * After a save, `next` marks the question answered and sets `justNamed`, which brings up
 * `SavedNote`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { CameraPick } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { track } from '../../frame/reports.ts';
import { makeEpisode } from '../act/makeEpisode.ts';
import { pickSettings } from '../cut/cutSettings.ts';
import { answerQuestion, changePodcast, keepAnswer, untilIdle, type DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { AnswerFoot } from './AnswerFoot.tsx';
import { CameraRowPick } from './CameraRowPick.tsx';
import { firstPicks, introductionsOf, seatCount, twinsIn, whoLine, withPick } from './cameraPicks.ts';
import { MicList } from './MicList.tsx';
import { TwinNote } from './TwinNote.tsx';
import { WideStill } from './WideStill.tsx';

interface WhoQuestionProps {
  project: Folder;
  status: DoneStatus;
  /** There is an episode already, and the person has come back to this. */
  again: boolean;
}

/** The longest name that is kept. */
const NAME = 40;

/** People are picked by face, and named below the picture that shows them all. */
export function WhoQuestion({ again, project, status }: WhoQuestionProps) {
  const { episode, folder, people = [], rows } = status;
  // One entry per seat, empty where no name is known, so the index is the seat throughout.
  const [names, setNames] = useState(() => Array.from({ length: seatCount(status) }, (_, seat) => people[seat] ?? ''));
  const [picks, setPicks] = useState(() => firstPicks(rows));
  // Holds the joined camera names of each pair or group that was kept. If a third camera joins a
  // kept pair, the key changes and the note asks again.
  const [keptTwins, setKeptTwins] = useState<readonly string[]>([]);
  const { act, busy, problem } = useAct();
  const called = names.map(
    (name, seat) => name.trim() || (status.mics >= 2 ? `Mic ${seat + 1}` : `Person ${seat + 1}`),
  );
  // Only `undefined` counts as open; `null` is a full answer. The first open row in order is the
  // one named in the message.
  const open = rows.find(({ camera }) => picks[camera] === undefined);
  const blocked = open ? `Say first who ${open.camera} shows.` : null;
  // Just the first wide camera moves to the top. A second one on the wide stays in the list, where
  // it can be changed.
  const wide = rows.find(({ camera }) => picks[camera] === 'wide');
  const introductions = introductionsOf(status);
  // Names from the introductions that no field holds yet, compared exactly, so one that has been
  // used is not offered twice.
  const heard = introductions.filter(({ name }) => !names.includes(name));

  const pick = (camera: string, to: CameraPick) => setPicks((all) => withPick(all, camera, to));
  // Waits for running work before the answer is sent.
  const save = async () => {
    await untilIdle(project);
    // Turns a pick that is still undefined into `null`, so every camera in `picks` goes out with a
    // definite value.
    const all = Object.fromEntries(Object.entries(picks).map(([camera, to]) => [camera, to ?? null]));
    await keepAnswer(project, desktop.podcast.setPeople(project, names, all));
  };
  const next = () => {
    answerQuestion(project, 'who', folder);
    changePodcast(project, { back: null, justNamed: true });
  };
  const restyle = () =>
    void act('restyle', save, {
      after: () => {
        next();
        void makeEpisode(project);
      },
    });

  return (
    <div data-podcast-who>
      {wide && (
        <WideStill project={project} camera={wide.camera} names={called} onPick={(to) => pick(wide.camera, to)} />
      )}
      <p className="mb-2 text-ink-2">{whoLine(status)}</p>
      <div className="mb-3.5 grid grid-cols-3 gap-1.5">
        {names.map((name, seat) => {
          // Hands out the unused names in order, one to each empty field, by counting the empty
          // fields before this one. With the second of three fields filled, the first gets
          // `heard[0]` and the third `heard[1]`. When the names run out, no button appears.
          const suggested = name ? undefined : heard[names.slice(0, seat).filter((one) => !one).length];
          // Matches by the exact name, so the note on the intro goes away as soon as the name is
          // edited.
          const intro = introductions.find((one) => one.name === name);
          return (
            <div key={seat} className="min-w-0">
              <Field
                aria-label={`Name of person ${seat + 1}`}
                placeholder={status.mics >= 2 ? `Mic ${seat + 1}` : 'Name'}
                maxLength={NAME}
                icon={<b className="font-strong text-ink-3">{seat + 1}</b>}
                value={name}
                onChange={({ currentTarget: { value } }) =>
                  setNames((all) => all.map((one, at) => (at === seat ? value : one)))
                }
              />
              {suggested && (
                <TextButton
                  className="mt-1 text-micro"
                  onClick={() => setNames((all) => all.map((one, at) => (at === seat ? suggested.name : one)))}
                >
                  Use {suggested.name}
                </TextButton>
              )}
              {intro && (
                <span className="mt-1 block text-micro text-ink-3">From the intro at {filmTime(intro.at, 0)}</span>
              )}
            </div>
          );
        })}
      </div>
      <ul>
        {rows
          .filter(({ camera }) => camera !== wide?.camera)
          .map((row) => (
            <CameraRowPick
              key={row.camera}
              project={project}
              row={row}
              names={called}
              value={picks[row.camera]}
              onPick={(to) => pick(row.camera, to)}
            />
          ))}
      </ul>
      {twinsIn(picks).map(({ cameras, seat }) => (
        <TwinNote
          key={cameras.join()}
          cameras={cameras}
          who={called[seat] ?? ''}
          kept={keptTwins.includes(cameras.join())}
          onKeep={() => setKeptTwins((kept) => [...kept, cameras.join()])}
        />
      ))}
      {status.mics >= 2 && (
        <Fold label="Which mic is whose, by ear">
          <MicList project={project} names={called} />
        </Fold>
      )}
      {again && status.voices && (
        <TextButton className="mb-3" onClick={() => changePodcast(project, { back: 'voices' })}>
          Whose voice is it?
        </TextButton>
      )}
      <Problem>{problem}</Problem>
      <AnswerFoot
        again={again}
        edited={episode?.edited}
        busy={busy !== null}
        blocked={blocked}
        save="Use the close-ups"
        restyle="Save and restyle"
        onSave={() => void act('save', save, { after: next })}
        onRestyle={restyle}
      >
        <Button
          onClick={() => {
            track('podcast_ui:skip_who');
            // Answers the question without calling `save` and without `justNamed`, so no note
            // about saved names follows.
            answerQuestion(project, 'who', folder);
            changePodcast(project, { back: null });
            // With a wide camera picked, staying on it also sets the cut style to a single shot.
            if (wide) pickSettings(project, { style: 'one-shot' });
          }}
        >
          {wide ? 'Stay on the wide' : 'Not now'}
        </Button>
      </AnswerFoot>
    </div>
  );
}
