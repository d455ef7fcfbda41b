/*
 * Asks for a still of one frame and shows its number in its place until the still has loaded. The
 * image element is rendered from the start but transparent, because its load event is what
 * switches the placeholder off. In a strip it stays transparent and only does the loading, while a
 * background of the same address repeats along the clip.
 */
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useBoard } from './boardStore.ts';
import { restOf } from './frameRow.ts';
import { BOARD, type BoardFrame } from './readBoard.ts';

interface FramePictureProps {
  frame: BoardFrame;
  /** `strip`: again and again along a clip. */
  look: 'whole' | 'card' | 'strip';
}

/** A picture of the board as it comes to rest. Until it is there, its number and name. */
export function FramePicture({ frame, look }: FramePictureProps) {
  const { id } = useFilm();
  const revision = useBoard((state) => state.revision);
  const side = look === 'whole' ? 1280 : 480;
  // A frame that starts at 4 and lasts 2 seconds is taken at 5.5. The revision is part of the
  // address, so each reading of the board file asks for a new picture.
  const src = projectAddress(id, 'thumbnail', BOARD, { t: restOf(frame), w: side, h: side, v: revision });
  // Holds the address that has loaded, not a yes or no: as soon as `src` changes the two differ,
  // and the placeholder is back without any reset.
  const [shown, setShown] = useState<string>();
  const isThere = shown === src;
  return (
    <div data-frame-picture={isThere ? 'still' : 'card'} className="absolute inset-0 grid place-content-center bg-sunk">
      {!isThere && (
        <span className={`px-3 text-center text-ink-3 ${look === 'whole' ? 'text-title' : 'text-tool'}`}>
          <b className={`figures block text-ink-2 ${look === 'strip' ? '' : 'text-hero'}`}>{frame.number}</b>
          {look !== 'strip' && (frame.title || 'Untitled frame')}
        </span>
      )}
      {isThere && look === 'strip' && (
        <i className="absolute inset-0 bg-size-[auto_100%]" style={{ backgroundImage: `url("${src}")` }} />
      )}
      <img
        alt=""
        src={src}
        draggable={false}
        onLoad={() => setShown(src)}
        className={`absolute inset-0 size-full object-contain ${isThere && look !== 'strip' ? '' : 'opacity-0'}`}
      />
    </div>
  );
}
