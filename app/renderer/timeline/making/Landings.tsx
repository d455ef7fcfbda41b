/*
 * Draws a box for each piece of media being made for a place in the film, and puts the finished
 * file there. Jobs from the creation history are joined with beginnings that have no job yet; a
 * failed job shows a button that opens its explanation instead of the moving clip body. After each
 * render an effect looks for finished jobs, takes their place, adds the first file to the film
 * and, if several usable files came, offers the takes.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ClipBody } from '@vantora/kit/pieces/ClipBody.tsx';
import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DropPlace } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { CreationKind, CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { askInChat, lookIntoIt } from '../../composer/projectChat.ts';
import { noteError } from '../../frame/reports.ts';
import { useCreations } from '../../making/creationHistory.ts';
import { DidNotComeBack } from '../../making/DidNotComeBack.tsx';
import { useBeginnings } from '../../making/landings.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import { slotBox } from './slotBox.ts';
import { type Several, Takes } from './Takes.tsx';

const clipKinds: Record<CreationKind, ClipKind> = {
  ...{ image: 'picture', video: 'video', avatar: 'video' },
  ...{ music: 'sound', voice: 'sound' },
};

interface LandingsProps {
  layout: TrackLayout;
  /** Opens the words bar for a place again. */
  onReword: (place: DropPlace) => void;
}

/** What is being made for places of the film, there where it will stand; and puts it there when it has come. */
export function Landings({ layout, onReword }: LandingsProps) {
  const film = useFilm();
  const beginnings = useBeginnings((state) => state.beginnings);
  const refused = useFilmState(({ locks }) => locks.refused);
  const { jobs } = useCreations(film.path);
  // Jobs without a place belong to no spot on the timeline and drop out. The whole job is kept
  // beside its fields, since the popup for a failure needs it.
  const own = jobs.flatMap((job) => (job.place ? [{ ...job, place: job.place, job }] : []));
  // Once a job with the same id is in the history, the beginning gives way to it; otherwise the
  // place would be drawn twice under one key.
  const begun = beginnings.filter(({ id, project }) => project === film.path && !jobs.some((job) => job.id === id));
  // Ids already handled, kept in a ref so that they last over renders without causing one.
  const taken = useRef(new Set<string>());
  const [several, setSeveral] = useState<Several>();

  useEffect(() => {
    for (const { files, id, input, place, state } of own) {
      // What an agent has in its hands is left alone until it is done.
      if (state !== 'done' || refused !== null || taken.current.has(id)) continue;
      // Marked before anything is awaited: the effect has no dependency list and may run again
      // while the placing is still under way, which would put the same job in twice.
      taken.current.add(id);
      const put = async () => {
        const [file] = files;
        // Without a claim on the place, or with the first file absent or missing, it ends here
        // quietly and nothing is added.
        if (!(await desktop.assetCreation.takePlace(film.path, id)) || !file || file.missing) return;
        // Spoken media go in without the length that was asked for, so that the slot's seconds do
        // not cut off the voice.
        const placed = await film.edits.placeMade(file.path, isSpoken(input) ? untimed(place) : place, input.prompt);
        // The file just placed is counted as well, so more than one means there is a real choice.
        // Of two files with one missing, only the placed one is left and no takes are offered.
        const others = files.filter(({ missing }) => !missing);
        if (placed.status === 'saved' && others.length > 1)
          setSeveral({ place, files: others.map(({ path }) => path) });
      };
      // The id stays marked after a failure, so the same job is not tried again while this
      // component is mounted; the person is told instead.
      put().catch((failure: unknown) => {
        noteError(failure, 'placeMade');
        film.edits.onNotice('What was made could not be put into the film. It lies with your media.', 'error');
      });
    }
  });

  const places = [...own, ...begun.map((one) => ({ ...one, job: undefined }))].map(({ id, input, job, place }) => {
    const { insertRow, seconds = 0, start, track } = place;
    // A place that opens a new row has no existing track to stand on, which a null row tells
    // slotBox.
    const at = { start, row: insertRow === undefined ? track : null };
    return (
      <div key={id} data-landing={job?.state ?? 'running'} className="absolute" style={slotBox(layout, at, seconds)}>
        {job?.state === 'failed' ? (
          <Lost job={job} project={film.path} onReword={() => onReword(place)} />
        ) : (
          <ClipBody making kind={clipKinds[input.kind]} name={input.prompt} />
        )}
      </div>
    );
  });
  return (
    <>
      {places}
      {several && <Takes {...several} layout={layout} onClose={() => setSeveral(undefined)} />}
    </>
  );
}

/**
 * Kinds whose length follows from the words that are spoken.
 */
const isSpoken = ({ kind }: CreationRow['input']) => kind === 'voice' || kind === 'avatar';
/** Nobody knows how long a voice takes; it is heard to its end. */
const untimed = ({ seconds: _, ...place }: DropPlace): DropPlace => place;

interface LostProps {
  job: CreationRow;
  project: Folder;
  onReword: () => void;
}

/**
 * Stands in the slot of a failed job and fills it. Asking hands the words to the project's chat,
 * while rewording goes up to the timeline, which opens the bar for that place again.
 */
function Lost({ job, onReword, project }: LostProps) {
  const [open, setOpen] = useState(false);
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      side="top"
      aria-label="Didn't come back"
      className="w-[340px]"
      trigger={
        <button
          type="button"
          className="pointer-events-auto flex size-full items-center justify-center gap-1 overflow-hidden rounded-clip bg-failed-soft text-micro font-strong whitespace-nowrap text-failed"
        >
          <Icon name="warn" size={13} />
          Didn&apos;t come back
        </button>
      }
    >
      <DidNotComeBack
        job={job}
        ids={[job.id]}
        project={project}
        onAsk={(words) => askInChat(project, words, lookIntoIt)}
        onClose={() => setOpen(false)}
        onReword={onReword}
      />
    </Popover>
  );
}
