/*
 * Stacks what the editor shows of one picture, from back to front: the checkered ground for the
 * cut-out alone, the source, the newest fill, the marks, the children and the waiting badges. What
 * is chosen and what is pointed at arrive in the store as masks, become path data through
 * outlineOf, and are drawn in an SVG stretched over the picture. The source stays mounted but
 * invisible when the cut-out stands alone, so its load still reports the natural size through
 * onSize. Removing gets a hatch, other verbs a shade and a moving dashed line.
 */
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { useId, useMemo, type ComponentPropsWithRef, type ReactNode } from 'react';
import { useStore } from 'zustand';
import { outlineOf } from '../selection/outline.ts';
import { fillOf, type Editor } from './createEditor.ts';

interface PictureLayersProps {
  editor: Editor;
  source: string | undefined;
  /** The cut-out alone. */
  solo: boolean;
  /** The picture as it was, while the person looks at it. */
  original: boolean;
  /** The picture is on the screen. */
  onSize: (size: Size) => void;
  /** The cut-out with its styles. */
  children: ReactNode;
}

/**
 * The SVG is stretched from mask units to the size on screen; this keeps a stroke at its width in
 * screen pixels, where 1.5 would otherwise grow with the picture.
 */
const line = '[vector-effect:non-scaling-stroke]';

/** The picture, and over it what is chosen: the light stays on that, the rest lies in shade. */
export function PictureLayers({ editor, source, solo, original, onSize, children }: PictureLayersProps) {
  const state = useStore(editor.store);
  const { picture, preview, hover, verb, grow, asked, failed, finding } = state;
  const fill = fillOf(state);
  // Characters such as colons in the id from React are taken out, so that the pattern can be named
  // within url(#...).
  const hatch = `hatch-${useId().replaceAll(/\W/g, '')}`;
  // Tracing runs again only for another mask object, not while the margin or the agent's state
  // changes.
  const chosen = useMemo(() => preview && outlineOf(preview), [preview]);
  const pointed = useMemo(() => hover && outlineOf(hover), [hover]);
  // The viewBox comes from one mask, yet both outlines are drawn in it, so preview and hover must
  // have the same dimensions.
  const size = preview ?? hover;
  const removes = verb === 'removeObject';
  const marks = !solo && !fill && size !== null;
  // A stroke lies half on each side of its outline, hence twice the margin, turned from picture
  // pixels into mask units. With grow 16, a picture 4000 wide and a mask 1000 wide it is 8, of
  // which 4 lie outside, again 16 pixels of the picture.
  const margin = picture && size ? (grow * 2 * size.width) / picture.width : 0;
  return (
    <>
      {solo && (
        <i className="absolute inset-0 bg-[repeating-conic-gradient(#dcd6cc_0_25%,#ece7de_0_50%)] bg-size-[22px_22px]" />
      )}
      {source && (
        <img
          alt=""
          data-picture-source
          draggable={false}
          src={source}
          onLoad={({ currentTarget }) =>
            onSize({ width: currentTarget.naturalWidth, height: currentTarget.naturalHeight })
          }
          className={`absolute inset-0 size-full ${solo ? 'invisible' : ''}`}
        />
      )}
      {fill && !original && (
        <img alt="" data-picture-fill draggable={false} src={fill.url} className="absolute inset-0 size-full" />
      )}
      {marks && (
        <svg
          aria-hidden
          data-picture-marks
          viewBox={`0 0 ${size.width} ${size.height}`}
          preserveAspectRatio="none"
          className="pointer-events-none absolute inset-0 size-full fill-none"
        >
          {!removes && chosen && (
            <path
              fillRule="evenodd"
              className="fill-[rgb(18_15_12/0.2)]"
              d={`M0 0H${size.width}V${size.height}H0Z${chosen}${pointed ?? ''}`}
            />
          )}
          {pointed && <path d={pointed} strokeWidth="1.5" className={`stroke-film opacity-80 ${line}`} />}
          {chosen && removes && (
            <>
              <defs>
                <pattern id={hatch} width="9" height="9" patternUnits="userSpaceOnUse" patternTransform="rotate(25)">
                  <path d="M0 0V9" strokeWidth="3.5" className="stroke-failed opacity-80" />
                </pattern>
              </defs>
              <path d={chosen} strokeWidth={margin} strokeLinejoin="round" className="stroke-failed opacity-35" />
              <path d={chosen} fillRule="evenodd" fill={`url(#${hatch})`} />
              <path d={chosen} strokeWidth="1.5" className={`stroke-failed ${line}`} />
            </>
          )}
          {chosen && !removes && (
            <>
              <path d={chosen} strokeWidth="3.25" strokeLinejoin="round" className={`stroke-black/50 ${line}`} />
              <path
                d={chosen}
                data-provisional={asked ? '' : undefined}
                strokeWidth="1.75"
                strokeLinejoin="round"
                strokeDasharray="11 2.5"
                className={`stroke-accent data-provisional:opacity-50 motion-safe:animate-ants ${line}`}
              />
            </>
          )}
        </svg>
      )}
      {children}
      {!picture && !failed && <Waiting data-picture-preparing>Reading the picture</Waiting>}
      {finding && <Waiting>Finding what belongs to it</Waiting>}
    </>
  );
}

/** Nothing for what is there at once. */
const Waiting = (badge: ComponentPropsWithRef<'span'>) => (
  <span
    role="status"
    {...badge}
    className="pointer-events-none absolute top-[84%] left-1/2 z-1 flex h-[30px] -translate-1/2 animate-[late_400ms_step-end] items-center gap-2 rounded-pill bg-scrim-film px-3 text-tool text-film"
  >
    <Spinner /> {badge.children}
  </span>
);
