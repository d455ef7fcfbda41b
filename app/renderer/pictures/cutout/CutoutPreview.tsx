/*
 * Draws the cut-out as the person would see it, by laying a selection mask over the source picture
 * in the browser. An effect turns source and mask into a PNG behind an object URL, and that URL
 * serves both as the visible image and as the CSS mask that keeps a texture inside the shape.
 * Outline and shadow are CSS filters on the image, so changing them needs no new drawing. The
 * effect owns the URL and must revoke it.
 */
import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { useEffect, useState, type CSSProperties } from 'react';
import { shownCutout, type CutoutDraft } from './cutoutStyles.ts';

interface CutoutPreviewProps {
  draft: CutoutDraft;
  /** The picture's address. */
  source: string;
  mask: PictureMask;
  /** The thing is shown alone. */
  solo: boolean;
}

/** What is cut out, with its outline, shadow and texture. */
export function CutoutPreview({ draft, source, mask, solo }: CutoutPreviewProps) {
  const [picture, setPicture] = useState<string | null>(null);
  useEffect(() => {
    // Drawing can finish after the cleanup has run. Then late is true, and the finished drawing
    // revokes its own URL instead of showing it.
    let [late, made] = [false, ''];
    const drop = () => URL.revokeObjectURL(made);
    drawCutout(source, mask).then(
      (url) => {
        made = url;
        if (late) drop();
        else setPicture(url);
      },
      (failure: unknown) => console.warn('[pictures]', failure),
    );
    return () => {
      late = true;
      drop();
    };
  }, [source, mask]);

  const look = shownCutout(draft);
  // While editing, a plain cut-out adds nothing to the picture below and is left out; shown alone,
  // it is drawn even without a look.
  if (!picture || (!solo && !look.outline && !look.shadow && !look.texture)) return null;
  return (
    <div data-cutout-preview className="pointer-events-none absolute inset-0 isolate">
      <img alt="" src={picture} className="absolute inset-0 size-full" style={{ filter: filterOf(look) }} />
      {look.texture && <div data-cutout-texture style={textureStyle(look.texture, picture)} />}
    </div>
  );
}

async function drawCutout(source: string, { width, height, alpha }: PictureMask): Promise<string> {
  const picture = new Image();
  // This has to be set before src. A picture from another origin loaded without it would taint the
  // canvas, and getImageData would throw.
  picture.crossOrigin = 'anonymous';
  picture.src = source;
  await picture.decode();
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error("Couldn't draw the preview.");
  // Scaling the picture to the mask's size makes pixel n of the canvas match entry n of alpha.
  context.drawImage(picture, 0, 0, width, height);
  const pixels = context.getImageData(0, 0, width, height);
  // Each pixel takes four bytes, the fourth being its opacity: alpha[2] goes to byte 2 * 4 + 3 =
  // 11.
  for (let at = 0; at < alpha.length; at += 1) pixels.data[at * 4 + 3] = alpha[at]!;
  context.putImageData(pixels, 0, 0);
  return URL.createObjectURL(await canvas.convertToBlob());
}

const OUTLINE = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
];

function filterOf({ outline, shadow }: { outline: boolean; shadow: boolean }): string | undefined {
  // Four unblurred copies, 3px to each side, make the outline; [-1, 0] becomes an offset of -3px
  // 0px. CSS applies filters in order, so the soft shadow pushed afterwards falls from the
  // outlined shape.
  const parts = outline ? OUTLINE.map(([x, y]) => `drop-shadow(${x! * 3}px ${y! * 3}px 0 #fffdf8)`) : [];
  if (shadow) parts.push('drop-shadow(0 10px 14px rgb(0 0 0 / 0.4))');
  return parts.join(' ') || undefined;
}

function textureStyle(
  { entry, strength, scale, tint, blend }: NonNullable<ReturnType<typeof shownCutout>['texture']>,
  picture: string,
): CSSProperties {
  const mask = `url("${picture}") center / 100% 100% no-repeat`;
  // A tint that is not "#" and six hex digits is ignored, and the texture shows untinted.
  const isTinted = tint !== null && /^#[\da-f]{6}$/i.test(tint);
  return {
    position: 'absolute',
    inset: 0,
    mask,
    WebkitMask: mask,
    background: `url("${entry.picture}") 0 0 / ${Math.round(scale * 256)}px`,
    ...(isTinted && { backgroundColor: tint, backgroundBlendMode: 'multiply' }),
    mixBlendMode: blend as CSSProperties['mixBlendMode'],
    opacity: Math.round(Math.max(0, Math.min(1, strength)) * 100) / 100,
  };
}
