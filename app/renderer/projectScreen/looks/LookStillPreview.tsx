/*
 * Paints one photograph twice with a word in between. The second copy is clipped to the speaker's
 * outline, so the word seems to stand behind her while the rest of the photograph stays behind the
 * word.
 */
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { useId } from 'react';
import { specimenWord, useSpecimenFont } from './specimenFonts.ts';

/**
 * The outline and the word's position are given in this picture's 1200 by 675 pixels, so another
 * picture needs new ones.
 */
const speaker = new URL('speaker.webp', import.meta.url).href;

/** Around her, in the pixels of the picture. */
const outline =
  'M207 675C207 560 330 490 470 464Q490 458 490 438L490 410L444 410Q428 410 428 394L428 256Q428 238 443 238C443 180 480 143 535 143C592 143 626 185 626 250L626 394Q626 411 610 411L577 411L577 438Q577 460 600 466C740 488 860 555 860 675Z';

/** A word in the picture, behind who speaks. */
export function LookStillPreview({ color, family }: { color: string; family: string }) {
  // Until the font has loaded, `fontFamily` names the family itself with system-ui after it;
  // `failed` only changes the badge.
  const { failed, fontFamily } = useSpecimenFont(family);
  // Ids are shared by the whole page, so two previews with a fixed one could clip by each other's
  // path.
  const id = useId();
  return (
    <div className="relative aspect-870/675 overflow-hidden rounded-panel bg-stage">
      <svg
        role="img"
        aria-label="Still preview of your look"
        viewBox="105 0 870 675"
        preserveAspectRatio="xMidYMid slice"
        className="absolute inset-0 size-full"
      >
        <clipPath id={id}>
          <path d={outline} />
        </clipPath>
        <image href={speaker} width="1200" height="675" />
        <text
          x="537"
          y="212"
          textAnchor="middle"
          textLength="780"
          lengthAdjust="spacingAndGlyphs"
          fill={color}
          style={{ fontFamily, fontSize: 230, fontWeight: 600 }}
        >
          {specimenWord}
        </text>
        <image href={speaker} width="1200" height="675" clipPath={`url(#${id})`} />
      </svg>
      <Badge tone="picture" className="absolute bottom-2.5 left-2.5">
        {failed ? 'Font preview unavailable. Using system font.' : 'Still preview'}
      </Badge>
    </div>
  );
}
