/*
 * Introduces the feature once in a dialog with two real examples, one for each way of following a
 * video. It opens only when the stored setup has been read and holds no source, the dialog was not
 * closed before, and both examples are there. Inside, the chosen lane drives everything: which
 * clips play, which result is visible and where the connecting path is drawn. The result clip
 * keeps time for its pair: at its end it starts both videos again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { ReferenceOffer } from '@vantora/studio-contracts/making/references.ts';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useExamples } from './examples.ts';
import { drawIntroPath } from './introPath.ts';
import { setupRead, useSetup } from './setupStore.ts';

/**
 * The date is written on closing, but only the presence of the entry is read.
 */
const seenPlace = 'vna-reference-intro';
type Lane = 'copy' | 'motion';

interface Pair {
  lane: Lane;
  example: ReferenceOffer;
}

/**
 * Typed as a Record, so a new lane does not compile until it has its words here.
 */
const lanes: Record<Lane, { kind: string; title: string; line: string; made: string; label: string }> = {
  copy: {
    kind: 'Talking',
    title: 'Cut like',
    line: 'Its cuts, captions and effects',
    made: 'Your takes, cut the way it is cut.',
    label: 'Your footage in its editing style',
  },
  motion: {
    kind: 'Motion',
    title: 'Move like',
    line: 'Its motion, made new',
    made: 'Your things, moving the way it moves.',
    label: 'Its motion, made new',
  },
};

/** For each way one of the maker's examples that shows it. */
function usePairs(): Pair[] {
  // An example without a result would leave the third step empty, so it is passed over.
  const examples = useExamples().filter((example) => !example.isSeries && example.result);
  // Gives a list of one or none, so that a lane without an example simply drops out when spread.
  // The dialog then has one pair instead of two and stays closed.
  const find = (lane: Lane, kind: string): Pair[] => {
    const example = examples.find((one) => one.reading?.kind === kind);
    return example ? [{ lane, example }] : [];
  };
  return [...find('copy', 'aroll'), ...find('motion', 'motion')];
}

/** Shows once, with real films, what comes of a video that somebody likes. */
export function ReferenceIntro() {
  const pairs = usePairs();
  // Kept in state as well as in storage, because writing to localStorage alone would not render
  // the dialog closed.
  const [isSeen, setSeen] = useState(() => localStorage.getItem(seenPlace) !== null);
  // Whoever has begun needs no introduction.
  const [isRead, setRead] = useState(false);
  // Until the setup has been read, an empty source may only mean that it is not there yet; without
  // the wait, the dialog could flash up for somebody who has already begun.
  useEffect(() => void setupRead.then(() => setRead(true)), []);
  const isNew = useSetup(({ source }) => source === null) && isRead;
  // Runs for the button and for each other way of closing the dialog, so any of them counts as
  // seen.
  const close = () => {
    localStorage.setItem(seenPlace, new Date().toISOString());
    setSeen(true);
  };
  // Takes the focus on opening, which would otherwise be free to land on one of the example
  // buttons.
  const go = useRef<HTMLButtonElement>(null);
  return (
    <Dialog
      open={isNew && !isSeen && pairs.length === 2}
      onOpenChange={(open) => open || close()}
      title="Make one like a video you like"
      className="w-[860px]"
      initialFocus={go}
      actions={
        <Button ref={go} kind="solid" size="home" onClick={close}>
          Pick a video
        </Button>
      }
    >
      <IntroBody pairs={pairs} />
    </Dialog>
  );
}

