/*
 * Settles the colours and fonts of the graphics from the brand kit, the footage's palette and
 * fixed defaults. The panel is chosen first, since text and accent are then fitted to it.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { visibleSpec } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import type { GraphicsLook } from '@vantora/studio-contracts/podcast/graphics.ts';
import { contrast } from './lab.ts';
import { defaultPanel, type Palette, readableAccent, readableOn } from './palette.ts';

const defaultFonts = { display: 'Archivo', body: 'Inter' };
const leastTextContrast = 4.5;

export const isHex = (colour: unknown): colour is string => typeof colour === 'string' && /^#[\da-f]{6}$/i.test(colour);

/** What graphics are drawn in: the brand's own colours and fonts first, then the footage's. */
export function lookOf(
  palette: Palette | null,
  { accent, kit }: { kit?: BrandKit | null | undefined; accent?: string | undefined },
): GraphicsLook {
  const { colors = [], typography = [] } = kit ? visibleSpec(kit) : {};
  // The order of `roles` decides, not that of the kit's colours. A role whose colour is no
  // six-digit hex is passed over for the next.
  const colourOf = (...roles: string[]) =>
    roles
      .map((role) => colors.find((colour) => colour.role?.toLowerCase() === role)?.hex.toLowerCase())
      .find((hex) => isHex(hex));
  const fontOf = (role: 'display' | 'body') =>
    typography.find((style) => style.role.toLowerCase() === role)?.font_family?.trim() || defaultFonts[role];

  const ownPanel = colourOf('background', 'neutral');
  const panel = ownPanel ?? palette?.panel ?? defaultPanel;
  // The palette's text was chosen for the palette's panel, so it is not used on a brand's own.
  const text = colourOf('text') ?? (ownPanel === undefined ? palette?.text : undefined);
  const wanted = isHex(accent) ? accent : (colourOf('accent', 'primary') ?? palette?.accent ?? '#e5a93b');
  // White text on a white panel has a contrast of 1, below 4.5, and gives way to the dark default.
  return {
    panel,
    text: text !== undefined && contrast(text, panel) >= leastTextContrast ? text : readableOn(panel),
    accent: readableAccent(wanted, panel),
    display: fontOf('display'),
    body: fontOf('body'),
  };
}
