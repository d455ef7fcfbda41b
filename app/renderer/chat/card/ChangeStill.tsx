/*
 * Shows what one change of a run did to the film: a still with outlines over the edited places,
 * which turns into a short moving strip once its frames are there. ChangePictures asks for the
 * missing strip through desktop.requests and picks between picture, shimmer and a sentence.
 * ChangeStill draws the picture and passes pointer and button events to useChangeStrip, which
 * holds the frame and the playing flag. An undefined frame means the still is on view, and the
 * outlines and the time mark on the bar both follow from that.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { stillAddress } from '../../composer/comments/pointedStill.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import type { Entry, RunChange } from '../model/runChanges.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';

/** What is missing of a change's pictures is taken when somebody looks. */
export function ChangePictures({ change: { key, range, still, strip }, jobId }: { jobId: string; change: RunChange }) {
  // Set when the image fails to load. It outranks both the still and the shimmer, so a broken
  // picture ends in the sentence below.
  const [isLost, setLost] = useState(false);
  // Starts as true when the strip came with the change, and then no request is sent at all.
  const [isOver, setOver] = useState(strip !== undefined);
  useEffect(() => {
    // The answer itself is not read: still and strip are taken from the props. A failed request
    // also ends the waiting, otherwise the shimmer or the spinner would stay for good.
    if (!isOver)
      void desktop.requests
        .showChange(jobId, key)
        .catch(console.warn)
        .finally(() => setOver(true));
  }, [isOver, jobId, key]);
  // The still does not wait for the strip. While the request runs, awaitsStrip puts a spinner
  // where the play button will be.
  if (still && !isLost)
    return (
      <ChangeStill still={still} strip={strip} range={range} awaitsStrip={!isOver} onMissing={() => setLost(true)} />
    );
  // No still yet, but the request may bring one, so the room is held until it ends.
  if (!isOver && !isLost) return <Shimmer className="my-1 h-24 rounded-[8px]" />;
  return <p className="py-1 text-tool text-ink-3">There is no picture of this change.</p>;
}

/**
 * Shared by the spinner and the play button, so that one takes the exact place of the other.
 */
const onPicture = 'absolute bottom-1.5 left-1.5 grid size-6 place-items-center rounded-full bg-scrim-film text-film';

interface ChangeStillProps {
  still: Entry<'still'>;
  strip: Entry<'strip'> | undefined;
  /**
   * Without a range there is no bar below the picture.
   */
  range: Entry<'edit'>['range'] | undefined;
  /**
   * True while a strip may still come; it has no effect once there is one.
   */
  awaitsStrip: boolean;
  onMissing: () => void;
}

/** The film as a run has left it, with outlines where the edits landed. The pointer moves through it, the button plays it. */
function ChangeStill({ awaitsStrip, onMissing, range, still: { after, boxes, rect }, strip }: ChangeStillProps) {
  const { project } = useChatPlace();
  const fileAddress = (path: ProjectPath) => stillAddress(project.id, path);
  const { frame, pause, play, playing, rest, scrub } = useChangeStrip(strip, fileAddress);
  // Compared with undefined because frame 0 is a real frame. The bar's time comes from it too: a
  // strip that starts at 4 s with 6 frames a second is at 4.5 s on frame 3.
  const isMoving = strip && frame !== undefined;
  // Boxes are measured in shares of the picture, so 0.25 becomes 25% and the outlines fit at any
  // size.
  const percent = (share: number) => `${share * 100}%`;
  // The width limit keeps the picture at most 240 px high: a rect of 1920 by 1080 may be about 427
  // px wide, one of 1080 by 1920 only 135 px.
  return (
    <div className="flex flex-col gap-2 py-1">
      <div
        data-edit-still
        data-strip-frame={frame}
        className="relative overflow-hidden rounded-[8px] bg-sunk"
        style={{ aspectRatio: rect.width / rect.height, maxWidth: (240 * rect.width) / rect.height }}
        onPointerMove={({ clientX, currentTarget }) => {
          // The share of the width left of the pointer: 120 px into a picture 240 px wide is 0.5.
          // It is ignored during play, because scrub would stop the playing.
          const { left, width } = currentTarget.getBoundingClientRect();
          if (!playing) scrub((clientX - left) / width);
        }}
        onPointerLeave={() => playing || rest()}
      >
        <img
          alt="The video after the change"
          src={fileAddress(isMoving ? frameOf(strip, frame) : after)}
          onError={onMissing}
          className="absolute inset-0 size-full object-cover"
        />
        {boxes.map(
          ({ after: box }, place) =>
            box &&
            !isMoving && (
              <i
                key={place}
                data-edit-mark={place + 1}
                className="absolute rounded-[2px] border-[1.5px] border-accent not-italic outline outline-scrim-film"
                style={{
                  left: percent(box.x),
                  top: percent(box.y),
                  width: percent(box.width),
                  height: percent(box.height),
                }}
              >
                {boxes.length > 1 && (
                  <b className="figures absolute top-0 left-0 bg-accent px-1 text-micro leading-3.5 text-on-accent">
                    {place + 1}
                  </b>
                )}
              </i>
            ),
        )}
        {!strip && awaitsStrip && (
          <span className={onPicture}>
            <Spinner />
          </span>
        )}
        {strip && (
          <button
            type="button"
            data-play-change
            aria-label={playing ? 'Pause this change' : 'Play this change'}
            onClick={playing ? pause : play}
            className={onPicture}
          >
            <Icon name={playing ? 'pause' : 'play'} size={12} />
          </button>
        )}
      </div>
      {range && <EditRangeBar range={range} at={isMoving ? strip.start + frame / strip.fps : undefined} />}
    </div>
  );
}

