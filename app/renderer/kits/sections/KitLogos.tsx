/*
 * Shows the logos and icons of a kit, each on a plate whose ground suits the picture. MarkPlate
 * asks for the media once it has been seen, draws it on a check pattern, and measures it on load;
 * plateOf then turns those facts and the kit's colours into the final ground. While editing, each
 * mark also carries a control to remove or restore it, visible on hover or focus.
 */
import type { BrandKit, BrandMark } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useRef, useState } from 'react';
import { brightness } from '../colour.ts';
import { useKitMedia } from '../kitMedia.ts';
import { isIcon, kitColors, kitMarks, markId, readable } from '../kitRecord.ts';
import { loadedPictureFacts, type PictureFacts } from '../marks/pictureFacts.ts';
import { RemoveOrRestore } from '../page/sectionParts.tsx';
import { useSeen } from '../useSeen.ts';

export function KitLogos({ editing, kit }: { kit: BrandKit; editing: boolean }) {
  const marks = kitMarks(kit);
  if (marks.length === 0) return <p className="text-read text-ink-3">No logo yet.</p>;
  return (
    <ul className="flex flex-wrap gap-2">
      {marks.map((mark) => (
        <li
          key={markId(mark)}
          className={`group/item relative ${isIcon(mark) ? 'w-[92px] flex-none' : 'min-w-[120px] flex-1'}`}
        >
          <MarkPlate kit={kit} mark={mark} />
          {editing && (
            <span className="absolute top-1.5 right-1.5 opacity-0 transition-opacity group-focus-within/item:opacity-100 group-hover/item:opacity-100">
              <RemoveOrRestore kit={kit} id={markId(mark)} name={nameOfMark(mark)} />
            </span>
          )}
        </li>
      ))}
    </ul>
  );
}

export const nameOfMark = ({ name, note }: BrandMark): string => note || readable(name);

/** A pattern that shows what is transparent, until the picture tells which ground it was drawn for. */
const CHECK = 'check';
/**
 * Two opposite quarters of each 16px tile are filled, which gives squares of 8px.
 */
const check = 'repeating-conic-gradient(var(--chosen) 0 25%, transparent 0 50%) 0 0 / 16px 16px';

function MarkPlate({ kit, mark }: { kit: BrandKit; mark: BrandMark }) {
  const box = useRef<HTMLDivElement>(null);
  const address = useKitMedia(useSeen(box) ? mark.path : undefined);
  // Undefined until the picture has loaded, null when it failed or could not be measured.
  const [facts, setFacts] = useState<PictureFacts | null>();
  // Undefined counts as still loading in both, so the message waits for a definite null.
  const isGone = address === null || facts === null;
  const plate = facts ? plateOf(kit, facts) : CHECK;
  return (
    <div
      ref={box}
      data-mark-plate={plate}
      className="flex h-[92px] items-center justify-center overflow-hidden rounded-[8px] inset-ring inset-ring-line"
      style={{ background: plate === CHECK ? check : plate }}
    >
      {isGone && <p className="text-tool text-ink-3">Image unavailable</p>}
      {address && !isGone && (
        <img
          src={address}
          alt={nameOfMark(mark)}
          crossOrigin="anonymous"
          draggable={false}
          className="max-h-[70%] max-w-[80%] object-contain"
          onLoad={({ currentTarget }) => setFacts(loadedPictureFacts(currentTarget))}
          onError={() => setFacts(null)}
        />
      )}
    </div>
  );
}

/** The kit's own colour from which the mark stands out best; without one, paper or ink. */
function plateOf(kit: BrandKit, { light, tile }: PictureFacts): string {
  // A picture with its own ground, or without a known lightness, gives nothing to compare, so it
  // gets white.
  if (tile || light === null) return '#fff';
  const grounds = kitColors(kit)
    .filter(({ role }) => role === 'background' || role === 'primary')
    .map(({ hex }) => hex);
  // A colour whose brightness cannot be told counts as light itself, so its distance is 0 and it
  // is not chosen.
  const away = (colour: string) => Math.abs((brightness(colour) ?? light) - light);
  const best = grounds.toSorted((one, other) => away(other) - away(one))[0];
  // The distance must exceed 100. For a mark of light 30, grounds of 20 and 240 lie 10 and 210
  // away, so the second is taken. For light 90 and a single ground of 150 the distance is 60, too
  // little, and as 90 is not above 128 the plate is white.
  return best && away(best) > 100 ? best : light > 128 ? '#1d1d1b' : '#fff';
}