function IntroBody({ pairs }: { pairs: readonly Pair[] }) {
  const [lane, setLane] = useState<Lane>('copy');
  const body = useRef<HTMLDivElement>(null);
  const isCalm = useReducedMotion();
  // A ref, not state: it changes inside the effect and must not cause another render.
  const isFirst = useRef(true);
  /** Both videos of a pair begin anew together. */
  function replay(own: Lane) {
    // The lane must be among the pairs. That holds here, as replay is only handed to clips made
    // from them.
    const { shows } = pairs.find((pair) => pair.lane === own)!.example;
    // Finds two clips, the reference and the result, as both carry the name of their lane.
    for (const clip of body.current!.querySelectorAll<HTMLVideoElement>(`[data-clip-of=${own}]`)) {
      clip.currentTime = shows?.from ?? 0;
      // play returns a promise that rejects when the browser refuses or a pause cuts in; the clip
      // then just stands still.
      clip.play().catch(() => {});
    }
  }
  // Draws after the lane has been rendered, because the path depends on which elements are marked
  // as chosen.
  useEffect(() => {
    const element = body.current!;
    // Only the very first drawing passes 420, and none does when reduced motion is asked for;
    // later ones for a changed lane or size go without it.
    drawIntroPath(element, isFirst.current && !isCalm ? 420 : undefined);
    isFirst.current = false;
    const observer = new ResizeObserver(() => drawIntroPath(element));
    // Its first call tells only how large things are now.
    const timer = setTimeout(() => observer.observe(element), 1200);
    // The timer has to go too: if the lane changes within the 1200 ms, it would otherwise start
    // observing with an observer already disconnected.
    return () => {
      clearTimeout(timer);
      observer.disconnect();
    };
  }, [isCalm, lane]);

  // Both results stay mounted and the one not chosen is hidden by class, so changing lanes loads
  // nothing anew. In the markers, "|| undefined" leaves the attribute off entirely; false would be
  // written out as "false" and still match a selector for its presence.
  return (
    <div ref={body} className="relative mt-5 grid grid-cols-3 gap-14">
      <svg
        aria-hidden
        data-intro-path
        className="pointer-events-none absolute inset-0 z-1 size-full overflow-visible text-ink-3"
      >
        <path data-segment="a" fill="none" stroke="currentColor" strokeWidth="1.5" />
        <path data-segment="b" fill="none" stroke="currentColor" strokeWidth="1.5" />
        <circle data-dot="a" r="3.5" fill="currentColor" />
        <circle data-dot="b" r="3.5" fill="currentColor" />
      </svg>
      <Step number={1} title="Add any video" line="Upload one or paste any link.">
        <span className="flex flex-col gap-2">
          {pairs.map(({ example, lane: own }) => (
            <button
              key={own}
              type="button"
              data-intro-from={own === lane || undefined}
              aria-pressed={own === lane}
              aria-label={`${lanes[own].kind} example: ${[example.handle, example.name].filter(Boolean).join(', ')}`}
              onClick={() => setLane(own)}
              className="relative overflow-hidden rounded-panel outline-offset-2 outline-focus aria-pressed:outline-2"
            >
              <Clip
                lane={own}
                example={example}
                src={example.reference}
                still={example.referencePoster}
                plays={own === lane && !isCalm}
              />
              <span className="absolute bottom-2 left-2 flex">
                <Badge tone="picture">{[lanes[own].kind, example.handle].filter(Boolean).join(' · ')}</Badge>
              </span>
            </button>
          ))}
        </span>
      </Step>
      <Step number={2} title="Choose what to copy" line="Click one to see what you get.">
        <span className="flex flex-col gap-2">
          {pairs.map(({ lane: own }) => (
            <button
              key={own}
              type="button"
              data-intro-lane={own === lane || undefined}
              aria-pressed={own === lane}
              onClick={() => setLane(own)}
              className="rounded-panel bg-hover px-3 py-2.5 text-left text-read hover:bg-press aria-pressed:bg-solid aria-pressed:text-on-solid"
            >
              <b className="block font-strong">{lanes[own].title}</b>
              {lanes[own].line}
            </button>
          ))}
        </span>
      </Step>
      <Step number={3} title="Get a new video" line={lanes[lane].made}>
        {pairs.map(({ example, lane: own }) => (
          <figure
            key={own}
            data-intro-result={own === lane || undefined}
            aria-label={lanes[own].label}
            className={own === lane ? 'overflow-hidden rounded-panel' : 'hidden'}
          >
            <Clip
              lane={own}
              example={example}
              src={example.result}
              still={example.resultPoster}
              plays={own === lane && !isCalm}
              onOver={() => replay(own)}
            />
          </figure>
        ))}
      </Step>
    </div>
  );
}

/**
 * The content is centred in the space left over, which puts the captions of the three columns at
 * the bottom of the row.
 */
function Step({ children, line, number, title }: { number: number; title: string; line: string; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col">
      <div className="flex flex-1 flex-col justify-center">{children}</div>
      <p className="mt-3 text-read text-ink-2">
        <b className="block font-strong text-ink">
          {number}. {title}
        </b>
        {line}
      </p>
    </section>
  );
}

interface ClipProps extends Pair {
  src: string | undefined;
  still: string | undefined;
  /**
   * False for the lane not chosen and under reduced motion; the clip then rests on its poster or
   * on the frame where it stopped.
   */
  plays: boolean;
  /** The stretch that it shows has ended. */
  onOver?: () => void;
}

/**
 * Plays the stretch from shows.from to shows.until, or the whole video where these are absent. It
 * does not loop by itself: what happens at the end is up to onOver, and the reference clips, which
 * get none, run on until the replay of their pair.
 */
function Clip({ example: { shows }, lane, onOver, plays, src, still }: ClipProps) {
  const video = useRef<HTMLVideoElement>(null);
  const from = shows?.from ?? 0;
  // Coming into play starts the stretch from its beginning, while leaving it only pauses. Other
  // renders do not disturb a running clip, as just these two values are watched.
  useEffect(() => {
    const clip = video.current!;
    if (plays) {
      clip.currentTime = from;
      clip.play().catch(() => {});
    } else clip.pause();
  }, [from, plays]);
  return (
    <video
      ref={video}
      src={src}
      poster={still}
      data-clip-of={lane}
      muted
      playsInline
      onEnded={onOver}
      onTimeUpdate={({ currentTarget }) => {
        // Time updates come at intervals, so the end is tested with >=: a stretch until 9 may be
        // caught at 9.2. Without until, the ended event does the job. The check of plays keeps a
        // clip that is out of play from restarting its pair.
        if (plays && shows?.until && currentTarget.currentTime >= shows.until) onOver?.();
      }}
      preload="auto"
      className="aspect-video w-full bg-sunk object-cover"
    />
  );
}
