/*
 * Shows the type of a brand kit: a frame in the shape of a film with headline and body at their
 * true proportions, a row for each text style, and the list of font files. faceOf gives frame and
 * rows the same family, weight and tracking, while sizeOf adds size, line height and colour in the
 * frame alone. The rows have fixed sizes and so show the face, not the scale.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { fontStack } from '../kitMedia.ts';
import { bodyOf, headlineOf, kitFonts, kitName, kitTextStyles, readable, type KitTextStyle } from '../kitRecord.ts';
import { KitAddControls } from './AddControls.tsx';
import { atRowEnd, RemoveOrRestore } from '../page/sectionParts.tsx';
import { brightness } from '../colour.ts';

/**
 * Stands in the rows that are not the headline and opens the body text in the frame.
 */
const sampleBody = 'Each line is set in the type of the kit.';

export function KitType({ editing, kit }: { kit: BrandKit; editing: boolean }) {
  const styles = kitTextStyles(kit);
  // One style with a cqw size is enough to bring the headline row down from 29px to the 15px of
  // the other rows.
  const isFramed = styles.some(({ cqw }) => cqw !== undefined);
  return (
    <div className="grid gap-3.5">
      {styles.length === 0 && <p className="text-read text-ink-3">No text styles yet.</p>}
      <TypeFrame kit={kit} styles={styles} />
      <ul className="grid gap-2.5">
        {styles.map((style) => (
          <li key={style.itemId} className="group/item relative flex items-end gap-2">
            <div className="min-w-0 flex-1">
              <p
                className={
                  style === headlineOf(styles) && !isFramed
                    ? 'truncate text-[29px] leading-[36px]'
                    : 'truncate text-[15px] leading-[22px]'
                }
                style={faceOf(kit, style)}
              >
                {style === headlineOf(styles) ? kitName(kit) : sampleBody}
              </p>
              <p className="truncate text-tool text-ink-3">
                {[style.family || 'No typeface', readable(style.role).toLowerCase()].join(', ')}
              </p>
            </div>
            {editing && (
              <span className={atRowEnd}>
                <RemoveOrRestore kit={kit} id={style.itemId} name={readable(style.role)} />
              </span>
            )}
          </li>
        ))}
      </ul>
      <KitFontFiles kit={kit} editing={editing} />
    </div>
  );
}

/**
 * The kit's id goes into the font stack along with the family. A style without a weight is set at
 * 400.
 */
const faceOf = (kit: BrandKit, { family, tracking, weight }: KitTextStyle) => ({
  fontFamily: fontStack(kit.brand_kit_id, family),
  fontWeight: weight ?? 400,
  letterSpacing: tracking,
});

/** The type at the size that it has in a film. */
function TypeFrame({ kit, styles }: { kit: BrandKit; styles: readonly KitTextStyle[] }) {
  // Styles without a cqw size are left out before headline and body are chosen, because sizeOf
  // writes the number straight into the font size.
  const sized = styles.filter(({ cqw }) => cqw !== undefined);
  const headline = headlineOf(sized);
  const body = bodyOf(sized);
  // The frame needs a headline that has a size; the body is optional and is skipped when it is the
  // same style as the headline.
  if (!headline) return null;
  const padding = kit.doc?.spec?.edge_padding;
  // Without a padding in the kit the text stands 5% in from the sides and no dashed line is drawn.
  // A padding of 0 counts as given and is kept.
  const edge = `${padding ?? 5}%`;
  // The frame is the container that cqw refers to, one unit being 1% of its width: a 6cqw headline
  // is 48px high in a frame 800px wide. The dashed line uses cqw too, which makes its distance
  // equal on all four sides. A style's own colour is used only below a brightness of 170; one
  // whose brightness cannot be read counts as 255, and the text keeps the dark colour set here.
  return (
    <div className="@container relative aspect-video overflow-hidden rounded-[8px] bg-white text-[#1d1d1b] inset-ring inset-ring-line">
      {padding !== undefined && (
        <span className="absolute border border-dashed border-black/20" style={{ inset: `${padding}cqw` }} />
      )}
      <div className="absolute top-1/2 -translate-y-1/2" style={{ left: edge, right: edge }}>
        <p className="max-w-[90%] leading-[1.1]" style={{ ...faceOf(kit, headline), ...sizeOf(headline) }}>
          {kitName(kit)}
        </p>
        {body && body !== headline && (
          <p className="mt-[1.6cqw] max-w-[62%]" style={{ ...faceOf(kit, body), ...sizeOf(body) }}>
            {`${sampleBody} ${readable(body.role)} at ${body.cqw}% of the width${body.line === undefined ? '' : `, line height ${body.line}`}.`}
          </p>
        )}
      </div>
    </div>
  );
}

/** A colour that was made for a dark ground cannot be read on white. */
const sizeOf = ({ cqw, hex, line }: KitTextStyle) => ({
  fontSize: `${cqw}cqw`,
  ...(line !== undefined && { lineHeight: line }),
  ...(hex && (brightness(hex) ?? 255) < 170 && { color: hex }),
});

function KitFontFiles({ editing, kit }: { kit: BrandKit; editing: boolean }) {
  const fonts = kitFonts(kit);
  // An empty list is hidden from a reader but shown while editing, since the controls that add a
  // font stand in its header.
  if (fonts.length === 0 && !editing) return null;
  return (
    <div role="group" aria-label="Font files">
      <header className="mb-1 flex items-center justify-between">
        <h3 className="text-tool font-strong">Font files</h3>
        {editing && <KitAddControls category="fonts" />}
      </header>
      {fonts.length === 0 && <p className="text-read text-ink-3">No font files yet.</p>}
      <ul className="grid gap-1 text-tool text-ink-3">
        {fonts.map(({ family, hosted_url: file, weight = 400 }) => (
          <li key={`${family} ${weight}`} className="flex items-baseline gap-2">
            <span
              className="truncate text-[15px] text-ink"
              style={{ fontFamily: fontStack(kit.brand_kit_id, family), fontWeight: weight }}
            >
              {family}
            </span>
            <span className="flex-none">{`Weight ${weight}${file ? '' : ' · No font file captured'}`}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
