/*
 * Settles which voice belongs to whom. While the status has no voices, `VoiceQuestion` has them
 * linked and shows progress or a way on without them. Once they are there, `VoicePicks` keeps the
 * answers locally, and `planVoiceSeats` turns them on each render into settled entries and the one
 * to ask next. Saving sends names, cameras and voices together, and `next` then closes the
 * question and starts an episode that was held for it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { makeEpisode } from '../act/makeEpisode.ts';
import { seatName } from '../lines/peopleLine.ts';
import { answerQuestion, changePodcast, keepAnswer, podcastOf, type DoneStatus, untilIdle } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { AnswerFoot } from './AnswerFoot.tsx';
import { pickOf, seatCount, seatsOf } from './cameraPicks.ts';
import { OffCamera } from './OffCamera.tsx';
import { TalkingCandidates } from './TalkingCandidates.tsx';
import { planVoiceSeats, reopenVoice, voicesSaid, type VoicePick } from './voicePlan.ts';

interface VoiceQuestionProps {
  project: Folder;
  status: DoneStatus;
  again: boolean;
}

/** All cameras have one sound, so somebody has to say which voice is whose. */
export function VoiceQuestion(props: VoiceQuestionProps) {
  const { project, status } = props;
  const { voices } = status;
  const isFound = voices !== undefined;
  // Set when linking fails, or when it ends as done and still brings no voices. Any other state
  // leaves the search showing.
  const [isLost, setLost] = useState(false);
  // Linking starts only while voices are missing, and it waits for other work to end. `isGone`
  // stops a late result from marking a newer search as lost.
  useEffect(() => {
    if (isFound) return;
    let isGone = false;
    // Whatever else runs would have it refused, which is no answer about the voices.
    const linking = untilIdle(project).then(() => keepAnswer(project, desktop.podcast.linkVoices(project)));
    linking.then(
      (linked) => {
        if (!isGone) setLost(linked.state === 'done' && linked.voices === undefined);
      },
      () => isGone || setLost(true),
    );
    return () => {
      isGone = true;
    };
  }, [project, isFound]);

  if (!voices) {
    // Counts the question as answered without saving any voice, both for skipping early and for
    // going on after a failure.
    const goOn = () => {
      answerQuestion(project, 'voices', status.folder);
      changePodcast(project, { back: null });
    };
    return (
      <div data-podcast-voices-finding={isLost ? 'lost' : 'finding'}>
        <p role="status" className="flex items-center gap-2 text-ink-2">
          {!isLost && <LiveDiamond />}
          {isLost ? "The voices couldn't be matched across the recording." : 'Finding the voices…'}
        </p>
        <Button className="mt-3.5 -ml-1" kind={isLost ? 'solid' : 'plain'} onClick={goOn}>
          {isLost ? 'Go on without' : 'Skip'}
        </Button>
      </div>
    );
  }
  // The picks are set up once per mount, one for each voice. Using the count as key builds them
  // afresh when the number of voices changes, so the array cannot have the wrong length.
  return <VoicePicks key={voices.count} {...props} voices={voices} />;
}

