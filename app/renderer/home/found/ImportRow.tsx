/*
 * Offers the import dialog from the sidebar and starts the search for projects once it is mounted.
 * Search results and the open state come from the found store, which the row's press writes back
 * to. The dialog is rendered beside the row and not inside its condition, so it stays open when
 * the last project is imported and the row goes away.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { SidebarRow } from '../../frame/SidebarRow.tsx';
import { followFound, useNotImported } from './foundProjects.ts';
import { useFound } from './foundStore.ts';
import { ImportDialog } from './ImportDialog.tsx';

/** The way to the projects on this computer that are not in the list. `listed`: they stand in the list itself. */
export function ImportRow({ folded, listed }: { folded: boolean; listed: boolean }) {
  const search = useFound((found) => found.search);
  const isOpen = useFound((found) => found.isOpen);
  const foreign = search?.remotion.length ?? 0;
  const outside = useNotImported().length + foreign;
  // followFound returns its own unsubscribe function, which React calls on unmount; the empty list
  // keeps it to one search per mount.
  useEffect(followFound, []);

  const isOffered = outside > 0 || search?.looking || (search?.unsearched.length ?? 0) > 0;
  // No number while the search is partial, as it would still change, and none for zero. Three
  // projects and two of Remotion give 5.
  const count = search?.partial || outside === 0 ? undefined : outside;
  // When the found projects already stand in the list, the row is needed only for those of
  // Remotion.
  return (
    <>
      {isOffered && (!listed || foreign > 0) && (
        <SidebarRow
          icon={
            <span className="relative">
              <Icon name="download" />
              {folded && count && (
                <span
                  data-import-badge
                  className="figures absolute -top-2 left-2.5 rounded-pill bg-chosen px-1 text-micro text-ink"
                >
                  {count}
                </span>
              )}
            </span>
          }
          label="Import projects"
          title={`See the projects on your ${systemWords.computer} that aren't in Vantora yet, and import them`}
          note={count}
          aria-expanded={isOpen}
          folded={folded}
          onPress={() => useFound.setState({ isOpen: !isOpen })}
        />
      )}
      <ImportDialog />
    </>
  );
}
