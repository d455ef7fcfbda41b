import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ClipBody } from '@vantora/kit/pieces/ClipBody.tsx';
import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { CreationKind, CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import { useEffect, useState } from 'react';
import { askInChat, lookIntoIt } from '../../composer/projectChat.ts';
import { noteError } from '../../frame/reports.ts';
import { useCreations } from '../../making/creationHistory.ts';
import { DidNotComeBack } from '../../making/DidNotComeBack.tsx';
import { type Landing, removeLanding, useLandings } from '../../making/landings.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import { slotBox } from './slotBox.ts';

const clipKinds: Record<CreationKind, ClipKind> = { image: 'picture', video: 'video', music: 'sound' };

/** What is being made for places of the film, there where it will stand; and puts it there when it has come. */
export function Landings({ layout }: { layout: TrackLayout }) {
  const film = useFilm();
  const landings = useLandings((state) => state.landings);
  const refused = useFilmState(({ locks }) => locks.refused);
  const { jobs } = useCreations(film.path);
  const own = landings.filter(({ project }) => project === film.path);

  useEffect(() => {
    for (const landing of own) {
      const job = jobs.find(({ id }) => id === landing.id);
      // What an agent has in its hands is left alone until it is done.
      if (job?.state !== 'done' || refused !== null) continue;
      const [file] = job.files;
      removeLanding(landing.id);
      if (file && !file.missing)
        film.edits
          .placeMade(file.path, landing, landing.ask.prompt)
          .catch((failure: unknown) => noteError(failure, 'placeMade'));
    }
  });

  return own.map((landing) => {
    const { id, insertRow, seconds, start, track } = landing;
    const job = jobs.find((one) => one.id === id);
    const place = { start, row: insertRow === undefined ? track : null };
    return (
      <div key={id} data-landing={job?.state ?? 'running'} className="absolute" style={slotBox(layout, place, seconds)}>
        {job?.state === 'failed' ? (
          <Lost job={job} landing={landing} />
        ) : (
          <ClipBody making kind={clipKinds[landing.ask.kind]} name={landing.ask.prompt} />
        )}
      </div>
    );
  });
}

function Lost({ job, landing }: { job: CreationRow; landing: Landing }) {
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
        project={landing.project}
        onAsk={(words) => askInChat(landing.project, words, lookIntoIt)}
        onClose={() => setOpen(false)}
        onRemove={() => removeLanding(landing.id)}
      />
    </Popover>
  );
}
