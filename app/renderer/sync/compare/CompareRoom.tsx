/*
 * Draws the person's film and the other version beside each other, with one set of controls below.
 * The seek bar, play button and clock are all given `pair`, while each film box gets a player of
 * its own, so a move on the bar is a move in both. The left film needs nothing from `copies`; the
 * right box shows a spinner or a sentence until `copies` is ready and then mounts its film. `rows`
 * gives both the count of changes at the left and the marks on the bar. Only the side that is
 * heard and full screen are kept here; the rest comes in from outside.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { VersionSender } from '@vantora/studio-contracts/sync/projectSync.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { useStore } from 'zustand';
import { PersonFace } from '../../account/Face.tsx';
import { useAccount } from '../../account/accountStore.ts';
import { FilmClock } from '../../player/controls/FilmClock.tsx';
import { LoadingSign } from '../../player/controls/LoadingSign.tsx';
import { PlayButton } from '../../player/controls/PlayButton.tsx';
import { SeekBar } from '../../player/controls/SeekBar.tsx';
import { useFullscreen } from '../../player/controls/useFullscreen.ts';
import type { Player } from '../../player/player.ts';
import '../../player/playerElement.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFilmAddress } from '../../studio/frameToken.ts';
import { changeCount } from '../syncWords.ts';
import { sentAgo, senderWords } from '../versionSender.ts';
import type { Choice } from './choice.ts';
import { notesOfFiles, notesOfTheirs } from './compareNotes.ts';
import { closeCompare, type Compared } from './compareStore.ts';
import { differingStretches, type ClipRow } from './filmDifferences.ts';
import type { pairPlayers, Side } from './pairPlayers.ts';
import type { CompareCopies } from './useCompareCopies.ts';

interface CompareRoomProps {
  shown: Compared;
  /**
   * One player for each side, made outside this component; the film boxes only attach them to the
   * page.
   */
  films: Record<Side, Player>;
  /**
   * Takes the place of a single player in the seek bar, play button and clock, and also decides
   * which side is heard.
   */
  pair: ReturnType<typeof pairPlayers>;
  choice: Choice;
  copies: CompareCopies;
  rows: readonly ClipRow[];
}

/** Both films side by side, and under them the one bar that moves both. */
export function CompareRoom({ choice, copies, films, pair, rows, shown }: CompareRoomProps) {
  const { id } = useFilm();
  const room = useRef<HTMLDivElement>(null);
  const [full, toggleFull] = useFullscreen(room);
  const [heard, setHeard] = useState<Side>('mine');
  // The swap button only sets `heard`; this effect passes it on to the pair. It also runs after
  // the first render, so the sound starts from the person's own film without a click.
  useEffect(() => pair.hear(heard), [pair, heard]);
  // Zero means there is no length yet. The marks divide by it, so they wait until it is above
  // zero, and until then "Loading both" stands where the clock will be.
  const duration = useStore(pair.store, (state) => state.duration);
  // The selector gives a string or null, not the account object, so an account change that leaves
  // the name as it was draws nothing again. An account without a name is told by its email, and
  // nobody signed in becomes "You" at the face.
  const me = useAccount(({ account }) => (account?.state === 'signed-in' ? (account.name ?? account.email) : null));
  // Read from the store and not from `shown`, because `choice.meet` can replace the sender once
  // the other version has arrived and says who made it.
  const sender = useStore(choice.store, (state) => state.sender);
  const words = senderWords(sender);
  const whose = sender.at === 'named' ? words.theirs : words.copy;
  // The version that the page was opened with goes first. Where there was none, the snapshot of
  // the fetched copy fills in, so the time and the note at the right can appear late, when
  // `copies` becomes ready.
  const other = shown.latest ?? (copies.at === 'ready' ? copies.theirs.snapshot : null);
  const sent = other && sentAgo(other);
  // Counts the rows where the person's side has something to say. The head adds these less one to
  // the count of files: 3 changed files and 4 such clips give 3 + 3 = 6. With no such clip,
  // `Math.max` holds the extra at 0, so 3 stays 3 and does not drop to 2.
  const clips = rows.filter(({ mine }) => mine.words).length;
  // A mark on the seek bar is placed in percent of the duration, and its end is cut to the
  // duration so that it cannot run past the bar. In films of 8 s, a stretch from 6 to 10 starts at
  // 75% and is 100% − 75% = 25% wide. The marks are keyed by their start, so two stretches must
  // not begin at the same moment.
  return (
    <ChromeIsland
      ref={room}
      chrome="night"
      role="region"
      aria-label="Both films"
      className="flex flex-none flex-col rounded-panel bg-stage text-ink [&:fullscreen]:justify-center"
    >
      <div className="grid grid-cols-2 gap-x-2.5 px-3.5">
        <SideHead
          face={<PersonFace name={me ?? 'You'} size="row" />}
          title="Yours"
          // The film's page is one file of them, and is told by its clips.
          detail={shown.changes && changeCount({ count: shown.changes.count + Math.max(0, clips - 1) })}
          notes={notesOfFiles(copies)}
        />
        <div className="flex min-w-0 items-center">
          <SideHead
            face={<OtherFace sender={sender} />}
            title={whose}
            detail={sent && `sent ${sent}`}
            notes={notesOfTheirs(other, sender, copies)}
          />
          <IconButton label="Close Compare" side="bottom" onClick={closeCompare} className="-mr-1.5 ml-auto">
            <Icon name="close" />
          </IconButton>
        </div>
        <FilmBox player={films.mine} projectId={id} name="Yours" />
        {copies.at === 'ready' ? (
          <FilmBox player={films.theirs} projectId={copies.theirs.studioId} name={whose} />
        ) : (
          <div className={`${filmBox} grid place-items-center p-6 text-center text-read`}>
            {copies.at === 'loading' ? (
              <span role="status" className="flex items-center gap-2 text-ink-2">
                <SmallSpinner /> Getting their version to compare…
              </span>
            ) : (
              <span role="alert" className="text-failed">
                {copies.sentence}
              </span>
            )}
          </div>
        )}
      </div>
      <div className="px-3.5 pt-1.5">
        <SeekBar player={pair} label="Scrub both versions">
          {duration > 0 &&
            differingStretches(rows).map((stretch) => (
              <i
                key={stretch.start}
                className="absolute top-[5px] z-1 h-2 rounded-[2px] bg-waiting/45"
                style={{
                  left: `${(stretch.start / duration) * 100}%`,
                  width: `${(Math.min(stretch.end, duration) / duration - stretch.start / duration) * 100}%`,
                }}
              />
            ))}
        </SeekBar>
        <div className="grid h-12 grid-cols-3 items-center text-tool">
          <span className="text-ink-3">Sound from {heard === 'mine' ? 'yours' : words.theirs}</span>
          <span className="flex items-center justify-center gap-2">
            <PlayButton player={pair} all="both" />
            {duration > 0 ? <FilmClock player={pair} /> : <span className="text-ink-3">Loading both</span>}
          </span>
          <span className="-mr-1.5 flex justify-end gap-0.5">
            <IconButton
              label={heard === 'mine' ? 'Hear the other version' : 'Hear yours'}
              onClick={() => setHeard(heard === 'mine' ? 'theirs' : 'mine')}
            >
              <Icon name="swap" />
            </IconButton>
            {document.fullscreenEnabled && (
              <IconButton label={full ? 'Exit full screen' : 'Full screen'} onClick={toggleFull}>
                <Icon name={full ? 'fullscreenExit' : 'fullscreen'} />
              </IconButton>
            )}
          </span>
        </div>
      </div>
    </ChromeIsland>
  );
}