/**
 * Frames count from 0 and the number is not padded, as in after-0.jpg.
 */
const frameOf = ({ dir }: Entry<'strip'>, frame: number) => `${dir}/after-${frame}.jpg`;

/** Frames are fetched once, and only when somebody wants to see them. No frame: the still. */
function useChangeStrip(strip: Entry<'strip'> | undefined, addressOf: (path: ProjectPath) => string | undefined) {
  const [frame, setFrame] = useState<number>();
  const [playing, setPlaying] = useState(false);
  // Holds the loaded images across renders, so that a later scrub or play does not create them
  // again.
  const fetched = useRef<HTMLImageElement[]>(undefined);
  const { fps = 1, frames = 0 } = strip ?? {};

  useEffect(() => {
    if (!playing) return;
    // Goes round at the end: of 12 frames, 11 is followed by 0. Pausing or unmounting clears the
    // timer.
    const timer = setInterval(() => setFrame((shown = 0) => (shown + 1) % frames), 1000 / fps);
    return () => clearInterval(timer);
  }, [fps, frames, playing]);

  function show(wanted: number, isPlaying: boolean) {
    // Pointer moves also arrive while there is only a still, and then they change nothing.
    if (!strip) return;
    // Setting src starts the loading, so the first look fetches all frames at once and later ones
    // find them there.
    fetched.current ??= Array.from({ length: frames }, (_, place) =>
      Object.assign(new Image(), { src: addressOf(frameOf(strip, place)) }),
    );
    // The pointer can give a share of exactly 1 or slightly outside 0 to 1. With 12 frames, 12
    // becomes 11 and -1 becomes 0.
    setFrame(Math.min(frames - 1, Math.max(0, wanted)));
    setPlaying(isPlaying);
  }
  return {
    frame,
    playing,
    // Goes on from the paused or scrubbed frame. Pause keeps that frame, while rest drops it and
    // brings back the still and its outlines.
    play: () => show(frame ?? 0, true),
    pause: () => setPlaying(false),
    rest: () => setFrame(undefined),
    // Half way through 12 frames is frame 6.
    scrub: (fraction: number) => show(Math.floor(fraction * frames), false),
  };
}

/** Where in the film that is. */
function EditRangeBar({ at, range: [start, end] }: { at: Seconds | undefined; range: [Seconds, Seconds] }) {
  const filmSeconds = usePlayer(({ duration }) => duration);
  // A time as a percentage of the film: 3 s of 12 s is 25. A film of no length gives 0 instead of
  // a division by zero, and times outside the film stop at its ends.
  const share = (time: Seconds) => (filmSeconds > 0 ? Math.min(Math.max(time / filmSeconds, 0), 1) * 100 : 0);
  // The part is at least 4 px wide, so its left edge stops 4 px before the end and a very short
  // edit at the close of the film stays inside the bar.
  return (
    <span aria-hidden data-edit-range className="relative block h-[3px] rounded-full bg-line-strong">
      <i
        className="absolute inset-y-0 min-w-1 rounded-full bg-ink-3"
        style={{ left: `min(${share(start)}%, 100% - 4px)`, width: `${share(end) - share(start)}%` }}
      />
      {at !== undefined && (
        <i data-edit-at className="absolute -inset-y-0.5 w-0.5 bg-playhead" style={{ left: `${share(at)}%` }} />
      )}
    </span>
  );
}
