/*
 * Shows the tagline, tone, positioning and word lists of a kit's voice, leaving out whatever is
 * missing.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';

/** How the brand speaks; words that it never says are struck out. */
export function KitVoice({ kit }: { kit: BrandKit }) {
  // A kit without a document or a voice falls back to an empty object, and a missing word list to
  // an empty one, so the lengths below can be added. The struck-out words also carry a hidden
  // “Never” for screen readers, which may not announce the strike.
  const { never_say: never = [], positioning, say = [], tagline, tone } = kit.doc?.voice ?? {};
  return (
    <div className="text-[15px] leading-[22px] select-text">
      {tagline && <p className="font-strong">“{tagline}”</p>}
      {tone && <p>{tone}</p>}
      {positioning && <p className="text-read text-ink-2">{positioning}</p>}
      {say.length + never.length > 0 && (
        <ul className="mt-2 flex flex-wrap gap-1.5 text-read leading-[22px]">
          {say.map((word) => (
            <li key={word} className="rounded-[5px] bg-chosen px-2">
              {word}
            </li>
          ))}
          {never.map((word) => (
            <li key={word} className="px-1 text-ink-3">
              <span className="sr-only">Never </span>
              <s className="decoration-failed">{word}</s>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
