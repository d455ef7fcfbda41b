/*
 * Previews one move on the card's own text, picture or clip, or on a sample title if there is no
 * asset. React renders the elements once with a `data-t` name each, and the effect then writes
 * their styles directly on every frame, without rendering again. `moveTracks` supplies the tracks,
 * and `draw` joins them to the elements by that name. The loop runs while the stage is in view and
 * reduced motion is off.
 */
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { MotionCard } from '@vantora/studio-contracts/runs/motionCard.ts';
import { useEffect, useRef } from 'react';
import { useVideoStill } from '../files/useVideoStill.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { AT_REST, LOOP, moveTracks, type Move } from './moveTracks.ts';
import { evaluateTrack, type Property, type Tracks } from './tracks.ts';

/**
 * The value behind the name `comesFrom` in the swap tracks: incoming words start 12% of the
 * stage's width to the right.
 */
const named = { comesFrom: 0.12 };

/** One move, played again and again on what it would move, for as long as it is in view. */
export function MoveStage({ card: { asset, trigger }, move }: { card: MotionCard; move: Move }) {
  const stage = useRef<HTMLSpanElement>(null);
  const isCalm = useReducedMotion();
  // For a picture or clip `first` is empty, so `moveTracks` gets no words.
  const [first = '', second] = asset ? (asset.kind === 'text' ? asset.lines : []) : ['Your title'];

  useEffect(() => {
    const element = stage.current!;
    const tracks = moveTracks(move, trigger, wordsOf(first));
    const begun = performance.now();
    let frame = 0;
    const play = () => {
      draw(element, tracks, ((performance.now() - begun) / 1000) % LOOP);
      frame = requestAnimationFrame(play);
    };
    // The still frame, which is all that is seen under reduced motion. An exit shows its start,
    // since at its end the subject would be gone.
    draw(element, tracks, trigger === 'exit' ? 0 : LOOP);
    const observer = new IntersectionObserver((entries) => {
      // Cancelled before a possible new start, so two loops never run side by side.
      cancelAnimationFrame(frame);
      // Several changes can arrive in one batch; the last is the current state. Observing also
      // reports once at the start, which is what sets off the first play.
      if (entries.at(-1)!.isIntersecting && !isCalm) play();
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame);
    };
  }, [first, isCalm, move, trigger]);

  // `key={move}` makes a fresh element for each move. `draw` writes filter and clip just for moves
  // that have such tracks, so a reused element would keep the blur or cut of the move before.
  return (
    <span
      ref={stage}
      key={move}
      aria-hidden
      className="grid aspect-video place-items-center overflow-hidden rounded-[8px] bg-stage text-film [container-type:size]"
    >
      {asset && asset.kind !== 'text' ? (
        <span data-t="all" className="ms-subj ms-media block h-3/5 overflow-hidden rounded-clip">
          {asset.kind === 'video' ? <Clip path={asset.path} isCalm={isCalm} /> : <Picture path={asset.path} />}
        </span>
      ) : (
        <span
          data-t="all"
          className="ms-subj ms-text block max-w-[90%] text-center leading-tight"
          style={{ fontSize: `${Math.min(10, Math.max(6, 150 / first.length))}cqw` }}
        >
          <span className="ms-l1 cut-wide grid font-title *:col-start-1 *:row-start-1">
            {(move === 'split' ? ['ta', 'tb'] : ['ta']).map((text) => (
              <span key={text} data-t={text}>
                {wordsOf(first).map((word, piece) => (
                  <span key={piece} data-t={`${text}.${piece}`} className="inline-block px-[0.12em]">
                    {word}
                  </span>
                ))}
              </span>
            ))}
          </span>
          {second && (
            <span data-t="row" className="ms-l2 block text-[0.55em]">
              <span data-t="detail" className="block">
                {second}
              </span>
            </span>
          )}
        </span>
      )}
    </span>
  );
}

/**
 * The effect and the markup both split with this, so the piece numbers in the tracks match those
 * in `data-t`.
 */
const wordsOf = (line: string) => line.split(/\s+/).filter(Boolean);

function Picture({ path }: { path: string }) {
  return <img alt="" src={useChatPlace().fileAddress(path)} className="h-[60cqh]" />;
}

function Clip({ isCalm, path }: { path: string; isCalm: boolean }) {
  const address = useChatPlace().fileAddress(path);
  const { src: poster } = useVideoStill(path);
  // Until there is a poster, the fragment asks the browser for the frame at 0.1 seconds.
  const src = address && (poster ? address : `${address}#t=0.1`);
  return (
    <video
      muted
      loop
      playsInline
      autoPlay={!isCalm}
      preload={isCalm ? 'metadata' : 'auto'}
      src={src}
      poster={poster}
      className="h-[60cqh]"
    />
  );
}

function draw(stage: HTMLElement, tracks: Tracks, time: number) {
  for (const { dataset, style } of stage.querySelectorAll<HTMLElement>('[data-t]')) {
    const own = tracks[dataset.t!];
    if (!own) continue;
    const value = (name: Property) => evaluateTrack(own[name] ?? [], time, named, AT_REST[name], name === 's');
    // Written even without tracks, as a missing property falls back to its rest value. An `x` of
    // -0.6 becomes -60cqw.
    style.transform = `translate(${value('x') * 100}cqw, ${value('y') * 100}cqh) scale(${value('s')})`;
    style.opacity = `${value('o')}`;
    if (own.blur) style.filter = `blur(${value('blur')}cqw)`;
    // Cuts from the right: a share of 0.25 leaves the left quarter visible.
    if (own.shown) style.clipPath = `inset(0 ${(1 - value('shown')) * 100}% 0 0)`;
  }
}
