/*
 * Draws the guides over the picture from two sources: the person's choices in `useGuides` and the
 * film's size in the player. The measured width of the layer turns film pixels into screen pixels
 * for the grid and the rulers. Margins need no such scale, as they are percentages, and a site's
 * zone is an SVG that stretches with the layer. Nothing is drawn before the player has loaded the
 * film.
 */
import type { Size } from '@vantora/studio-contracts/units.ts';
import { useRef } from 'react';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useWidth } from '../../frame/useWidth.ts';
import { isTall, useGuides } from './guides.ts';
import { safeZones } from './safeZones.data.ts';

/** Grid, rulers and safe areas over the picture. They are never part of the film. */
export function GuidesLayer() {
  const area = useRef<HTMLDivElement>(null);
  const width = useWidth(area);
  const film = usePlayer((player) => player.size);
  const loaded = usePlayer(({ at }) => at === 'ready' || at === 'painted');
  const { grid, rulers, spacing, zone } = useGuides();
  // Screen pixels for one pixel of the film: a layer 960 wide over a film of 1920 gives 0.5, so a
  // spacing of 100 makes cells of 50px.
  const scale = width / film.width;
  const cell = `${spacing * scale}px`;
  return (
    <div ref={area} data-preview-guides className="pointer-events-none absolute inset-0 z-1 in-[:fullscreen]:hidden">
      {loaded && grid && (
        <i
          data-guide="grid"
          className="absolute inset-0 opacity-50 [background-image:linear-gradient(to_right,var(--color-film)_1px,rgb(0_0_0/0.4)_1px,rgb(0_0_0/0.4)_2px,transparent_2px),linear-gradient(to_bottom,var(--color-film)_1px,rgb(0_0_0/0.4)_1px,rgb(0_0_0/0.4)_2px,transparent_2px)]"
          style={{ backgroundSize: `${cell} ${cell}` }}
        />
      )}
      {loaded && zone === 'standard' && <SafeMargins />}
      {loaded && <SocialZone film={film} />}
      {loaded && rulers && width > 0 && <Rulers film={film} scale={scale} />}
    </div>
  );
}

/** What matters stays inside the outer line, words inside the inner one. */
function SafeMargins() {
  return ['5%', '10%'].map((inset) => (
    <i
      key={inset}
      data-guide="margins"
      className="absolute border border-dashed border-film/80 shadow-[0_0_0_1px_rgb(0_0_0/0.24)]"
      style={{ inset }}
    />
  ));
}

function SocialZone({ film }: { film: Size }) {
  const id = useGuides(({ zone }) => zone);
  const zone = safeZones[id];
  // The chosen zone may outlast a change of film, so the shape is asked here too: a film that is
  // not tall gets no shading.
  if (!('keep' in zone) || !isTall(film)) return null;
  const { bottom, height, left, right, top, width } = zone.keep;
  // For TikTok this is M60 130 H940 V1520 H60 Z. Drawn within the full frame under the even-odd
  // rule, it becomes a hole, so only what lies outside is shaded.
  const safe = `M${left} ${top}H${width - right}V${height - bottom}H${left}Z`;
  return (
    <svg
      aria-hidden
      data-social-safe-zone={id}
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      className="absolute inset-0 size-full"
    >
      <path d={`M0 0H${width}V${height}H0Z${safe}`} fillRule="evenodd" className="fill-black/30" />
      <path
        d={safe}
        data-safe-area
        className="fill-none stroke-film/80 stroke-1 [stroke-dasharray:4_3] [vector-effect:non-scaling-stroke]"
      />
    </svg>
  );
}

/** Pixels of the film between two numbers, so that they never touch. */
const stepFor = (scale: number) => [50, 100, 200, 250, 500, 1000].find((step) => step * scale >= 48) ?? 2000;

function Rulers({ film, scale }: { film: Size; scale: number }) {
  // At a scale of 0.5 a step of 50 covers 25 screen pixels, which is under 48, and 100 covers 50,
  // so 100 is taken.
  const step = stepFor(scale);
  // A film 1920 wide at a step of 100 gets 20 ticks, from 0 to 1900. A length that the step
  // divides evenly gets no tick at its far edge.
  const ticks = (length: number) => Array.from({ length: Math.ceil(length / step) }, (_, place) => place * step);
  const look = 'figures absolute bg-scrim-film text-micro leading-none text-film';
  return (
    <div aria-hidden data-guide="rulers">
      <div className={`${look} inset-x-0 top-0 h-4 overflow-hidden`}>
        {ticks(film.width).map((at) => (
          <i
            key={at}
            className="absolute bottom-0 h-3 border-l border-film/50 pl-0.5 not-italic"
            style={{ left: at * scale }}
          >
            {at}
          </i>
        ))}
      </div>
      <div className={`${look} inset-y-0 left-0 w-4 overflow-hidden`}>
        {ticks(film.height).map((at) => (
          <i
            key={at}
            className="absolute right-0 w-3 border-t border-film/50 pt-0.5 not-italic [writing-mode:vertical-rl]"
            style={{ top: at * scale }}
          >
            {at > 0 && at}
          </i>
        ))}
      </div>
    </div>
  );
}
