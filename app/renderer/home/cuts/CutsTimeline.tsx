/*
 * Shows the film strip with the moments above it, the chosen stretch on it and the playhead across
 * it. The cut and its length come from the player; changes by hand go out through onCut, picked
 * moments through onMoment, and a press on the bare track seeks. Two effects work directly on the
 * canvas and the playhead, outside React's rendering. What needs the length of the video waits
 * until the player has it.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useRef, useState, type PointerEvent } from 'react';
import { paintFilmStrip } from './clipFrames.ts';
import type { Cut } from './cut.ts';
import { CutMarkers } from './CutMarkers.tsx';
import { CutSelection, type CutCarrier } from './CutSelection.tsx';
import { runPlayhead, type CutPlayer } from './useCutPlayer.ts';

interface CutsTimelineProps {
  moments: readonly Cut[];
  clip: string;
  still: string | null;
  player: CutPlayer;
  carrier?: CutCarrier;
  /** By hand. */
  onCut: (cut: Cut) => void;
  onMoment: (index: number) => void;
}

/** The whole video as a strip of pictures, and on it the stretch that is chosen. */
export function CutsTimeline({ carrier, clip, moments, onCut, onMoment, player, still }: CutsTimelineProps) {
  const { cut, duration, hold, live, release } = player;
  const [hovered, setHovered] = useState<number | null>(null);
  // While true the markers step back and the times stand above the cut. That label keeps its
  // centre 48 pixels from either edge: a cut around 15 pixels stays labelled at 48.
  const [grabbed, setGrabbed] = useState(false);
  const track = useRef<HTMLDivElement>(null);
  const head = useRef<HTMLSpanElement>(null);
  const film = useRef<HTMLCanvasElement>(null);
  // The function that comes back stops the painting when the clip changes or the timeline goes.
  useEffect(() => paintFilmStrip(film.current!, clip), [clip]);
  useEffect(() => runPlayhead(head.current!, live), [live]);

  function goTo(event: PointerEvent) {
    // Without a length a place on the track means no time yet.
    if (event.button !== 0 || !duration) return;
    const { left, width } = track.current!.getBoundingClientRect();
    // The share of the track is held between 0 and 1: a press 150 pixels into 600 is 0.25, which
    // is 30 seconds of 120.
    player.seek(Math.max(0, Math.min(1, (event.clientX - left) / width)) * duration);
  }
  // The moment whose marker is hovered or focused is tinted on the strip.
  const shade = hovered === null ? undefined : moments[hovered];
  // An empty row holds the height of the markers until the length is known. The still lies behind
  // the canvas, so the track has a picture before the strip is painted.
  return (
    <div className="flex flex-col gap-1">
      {duration ? (
        <CutMarkers
          moments={moments}
          duration={duration}
          cut={cut}
          quiet={grabbed}
          onHover={setHovered}
          onPick={onMoment}
        />
      ) : (
        <div className="h-tool" />
      )}
      <div
        ref={track}
        data-cut-track
        onPointerDown={goTo}
        className="relative h-12 rounded-clip bg-stage bg-cover bg-center"
        style={still ? { backgroundImage: `url(${JSON.stringify(still)})` } : undefined}
      >
        <canvas ref={film} className="absolute inset-0 size-full rounded-[inherit]" />
        {duration && shade && (
          <span
            className="pointer-events-none absolute inset-y-0 bg-film/35"
            style={{
              left: `${(shade.from / duration) * 100}%`,
              width: `${((shade.to - shade.from) / duration) * 100}%`,
            }}
          />
        )}
        {duration && (
          <CutSelection
            cut={cut}
            duration={duration}
            track={() => track.current!}
            carrier={carrier}
            onCut={onCut}
            onGrab={() => {
              // Holds the player for as long as the cut is being changed. This and the release
              // below must stay a pair, or the markers would stay hidden and the player held.
              hold();
              setGrabbed(true);
            }}
            onRelease={() => {
              release();
              setGrabbed(false);
            }}
          />
        )}
        <span
          ref={head}
          className="pointer-events-none absolute -inset-y-1 w-0.5 -translate-x-1/2 rounded-pill bg-accent shadow-[0_0_0_1px_var(--scrim-film)]"
        />
        {duration && grabbed && (
          <span
            className="figures pointer-events-none absolute bottom-full mb-1.5 -translate-x-1/2 text-micro whitespace-nowrap text-ink-2"
            style={{ left: `clamp(48px, ${((cut.from + cut.to) / 2 / duration) * 100}%, 100% - 48px)` }}
          >
            {filmTime(cut.from)} to {filmTime(cut.to)}
          </span>
        )}
      </div>
    </div>
  );
}
