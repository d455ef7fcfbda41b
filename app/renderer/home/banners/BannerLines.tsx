/*
 * Draws the controls under or on the banners: a line for each to jump to it, and arrows that step
 * around the ends. It keeps no state: `now` comes in, and each press goes out through `onPage`.
 * The fill in a line starts at no width and nothing here moves it; whoever receives the element
 * through `attach` can find it by `data-fill`.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { RefCallback } from 'react';

interface BannerLinesProps {
  /** Whose turn it is, and of how many. */
  now: number;
  /**
   * Must be at least 1, since the arrows divide by it.
   */
  count: number;
  /** They lie on the banner, not below it. */
  onPicture: boolean;
  /**
   * Gets the element around the lines, without the arrows. It should be the same function on every
   * render, or React detaches and attaches it again each time.
   */
  attach: RefCallback<HTMLElement>;
  /**
   * `to` is already wrapped into the list; `direction` says which control was used.
   */
  onPage: (to: number, direction: 'prev' | 'next' | 'jump') => void;
}

/** A line for each banner, of which the present one fills up, and the way to the one before and after. */
export function BannerLines({ attach, count, now, onPage, onPicture }: BannerLinesProps) {
  // With four banners, next from place 3 is (3 + 1) % 4 = 0, and previous from 0 is (0 + 3) % 4 =
  // 3.
  return (
    <div
      data-on-picture={onPicture || undefined}
      className="group/lines flex items-center justify-center gap-1 data-on-picture:absolute data-on-picture:bottom-1.5 data-on-picture:left-2.5"
    >
      <div ref={attach} className="lc-lines flex">
        {Array.from({ length: count }, (_, place) => (
          <button
            key={place}
            type="button"
            aria-label={`Banner ${place + 1} of ${count}`}
            aria-current={place === now || undefined}
            onClick={() => onPage(place, 'jump')}
            className="lc-line group/line flex h-5 items-center rounded-control px-1"
          >
            <span className="relative block h-[3px] w-3 overflow-hidden rounded-pill bg-line-strong transition-[width] duration-150 group-aria-current/line:w-12 group-data-on-picture/lines:bg-scrim-film group-hover/banners:group-aria-current/line:w-8 motion-reduce:transition-none">
              <span
                data-fill
                className="absolute inset-0 origin-left scale-x-0 bg-ink-2 group-data-on-picture/lines:bg-film"
              />
            </span>
          </button>
        ))}
      </div>
      {(['prev', 'next'] as const).map((direction) => (
        <button
          key={direction}
          type="button"
          aria-label={direction === 'prev' ? 'Previous banner' : 'Next banner'}
          onClick={() => onPage((now + (direction === 'prev' ? count - 1 : 1)) % count, direction)}
          className={classNames(
            `lc-arrow lc-${direction}`,
            'grid size-5 place-items-center rounded-full opacity-0 transition-opacity group-hover/banners:opacity-100 group-data-on-picture/lines:bg-scrim-film group-data-on-picture/lines:text-film focus-visible:opacity-100',
          )}
        >
          <Icon name={direction === 'prev' ? 'chevronLeft' : 'chevronRight'} size={13} />
        </button>
      ))}
    </div>
  );
}
