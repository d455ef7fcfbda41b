/*
 * Draws two sorts of things that a request refers to, each as a button with a picture. Moments
 * open as a clip in the viewer, while catalogue items lead to their place in the shelf. Both draw
 * straight from the rows they are given and keep no state.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { openClip } from '../../composer/prompt/PillViewer.tsx';
import { isCaptionLook } from '../../composer/references/promptReference.ts';
import { showInShelf } from '../../studio/layout/shelfSection.ts';
import type { PromptMoment, ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';

/** Moments of other films: those that a request carried, and those from which a run `took` something. */
export function MomentRows({ rows }: { rows: readonly { moment: PromptMoment; took?: string }[] }) {
  // Without `took` the upper line is the role with a capital and then `by`, so a moment with
  // neither set reads "Moment", with no dot left over. With `took` set to "colours" it reads "Took
  // colours". A moment without a clip stays in the list, but its press does nothing and it has no
  // play icon.
  return rows.map(({ moment: { by, clip, id, name, role = 'moment', still }, took }) => {
    const about =
      took === undefined
        ? [role.charAt(0).toUpperCase() + role.slice(1), by].filter(Boolean).join(' · ')
        : `Took ${took}`;
    return (
      <button
        key={id}
        type="button"
        data-sent-moment
        aria-label={`Play ${name}`}
        onClick={() => clip && openClip({ key: `moment:${id}`, name, details: by ?? '', clip, still })}
        className="flex w-full items-center gap-2 rounded-clip text-left"
      >
        <PictureTile src={still} className="h-9 w-16 flex-none" />
        <span className="min-w-0 flex-1">
          <span className="block truncate text-tool text-ink-3">{about}</span>
          <span className="block truncate">{name}</span>
        </span>
        {clip && <Icon name="play" size={12} className="flex-none text-ink-3" />}
      </button>
    );
  });
}

/** Items of the catalogue that a request named; a press leads to where they are chosen. */
export function SentReferences({ items }: { items: readonly ReferenceOf<'catalog'>[] }) {
  // Callers may pass an empty list. Returning null keeps an empty box from taking up a gap in the
  // column around it.
  if (items.length === 0) return null;
  return (
    <div className="flex flex-wrap gap-1.5">
      {items.map((item) => {
        // The name is both the key of the row and what the shelf is asked to show, so it has to be
        // unique among the items.
        const { name, still, title } = item;
        // Decides two things at once: the section of the shelf that opens, and the icon that
        // stands in for a missing still.
        const section = isCaptionLook(item) ? 'captions' : 'catalogue';
        return (
          <button
            key={name}
            type="button"
            data-sent-reference
            aria-label={`Show ${title} in the shelf`}
            onClick={() => showInShelf(section, name)}
            className="w-[104px] text-left"
          >
            <PictureTile src={still} className="h-[58px]">
              {!still && (
                <span className="grid size-full place-items-center text-ink-2">
                  <Icon name={section === 'captions' ? 'captions' : 'catalog'} />
                </span>
              )}
            </PictureTile>
            <span className="block truncate pt-0.5 text-micro text-ink-2">{title}</span>
          </button>
        );
      })}
    </div>
  );
}
