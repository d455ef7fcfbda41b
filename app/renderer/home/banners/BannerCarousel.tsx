import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { useEffect, useState } from 'react';
import { track } from '../../frame/reports.ts';
import { BannerFrame } from './BannerFrame.tsx';
import { createCarousel } from './createCarousel.ts';

interface BannerCarouselProps {
  /** At least one; the same list until it changes. */
  banners: readonly LaunchBanner[];
  /** Something covers them. */
  covered: boolean;
  onAction: (banner: LaunchBanner, action: string, slot: number) => void;
}

/** Banners that share one place and take turns. */
export function BannerCarousel({ banners, covered, onAction }: BannerCarouselProps) {
  const [{ attachLines, go, setCount, turns, useAsked }] = useState(createCarousel);
  const count = banners.length;
  const asked = useAsked();
  /** The one before stays until the asked one has loaded. */
  const [visible, setVisible] = useState(asked);
  function page(to: number, direction: 'prev' | 'next' | 'jump') {
    track(`launch_banner_paged:${banners[to]!.featureFlag}:${direction}`);
    go(to);
  }
  useEffect(() => setCount(count), [count, setCount]);
  useEffect(() => turns.shown(), [turns, visible]);
  useEffect(() => turns.hold({ behind: covered }), [covered, turns]);
  useEffect(() => turns.quiet, [turns]);

  const now = asked.at % count;
  const drawn = visible.run === asked.run ? [visible] : [visible, asked];
  return (
    <div
      data-launch-banners
      onPointerEnter={() => turns.hold({ pointer: true })}
      onPointerLeave={() => turns.hold({ pointer: false })}
      onFocus={({ target }) => turns.hold({ focus: target.matches(':focus-visible') && target.tagName !== 'IFRAME' })}
      onBlur={() => turns.hold({ focus: false })}
      className="group/banners lc-view relative h-42 overflow-hidden rounded-panel bg-sunk"
    >
      {drawn.map((turn) => {
        const banner = banners[turn.at % count]!;
        const live = turn === visible;
        return (
          <div
            key={turn.run}
            inert={!live}
            className={classNames(
              'absolute inset-0 transition-[opacity,translate] duration-(--time-panel) ease-glide',
              !live && 'translate-x-7 opacity-0',
            )}
          >
            <BannerFrame
              banner={banner}
              at={turn.at % count}
              of={count}
              turns={turns}
              live={live}
              onLoaded={() => setVisible((was) => (turn.run > was.run ? turn : was))}
              onAction={(action) => onAction(banner, action, turn.at % count)}
            />
          </div>
        );
      })}
      {count > 1 && (
        <div className="absolute bottom-1.5 left-2.5 flex items-center gap-1">
          <div ref={attachLines} className="lc-lines flex">
            {banners.map(({ featureFlag }, place) => (
              <button
                key={featureFlag}
                type="button"
                aria-label={`Banner ${place + 1} of ${count}`}
                aria-current={place === now || undefined}
                onClick={() => page(place, 'jump')}
                className="lc-line group/line flex h-5 items-center rounded-control px-1"
              >
                <span className="relative block h-[3px] w-3 overflow-hidden rounded-pill bg-scrim-film transition-[width] duration-(--time-move) group-aria-current/line:w-8">
                  <span data-fill className="absolute inset-0 origin-left scale-x-0 bg-film" />
                </span>
              </button>
            ))}
          </div>
          {(['prev', 'next'] as const).map((direction) => (
            <button
              key={direction}
              type="button"
              aria-label={direction === 'prev' ? 'Previous banner' : 'Next banner'}
              onClick={() => page((now + (direction === 'prev' ? count - 1 : 1)) % count, direction)}
              className={classNames(
                `lc-arrow lc-${direction}`,
                'grid size-5 place-items-center rounded-full bg-scrim-film text-film opacity-0 transition-opacity group-hover/banners:opacity-100 focus-visible:opacity-100',
              )}
            >
              <Icon name={direction === 'prev' ? 'chevronLeft' : 'chevronRight'} size={13} />
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
