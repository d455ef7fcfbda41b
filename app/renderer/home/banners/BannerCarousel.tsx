/*
 * Gives one banner the turn at a time and changes to the next without a gap. `asked` is the turn
 * that is wanted and `visible` the one on screen; while they differ both frames are drawn, until
 * the asked one has loaded. Pointer, focus and being covered each hold the turns under a key of
 * their own, and the frames report their progress to the same `turns`. Lines, arrows and side
 * banners all page through one function.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { useEffect, useState } from 'react';
import { track } from '../../frame/reports.ts';
import { BannerFrame, type BannerOffers } from './BannerFrame.tsx';
import { BannerLines } from './BannerLines.tsx';
import { createCarousel } from './createCarousel.ts';
import type { BannerAction } from './readMessage.ts';

interface BannerCarouselProps {
  /** At least one; the same list until it changes. */
  banners: readonly LaunchBanner[];
  /** Something covers them. */
  covered: boolean;
  /** Where there is room, the one before and the one after look in from the sides. */
  peek: boolean;
  offers: BannerOffers;
  /**
   * `slot` is the banner's place in the list, from 0.
   */
  onAction: (banner: LaunchBanner, action: BannerAction, slot: number) => void;
}

/** Banners that share one place and take turns. */
export function BannerCarousel({ banners, covered, offers, onAction, peek }: BannerCarouselProps) {
  // React keeps one carousel for as long as this is mounted. `useAsked` is a hook taken out of it,
  // so the object must not change between renders.
  const [{ attachLines, go, setCount, turns, useAsked }] = useState(createCarousel);
  const count = banners.length;
  const asked = useAsked();
  /** The one before stays until the asked one has loaded. */
  const [visible, setVisible] = useState(asked);
  const [isPressed, setPressed] = useState(false);
  // `to` must already lie between 0 and `count - 1`; the callers wrap it.
  function page(to: number, direction: 'prev' | 'next' | 'jump') {
    track(`launch_banner_paged:${banners[to]!.featureFlag}:${direction}`);
    go(to);
  }
  useEffect(() => setCount(count), [count, setCount]);
  useEffect(() => turns.shown(), [turns, visible]);
  useEffect(() => turns.hold({ behind: covered }), [covered, turns]);
  // Hands `quiet` to React as the clean-up: it runs when the carousel leaves the page, not now.
  useEffect(() => turns.quiet, [turns]);

  // The remainder brings any turn into the list: with three banners, `at` 4 is place 1. It also
  // holds when the list becomes shorter.
  const now = asked.at % count;
  // Frames are keyed by `run`, so the asked one keeps its loaded page when it becomes the visible
  // one. If another turn is asked for before that, the waiting frame is dropped.
  const drawn = visible.run === asked.run ? [visible] : [visible, asked];
  const peeks = peek && count > 1;
  // Adding `count - 1` steps back without going below 0: of three, the one before 0 is (0 + 2) % 3
  // = 2. With two banners both sides show the same one, which is why the side is part of the key.
  const beside = (side: 'prev' | 'next') => (visible.at + (side === 'prev' ? count - 1 : 1)) % count;
  // Only focus that would be outlined holds the turns. Blur lets go when focus leaves the whole
  // block, not when it moves within it.
  return (
    <div
      data-launch-banners
      onPointerEnter={() => turns.hold({ pointer: true })}
      onPointerLeave={() => turns.hold({ pointer: false })}
      // What happens in the frame, the banner tells itself.
      onFocus={({ target }) => target.tagName !== 'IFRAME' && turns.hold({ focus: target.matches(':focus-visible') })}
      onBlur={({ currentTarget, relatedTarget }) =>
        currentTarget.contains(relatedTarget) || turns.hold({ focus: false })
      }
      className="group/banners @container relative"
    >
      <div
        data-pressed={isPressed || undefined}
        className="lc-view group/view relative h-42 overflow-hidden rounded-panel"
      >
        {peeks &&
          (['prev', 'next'] as const).map((side) => (
            // The arrows do the same for the keyboard.
            <div
              key={`${side} ${banners[beside(side)]!.featureFlag}`}
              aria-hidden
              onClick={() => page(beside(side), side)}
              className={classNames(
                'absolute inset-y-0 hidden w-[82%] cursor-pointer overflow-hidden rounded-panel bg-sunk opacity-60 transition-opacity hover:opacity-80 @min-[520px]:block',
                side === 'prev' ? 'right-[calc(91%+10px)]' : 'left-[calc(91%+10px)]',
              )}
            >
              <div inert className="size-full">
                <BannerFrame
                  banner={banners[beside(side)]!}
                  at={beside(side)}
                  of={count}
                  turns={turns}
                  live={false}
                  still
                  offers={offers}
                />
              </div>
            </div>
          ))}
        {drawn.map((turn) => {
          const banner = banners[turn.at % count]!;
          // The frame that is not live lies on top, transparent and inert, and fades in once it
          // becomes `visible`.
          const live = turn === visible;
          return (
            <div
              key={turn.run}
              inert={!live}
              className={classNames(
                'prompt-banner absolute inset-0 overflow-hidden rounded-panel bg-sunk transition-[opacity,translate] duration-600 ease-glide after:pointer-events-none after:absolute after:inset-0 group-data-pressed/view:after:bg-press motion-reduce:transition-none',
                peeks && '@min-[520px]:inset-x-[9%]',
                !live && 'translate-x-7 opacity-0',
              )}
            >
              <BannerFrame
                banner={banner}
                at={turn.at % count}
                of={count}
                turns={turns}
                live={live}
                offers={offers}
                onLoaded={() => {
                  // Only the live frame is listened to, so the end of a press in the outgoing
                  // banner might never be heard. The mark is cleared here.
                  setPressed(false);
                  // Turns only go forward: once run 6 is visible, a late load of run 5 changes
                  // nothing.
                  setVisible((was) => (turn.run > was.run ? turn : was));
                }}
                onPress={setPressed}
                onAction={(action) => onAction(banner, action, turn.at % count)}
              />
            </div>
          );
        })}
      </div>
      {count > 1 && <BannerLines now={now} count={count} onPicture={!peeks} attach={attachLines} onPage={page} />}
    </div>
  );
}