function VoicePicks({
  again,
  project,
  status,
  voices,
}: VoiceQuestionProps & { voices: NonNullable<DoneStatus['voices']> }) {
  const { episode, folder, people = [], rows } = status;
  // Border between two kinds of seat: numbers below it are people on camera, and from it upwards
  // they point into `offCamera`.
  const onCamera = seatCount(status);
  // `undefined` is not answered, `null` is someone else. Saved seats [1] for three voices give [1,
  // null, null], since a gap in saved answers counts as someone else; without saved seats all
  // three start as `undefined`.
  const [picks, setPicks] = useState<VoicePick[]>(() =>
    Array.from({ length: voices.count }, (_, voice) => (voices.seats ? (voices.seats[voice] ?? null) : undefined)),
  );
  const [open, setOpen] = useState<number>();
  const [offCamera, setOffCamera] = useState(voices.offCamera ?? []);
  const { act, busy, problem } = useAct();
  // Camera by seat. Rows on the wide, on no one or without an answer are left out. If two cameras
  // show one seat, the later row wins.
  const cameras = new Map(
    rows.flatMap((row) => {
      const pick = pickOf(row);
      return typeof pick === 'number' ? [[pick, row.camera] as const] : [];
    }),
  );
  // Only seats with a camera of their own are offered, which is what makes the
  // `cameras.get(seat)!` further down hold.
  const entries = planVoiceSeats(
    picks,
    seatsOf(status).filter((seat) => cameras.has(seat)),
    open,
  );
  const asked = entries.find((entry) => entry.at === 'asked');
  const said = voicesSaid(entries);
  // With three people on camera, seat 4 is `offCamera[1]`.
  const nameOf = (seat: number) => (seat < onCamera ? seatName(people, seat) : (offCamera[seat - onCamera] ?? ''));

  // Closing the reopened voice along with the answer lets the plan move on to whichever voice is
  // due next.
  const pick = (voice: number, seat: VoicePick) => {
    setPicks((all) => all.map((one, at) => (at === voice ? seat : one)));
    setOpen(undefined);
  };
  // A known name reuses its seat. `offCamera.length` still has the old value here, because the
  // state changes with the next render, so it is the index of the new name: with two people on
  // camera and one off, a new name gets seat 3.
  const addOffCamera = (voice: number, name: string) => {
    const known = offCamera.indexOf(name);
    if (known < 0) setOffCamera([...offCamera, name]);
    pick(voice, onCamera + (known < 0 ? offCamera.length : known));
  };
  // The wait comes first, as in linking. Names are filled up to `onCamera` with empty strings, so
  // that the position still tells the seat. `offCamera` goes along because seats in `said` may
  // point into it.
  const save = async () => {
    await untilIdle(project);
    const labels = Object.fromEntries(rows.map((row) => [row.camera, pickOf(row) ?? null]));
    const names = Array.from({ length: onCamera }, (_, seat) => people[seat] ?? '');
    await keepAnswer(project, desktop.podcast.setPeople(project, names, labels, said, offCamera));
  };
  const next = () => {
    // Read before the store is changed below, which clears it; afterwards the held episode would
    // be lost.
    const { heldForVoices } = podcastOf(project);
    answerQuestion(project, 'voices', folder);
    changePodcast(project, { back: null, heldForVoices: null });
    // The episode has waited for this answer.
    if (heldForVoices) void makeEpisode(project, heldForVoices);
  };
  const restyle = () =>
    void act('restyle', save, {
      after: () => {
        next();
        void makeEpisode(project);
      },
    });

  // With no camera on a single person there is nobody to compare, so the way leads back to the
  // question about cameras.
  if (cameras.size === 0)
    return (
      <div data-podcast-voices-waiting>
        <p className="text-ink-2">Pick who each camera shows first.</p>
        <div className="mt-3.5 -ml-1 flex gap-1">
          <Button kind="solid" onClick={() => changePodcast(project, { back: 'who' })}>
            Who is on each camera?
          </Button>
          <Button onClick={next}>Skip</Button>
        </div>
      </div>
    );
  return (
    <div data-podcast-voices>
      <p className="mb-3 text-ink-2">
        Every camera has the same sound, so pick the camera where the person is talking. Each clip is the same moment.
      </p>
      {entries.slice(0, asked ? entries.indexOf(asked) : undefined).map((entry) => {
        // The slice ends before the voice being asked, so later answers stay hidden until it is
        // settled. With nothing to ask, the end is `undefined` and the whole list is gone through.
        if (entry.at !== 'settled') return null;
        const { auto, seat, voice } = entry;
        // Off camera is tested before `auto`, so a seat from `onCamera` up is described as off
        // camera in either case.
        const more = seat === null ? '' : seat >= onCamera ? ', off camera' : auto ? ', the one left' : '';
        return (
          <p key={voice} data-podcast-voice={voice} className="flex items-center gap-2 pb-2.5">
            Voice {voice + 1} is {seat === null ? 'someone else' : nameOf(seat) + more}.
            <TextButton
              aria-label={`Change voice ${voice + 1}`}
              onClick={() => {
                // Two steps: `reopenVoice` works out the picks without this answer, and `open`
                // tells the plan which voice to ask.
                setPicks(reopenVoice(picks, voice));
                setOpen(voice);
              }}
            >
              Change
            </TextButton>
          </p>
        );
      })}
      {asked?.at === 'asked' && (
        <div data-podcast-voice={asked.voice}>
          <p className="mb-2 flex gap-2">
            <b className="font-strong">Voice {asked.voice + 1}</b>
            <span className="text-ink-3">{minutesOf(voices.seconds[asked.voice] ?? 0)}</span>
          </p>
          <TalkingCandidates
            key={asked.voice}
            project={project}
            voice={asked.voice}
            people={asked.people.map((seat) => ({ seat, name: nameOf(seat), camera: cameras.get(seat)! }))}
            onPick={(seat) => pick(asked.voice, seat)}
          />
          <OffCamera
            names={offCamera}
            onPick={(name) => addOffCamera(asked.voice, name)}
            onSomeoneElse={() => pick(asked.voice, null)}
          />
        </div>
      )}
      <Problem>{problem}</Problem>
      <AnswerFoot
        again={again}
        edited={episode?.edited}
        busy={busy !== null}
        blocked={said ? null : `Say whose voice ${(asked?.voice ?? 0) + 1} is first.`}
        save="Save voices"
        restyle="Save voices and restyle"
        onSave={() => void act('save', save, { after: next })}
        onRestyle={restyle}
      >
        <Button onClick={next}>Skip</Button>
      </AnswerFoot>
    </div>
  );
}

/**
 * Rounds to whole minutes but never below one: 20 seconds gives "1 minute", 100 seconds gives "2
 * minutes".
 */
function minutesOf(seconds: number): string {
  const minutes = Math.max(1, Math.round(seconds / 60));
  return minutes === 1 ? '1 minute' : `${minutes} minutes`;
}