/** In a low window the choices stay, so the films give way. */
const filmBox =
  'relative aspect-video max-h-[calc(100vh-360px)] w-full overflow-hidden rounded-[2px] [:fullscreen_&]:max-h-none';

/**
 * The box has its full size before there is an address, so the two columns do not jump when a film
 * appears. The player element is mounted only once `src` is there. A failure puts its sentence
 * where the loading sign was, so the two never show together.
 */
function FilmBox({ name, player, projectId }: { player: Player; projectId: string; name: string }) {
  // The right box is mounted only when the copies are ready, so this hook can count on a project
  // id at both sides.
  const { failed, src } = useFilmAddress(projectId);
  return (
    <div className={filmBox}>
      {src && (
        <vantora-player
          player={player}
          src={src}
          assets-loading-ui="none"
          role="img"
          aria-label={name}
          className="absolute inset-0"
        />
      )}
      {failed ? (
        <p role="alert" className="absolute inset-0 grid place-items-center text-read text-failed">
          The film could not be opened.
        </p>
      ) : (
        <LoadingSign player={player} />
      )}
    </div>
  );
}

interface SideHeadProps {
  face: ReactNode;
  title: string;
  /**
   * Null leaves the line out: there was no count of changes, or no version whose time could be
   * told.
   */
  detail: string | null;
  notes: string;
}

/**
 * Without notes the tooltip is off and the head is no tab stop. With notes it can take the focus,
 * so the keyboard reaches them as well as the mouse.
 */
function SideHead({ detail, face, notes, title }: SideHeadProps) {
  return (
    <Tooltip side="bottom" label={notes} lines={8} disabled={!notes}>
      <div tabIndex={notes ? 0 : undefined} className="flex h-11 min-w-0 items-center gap-2 rounded-control text-read">
        {face}
        <b className="truncate font-strong">{title}</b>
        {detail && <span className="truncate text-ink-3">{detail}</span>}
      </div>
    </Tooltip>
  );
}

/**
 * Only a named sender has a face. The icon for the others is hidden from screen readers, since the
 * title beside it already says whose version it is.
 */
function OtherFace({ sender }: { sender: VersionSender }) {
  if (sender.at === 'named') return <PersonFace name={sender.name} size="row" />;
  return (
    <span aria-hidden className="grid size-6 flex-none place-items-center rounded-full bg-press text-ink-2">
      <Icon name={sender.at === 'you' ? 'laptop' : 'person'} size={14} />
    </span>
  );
}
