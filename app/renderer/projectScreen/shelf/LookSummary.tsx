/*
 * Sums up in one line what was taken from a website: a small specimen of the captions, the source
 * with its fonts, and a few colours. It keeps no state, and the full text stays in the titles when
 * it is cut short.
 */
import type { WebsiteLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import { LookSpecimen } from './LookSpecimen.tsx';

/** What captions have taken from a website. */
export function LookSummary({ look: { accent, colors, domain, family, fonts, note } }: { look: WebsiteLook }) {
  // The family may be among the fonts too, and the set names it once: family A with fonts A and B
  // reads `A, B`.
  const about = [`From ${domain}`, [...new Set([family, ...fonts])].join(', ')].join(' · ');
  return (
    <div role="status" data-look-summary className="mt-2 flex items-center gap-2 text-micro text-ink-2">
      <span data-chrome="night" className="relative h-9 w-[72px] flex-none overflow-hidden rounded-[8px] bg-stage">
        <LookSpecimen own={{ text: '#ffffff', highlight: accent, font: family }} />
      </span>
      <span className="min-w-0 flex-1">
        <span title={about} className="block truncate">
          {about}
        </span>
        {note && (
          <span title={note} className="block truncate text-ink-3">
            {note}
          </span>
        )}
      </span>
      <SwatchDots colors={[accent, ...colors.filter((color) => color !== accent)].slice(0, 4)} />
    </div>
  );
}

/** Each lies a little over the one before. */
function SwatchDots({ colors }: { colors: readonly string[] }) {
  // The colours serve as keys, which is why the accent is taken out of the others before it is put
  // first.
  return (
    <span aria-hidden className="flex flex-none">
      {colors.map((color) => (
        <i
          key={color}
          className="size-3.5 rounded-full inset-ring inset-ring-line ring-[1.5px] ring-ground not-first:-ml-1"
          style={{ background: color }}
        />
      ))}
    </span>
  );
}
