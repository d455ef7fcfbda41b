/*
 * Supplies the ideas of the "@" menu and the chips that narrow them. useIdeas joins the library's
 * moments and templates with what the person saved and searches them for the query; IdeaChips
 * shows the same view as chips and reports each press as a whole new view through onView. Neither
 * keeps the view itself: the caller holds it and passes it to both.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { useMemo } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { FolderChips } from '../../inspirations/folders/FolderChips.tsx';
import { cutOf } from '../../inspirations/footageCuts.data.ts';
import { FootageCutChips } from '../../inspirations/FootageCutChips.tsx';
import { useSaved } from '../../inspirations/savedStore.ts';
import { neighbour } from '../neighbours.ts';
import type { Source } from './mentionModel.ts';
import { ScopeChip } from './ScopeChip.tsx';
import { ideaKinds, type IdeaKind, type IdeaView, searchIdeas } from './searchIdeas.ts';

/**
 * Takes the library's place when there is none, so that saved ideas can still be searched.
 */
const none = { moments: () => [], templates: () => [] };

/** What the page of ideas lists. Nothing: there is no library, and nothing was saved. */
export function useIdeas(view: IdeaView, query: string): Source | undefined {
  const canSave = useFlag('desktop-inspirations');
  const { inspirations } = useSaved();
  const library = neighbour('ideas');
  // The library's lists are read inside the memo, so they are read again only when one of the five
  // dependencies changes. A caller must keep `view` the same object between renders for this to
  // help.
  return useMemo(() => {
    const saved = canSave ? inspirations : [];
    if (!library && saved.length === 0) return undefined;
    const { moments, templates } = library ?? none;
    return searchIdeas({ moments: moments(), templates: templates(), saved }, query, view);
  }, [canSave, inspirations, library, query, view]);
}

interface IdeaChipsProps {
  view: IdeaView;
  onView: (view: IdeaView) => void;
}

/** Kinds of ideas, and before them what the person has saved, in its folders. */
export function IdeaChips({ onView, view }: IdeaChipsProps) {
  const canSave = useFlag('desktop-inspirations');
  const { folders, inspirations } = useSaved();
  const library = neighbour('ideas');
  // The key is tested, not its value: { saved: null } is the saved view too, with no folder
  // chosen.
  const isSaved = 'saved' in view;
  const kind = isSaved ? undefined : view.kind;
  // One entry for each moment that has a cut, with repeats kept for counting: cuts a, a, b become
  // the chips a with 2 and b with 1. Pressing the chosen cut again leaves it out of the new view.
  const cuts = kind === 'a-roll' ? (library?.moments() ?? []).flatMap((moment) => cutOf(moment) ?? []) : [];
  return (
    <div className="flex flex-none flex-col gap-0.5 pb-1">
      <div role="group" aria-label="Kind of video" className="flex flex-wrap gap-0.5">
        {canSave && (
          <ScopeChip on={isSaved} onPress={() => onView({ saved: null })}>
            <Icon name="bookmark" size={13} />
            Saved
            <Count>{inspirations.length}</Count>
          </ScopeChip>
        )}
        {library &&
          Object.entries(ideaKinds).map(([one, label]) => (
            <ScopeChip key={one} on={one === kind} onPress={() => onView({ kind: one as IdeaKind })}>
              {label}
            </ScopeChip>
          ))}
      </div>
      {isSaved && (
        <FolderChips
          canMake={false}
          saved={inspirations}
          folders={folders}
          open={view.saved}
          onOpen={(saved) => onView({ saved })}
        />
      )}
      {cuts.length > 0 && (
        <FootageCutChips
          parts={[...new Set(cuts)].map((id) => ({ id, count: cuts.filter((one) => one === id).length }))}
          chosen={isSaved ? undefined : view.cut}
          onChoose={(cut) => onView({ kind: 'a-roll', ...(!isSaved && view.cut !== cut && { cut }) })}
        />
      )}
    </div>
  );
}
