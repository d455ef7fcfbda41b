/*
 * Draws one found thing of a brand, such as a colour, a font or a screenshot, as a small tile of a
 * fixed size for its kind. KitPiece makes the frame with the data attributes and loads the picture
 * if the kind has one; LogoPiece or PieceFace then fills it. Each tile starts invisible in the top
 * left corner, and React gives it no other place.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { CSSProperties } from 'react';
import { fileEnding } from '../../composer/strip/TileThumb.tsx';
import { brightness, inkOn } from '../colour.ts';
import { fontStack, useKitMedia } from '../kitMedia.ts';
import { initialOf } from '../kitRecord.ts';
import { foundLook, pieceId, type Piece } from './kitPieces.ts';

/**
 * Typed as a record over every kind, so a new kind of piece does not compile until it has a size
 * here.
 */
const sizes: Record<Piece['kind'], [width: number, height: number]> = {
  logo: [120, 120],
  color: [64, 64],
  blend: [84, 56],
  file: [148, 44],
  mark: [104, 72],
  font: [84, 84],
  heading: [176, 60],
  shot: [168, 104],
};

const FORGE = 'var(--accent)';
const card = 'grid place-items-center bg-raised text-ink inset-ring inset-ring-line';

interface KitPieceProps {
  kit: BrandKit;
  name: string;
  piece: Piece;
}

/** One thing that was found; where it floats is written past React. */
export function KitPiece({ kit, name, piece }: KitPieceProps) {
  const [width, height] = sizes[piece.kind];
  // Only marks and shots have a picture to load here. The hook below is still called for all
  // kinds, with undefined, because hooks must run in the same order on each render. While a path
  // has no address yet, the frame carries data-waiting.
  const path = piece.kind === 'mark' || piece.kind === 'shot' ? piece.path : undefined;
  const address = useKitMedia(path);
  // A colour gives its own hex, a blend the colour it starts from, and all other kinds the accent.
  const tone = piece.kind === 'color' ? piece.hex : piece.kind === 'blend' ? piece.from : FORGE;
  return (
    <div
      data-sphere-piece={pieceId(piece)}
      data-piece-kind={piece.kind}
      data-forge-tone={tone}
      data-waiting={path !== undefined && !address ? '' : undefined}
      className={`absolute top-0 left-0 overflow-hidden opacity-0 ${piece.kind === 'logo' ? 'rounded-[26%]' : 'rounded-panel'}`}
      style={{ width, height }}
    >
      {piece.kind === 'logo' ? (
        <LogoPiece kit={kit} name={name} />
      ) : (
        <PieceFace {...{ kit, name, piece }} address={address ?? undefined} />
      )}
    </div>
  );
}

interface PieceFaceProps {
  kit: BrandKit;
  name: string;
  piece: Exclude<Piece, { kind: 'logo' }>;
  address: string | undefined;
}

function PieceFace({ address, kit, name, piece }: PieceFaceProps) {
  // The family goes through fontStack together with the kit's id, so headings and samples are set
  // in that kit's own font.
  const inFont = (family: string, weight: number): CSSProperties => ({
    fontFamily: fontStack(kit.brand_kit_id, family),
    fontWeight: weight,
  });
  switch (piece.kind) {
    case 'color':
      return <i className="block size-full" style={{ backgroundColor: piece.hex }} />;
    case 'blend':
      return (
        <i
          className="block size-full"
          style={{ backgroundImage: `linear-gradient(135deg, ${piece.from}, ${piece.to})` }}
        />
      );
    case 'heading':
      return (
        <span className={`${card} size-full truncate px-3 text-[22px]`} style={inFont(piece.family, piece.weight)}>
          {name}
        </span>
      );
    case 'font':
      return (
        <span className={`${card} size-full text-[44px] leading-none`} style={inFont(piece.family, piece.weight)}>
          Aa
        </span>
      );
    case 'file':
      return (
        <span className="flex size-full items-center gap-2 bg-raised px-2.5 text-tool text-ink inset-ring inset-ring-line">
          <span className="rounded-clip bg-solid px-1 text-[10px] leading-4 font-strong text-on-solid">
            {fileEnding(piece.name)}
          </span>
          <span className="truncate">{piece.name}</span>
        </span>
      );
    case 'mark':
      // Draws nothing inside the frame until the address is there.
      return address && <img src={address} alt="" className="size-full bg-white object-contain p-3" />;
    case 'shot':
      return address && <img src={address} alt="" className="size-full object-cover object-top" />;
  }
}

/** The logo in one tone on the brand's own colour; at the end it turns into a check mark. */
function LogoPiece({ kit, name }: Pick<KitPieceProps, 'kit' | 'name'>) {
  // The logo comes from foundLook and not from the piece, and is loaded here by its own path.
  // Until it has an address, the initial of the name stands in its place.
  const { colors, logo } = foundLook(kit);
  const address = useKitMedia(logo);
  // Takes the first colour with a brightness under 200, so that a near-white one does not become
  // the ground. One whose brightness cannot be told counts as 255 and is passed over: of 240,
  // unknown and 90, the third is taken. If none is dark enough the first colour serves, and with
  // no colours at all the fixed green.
  const fill = colors.find((hex) => (brightness(hex) ?? 255) < 200) ?? colors[0] ?? '#3f6f5f';
  // The image has to match this ink, but a filter cannot take a colour: brightness(0) makes it all
  // black, and invert(1) turns that white when the ink is brighter than 128. The check mark takes
  // the ink through currentColor.
  const ink = inkOn(fill);
  return (
    <div className="relative grid size-full place-items-center" style={{ backgroundColor: fill, color: ink }}>
      <span data-finish-mark className="grid size-[58%] place-items-center">
        {address ? (
          <img
            src={address}
            alt=""
            className="size-full object-contain"
            style={{ filter: `brightness(0)${brightness(ink)! > 128 ? ' invert(1)' : ''}` }}
          />
        ) : (
          <b className="cut-wide text-[44px] leading-none">{initialOf(name)}</b>
        )}
      </span>
      <svg aria-hidden viewBox="0 0 64 64" className="absolute size-[46%] fill-none stroke-current stroke-6">
        <path
          data-finish-check
          d="M14 33l12 12 24-26"
          pathLength={1}
          strokeDasharray={1}
          strokeDashoffset={1}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </svg>
    </div>
  );
}
